import { account, identityOf } from '@/account/identity'
import { countsSince } from '@/events/handReports'
import type { EventResult } from '@/events/service/answers'
import { getEventBundle } from '@/events/service/reads'
import type { BattleRecord } from '../records'

export type GetBattle = (id: string) => BattleRecord | undefined

/** Whether a league game that the service may not have heard of is still to be reported: somebody may have typed it in. */
export async function isOwed(battle: BattleRecord, getBattle: GetBattle): Promise<EventResult<boolean>> {
  const { eventId = '', eventOpponentId = '', createdAt } = battle
  const { data, error } = await getEventBundle(eventId)
  if (error !== null) return { data, error }
  const identity = identityOf(account.getState())
  const me = data.players.find(({ userId }) => userId === identity)
  const isLogged = (battleId: string) => getBattle(battleId) !== undefined
  const owed = me !== undefined && !countsSince(data.pairings, [me.id, eventOpponentId], createdAt, isLogged)
  return { data: owed, error: null }
}
