import { account, identityOf } from '@/account/identity'
import { countsByHand } from '@/events/handReports'
import type { EventResult } from '@/events/service/answers'
import { getEventBundle } from '@/events/service/reads'
import type { BattleRecord } from '../records'

/** Whether a league game that the service may not have heard of is still to be reported: somebody may have typed it in. */
export async function isOwed(
  battle: BattleRecord,
  log: readonly BattleRecord[],
): Promise<EventResult<boolean>> {
  const { eventId = '', eventOpponentId = '' } = battle
  const { data, error } = await getEventBundle(eventId)
  if (error !== null) return { data, error }
  const identity = identityOf(account.getState())
  const me = data.players.find(({ userId }) => userId === identity)
  const games = log.filter((game) => game.eventId === eventId && game.eventOpponentId === eventOpponentId)
  const owed = me !== undefined && !countsByHand(data.pairings, [me.id, eventOpponentId], battle, games)
  return { data: owed, error: null }
}
