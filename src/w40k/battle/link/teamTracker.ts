import type { BattleSession, CpLogEntry } from '../records'
import { playerTotal } from '../rules/results'
import type { LiveState } from './messages'
import { liveSnapshot } from './snapshot'

/** Two phones of one pair have begun to track it in the same moment. One is enough. */

/**
 * Tells the battle of one phone from that of a teammate's, and which of the two goes on. Where several proposals were
 * confirmed at once, both pairs go on with the same one, whatever their clocks say.
 */
export const beginningOf = ({ proposer, startedAt, rosterId }: BattleSession): string =>
  [proposer, startedAt, rosterId].join(' ')

export const isFresh = ({ round, phase, activeTurn, firstTurn, me }: LiveState): boolean =>
  round === 1 && phase === 'command' && activeTurn === firstTurn && playerTotal(me) === 0

/** A turn brings command points by itself, also those of the army's units. */
const isEntered = ({ kind, delta }: CpLogEntry): boolean =>
  kind !== 'turn' && !(kind === 'ability' && delta > 0)

/** Whether its player has entered anything there: a battle also moves on with the other side's. */
const hasEntries = ({ me, log, destroyed = [] }: LiveState): boolean =>
  playerTotal(me) > 0 || log.some(isEntered) || destroyed.length > 0

/**
 * Which phone goes on, as both of them find: whoever has played on already, or else whose beginning comes first. Both
 * where both have entered something, since nothing of it is thrown away.
 */
export function whoTracks(
  session: BattleSession,
  theirs: LiveState,
  begun: string,
): 'me' | 'partner' | 'both' {
  const ours = liveSnapshot(session)
  const [mine, partners] = [isFresh(ours), isFresh(theirs)]
  if (mine && partners) return beginningOf(session) < begun ? 'me' : 'partner'
  if (mine) return 'partner'
  if (partners) return 'me'
  const [here, there] = [hasEntries(ours), hasEntries(theirs)]
  if (here && there) return 'both'
  return here || (!there && beginningOf(session) < begun) ? 'me' : 'partner'
}
