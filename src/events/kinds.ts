import { trk } from '@/i18n/tr'

/** The kinds of events, in the order in which they are offered; shown with `tr`. */
export const EVENT_KIND_LABEL = {
  tournament: trk('Tournament'),
  league: trk('League'),
  crusade: trk('Crusade'),
  narrative: trk('Narrative'),
  doubles: trk('Doubles'),
  teams: trk('Teams'),
  dominatus: trk('Dominatus'),
  'combat-patrol': trk('Combat Patrol'),
  'boarding-actions': trk('Boarding Actions'),
} as const

export type EventKind = keyof typeof EVENT_KIND_LABEL
