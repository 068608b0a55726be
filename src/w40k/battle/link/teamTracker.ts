import { turnOrderEditable } from '../engine/setupChange'
import type { BattleSession } from '../records'
import { playerTotal } from '../rules/results'
import type { LiveState } from './messages'

/** Two phones of one pair have begun to track it in the same moment. One is enough. */

/**
 * Tells the battle of one phone from that of a teammate's, and which of the two goes on. Where several proposals were
 * confirmed at once, both pairs go on with the same one, whatever their clocks say.
 */
export const beginningOf = ({ proposer, startedAt, rosterId }: BattleSession): string =>
  [proposer, startedAt, rosterId].join(' ')

const isFreshHere = (session: BattleSession): boolean =>
  turnOrderEditable(session) && playerTotal(session.me) === 0

export const isFreshThere = ({ round, phase, activeTurn, firstTurn, me }: LiveState): boolean =>
  round === 1 && phase === 'command' && activeTurn === firstTurn && playerTotal(me) === 0

/**
 * Which phone goes on, as both of them find: whoever has played on already, or else whose beginning comes first. Both
 * where both have played on, since nothing that was scored is thrown away.
 */
export function whoTracks(
  session: BattleSession,
  theirs: LiveState,
  begun: string,
): 'me' | 'partner' | 'both' {
  const [mine, partners] = [isFreshHere(session), isFreshThere(theirs)]
  if (mine && partners) return beginningOf(session) < begun ? 'me' : 'partner'
  if (mine) return 'partner'
  return partners ? 'me' : 'both'
}
