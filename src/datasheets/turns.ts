import { trk } from '@/i18n/tr'

export type TurnKind = 'your' | 'opponent' | 'either'

/** Colours and labels for the turn in which a stratagem or rule applies. The labels are shown through `tr`. */
export const STRAT_TURN: Readonly<Record<TurnKind, { bar: string; tag: string; label: string }>> = {
  your: { bar: '#003C62', tag: '#3E9BD6', label: trk('Your turn') },
  opponent: { bar: '#A6180E', tag: '#EE5A4F', label: trk('Opp. turn') },
  either: { bar: '#007060', tag: '#1FB39A', label: trk('Either turn') },
}
