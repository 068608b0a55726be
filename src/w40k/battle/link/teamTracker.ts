import type { BattleSession, CpLogEntry } from '../records'
import { playerTotal } from '../rules/results'
import type { LiveState } from './messages'
import { liveSnapshot } from './snapshot'

// Settles which phone goes on tracking if both phones of a pair have started to track the battle at the same time.

/**
 * Identifies a battle. If two begin at once, the one with the lower key goes on. The key starts with the proposer, so
 * that both teams choose the same battle.
 */
export const battleKeyOf = ({ proposer, startedAt, rosterId }: BattleSession): string =>
  [proposer, startedAt, rosterId].join(' ')

export const isUnplayed = ({ round, phase, activeTurn, firstTurn, me }: LiveState): boolean =>
  round === 1 && phase === 'command' && activeTurn === firstTurn && playerTotal(me) === 0

/** Whether a player made the entry. Command points from turns and from units come automatically. */
const isEntered = ({ kind, delta }: CpLogEntry): boolean =>
  kind !== 'turn' && !(kind === 'ability' && delta > 0)

/**
 * Whether the player has entered anything on the phone that this state comes from. The round and phase don't show this,
 * since the opponents' phone also moves them on.
 */
const hasEntries = ({ me, log, destroyed = [] }: LiveState): boolean =>
  playerTotal(me) > 0 || log.some(isEntered) || destroyed.length > 0

/** Which phone of a pair goes on tracking. Both do if each has scores or other entries that would be lost. */
export function whoTracks(
  session: BattleSession,
  theirs: LiveState,
  begun: string,
): 'me' | 'partner' | 'both' {
  const ours = liveSnapshot(session)
  const [mine, partners] = [isUnplayed(ours), isUnplayed(theirs)]
  if (mine && partners) return battleKeyOf(session) < begun ? 'me' : 'partner'
  if (mine) return 'partner'
  if (partners) return 'me'
  const [here, there] = [hasEntries(ours), hasEntries(theirs)]
  if (here && there) return 'both'
  return here || (!there && battleKeyOf(session) < begun) ? 'me' : 'partner'
}
