import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import type { PhaseId } from '@/w40k/data/phases'
import { twistByName } from '@/w40k/data/twists'
import { KOTC } from '@/w40k/lists/formats/kotc'
import type { PhaseTrigger } from '../../force'
import type { BattleRecord } from '../../records'
import { isKotcGame } from './gameTypes'
import { detachmentPoints } from './twistPoints'

// The twist of a battle: its reminders, and who chose it.

export const twistTriggers = (name: string | undefined, phase: PhaseId): PhaseTrigger[] => {
  const twist = twistByName(name)
  const reminders = (twist?.reminders ?? []).filter((reminder) => reminder.phase === phase)
  return reminders.map(({ text, timing, turn }, at) => ({
    id: `twist-${name}-${phase}-${at}`,
    name: twist!.name,
    text: text ?? twist!.text,
    phase,
    ...(timing && { timing }),
    turn: turn ?? 'either',
    source: 'twist',
    prompt: 'reminder',
  }))
}

/** The side with fewer Detachment Points chooses. If both have the same, a roll-off decides. */
export type TwistChooser =
  | { by: 'points'; side: Side; myDp: number; oppDp: number }
  | { by: 'roll-off'; dp: number; side?: Side }
  | { by: 'players'; side?: Side }

/**
 * Finds which side chooses the twist: the one with fewer Detachment Points. If these are equal or unknown, it is
 * `side`: the winner of a roll-off, or the side that the players agreed on.
 */
export function twistChooser(myDp?: number, oppDp?: number, side?: Side): TwistChooser {
  if (!Number.isFinite(myDp) || !Number.isFinite(oppDp)) return { by: 'players', side }
  const [mine, theirs] = [myDp as number, oppDp as number]
  if (mine === theirs) return { by: 'roll-off', dp: mine, side }
  return { by: 'points', side: mine < theirs ? 'me' : 'opponent', myDp: mine, oppDp: theirs }
}

/** `dp`: the Detachment Points of the side that chooses; `oppDp`: those of the other side. */
const pointsOf = ({ side, myDp, oppDp }: TwistChooser & { by: 'points' }) =>
  side === 'me' ? { dp: myDp, oppDp } : { dp: oppDp, oppDp: myDp }

export function twistChooserText(chooser: TwistChooser, opponentName?: string): string {
  const name = opponentName || tr('Your opponent')
  const mine = chooser.side === 'me'
  if (chooser.by === 'points') {
    const values = { name, ...pointsOf(chooser) }
    return mine
      ? tr('You choose the Twist: {dp} DP against {oppDp} DP', values)
      : tr('{name} chooses the Twist: {dp} DP against {oppDp} DP', values)
  }
  if (chooser.by === 'roll-off') {
    if (!chooser.side) return tr('Same Detachment Points: roll off, the winner chooses')
    return mine
      ? tr('You won the roll-off and choose the Twist')
      : tr('{name} won the roll-off and chooses the Twist', { name })
  }
  if (!chooser.side) return tr('A Detachment’s points are not known: agree who chooses the Twist')
  return mine ? tr('You choose the Twist') : tr('{name} chooses the Twist', { name })
}

/** Why a King of the Colosseum game was played with its twist. */
export function twistReasonText(battle: BattleRecord, opponentName?: string): string | undefined {
  if (!isKotcGame(battle) || !battle.twist) return undefined
  const { twistDp, myFactionId, myDetachments, opponentFactionId, opponentDetachments } = battle
  const chooser = twistChooser(
    twistDp?.me ?? detachmentPoints(KOTC.edition, myFactionId, myDetachments),
    twistDp?.opponent ?? detachmentPoints(KOTC.edition, opponentFactionId, opponentDetachments),
    battle.twistRollOff,
  )
  const name = opponentName || tr('Your opponent')
  const mine = chooser.side === 'me'
  if (chooser.by === 'points') {
    const values = { name, ...pointsOf(chooser) }
    return mine
      ? tr('You chose it: {dp} DP against {oppDp} DP', values)
      : tr('{name} chose it: {dp} DP against {oppDp} DP', values)
  }
  if (chooser.by === 'roll-off') {
    if (!chooser.side) return tr('Same Detachment Points: chosen after a roll-off')
    return mine
      ? tr('You won the roll-off and chose it')
      : tr('{name} won the roll-off and chose it', { name })
  }
  if (!chooser.side) return undefined
  return mine ? tr('You chose it') : tr('{name} chose it', { name })
}
