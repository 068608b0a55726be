import { distinctBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import { battlesOf } from './gang'
import type { NecroGang, NecroGangEvent } from './records'

export interface LoggedBattle {
  event: NecroGangEvent
  gang: Pick<NecroGang, 'id' | 'name'>
}

/** The battles of all gangs, newest first. If a gang exists in two versions, the battles that they share count once. */
export const loggedBattles = memoize((gangs: readonly NecroGang[]): LoggedBattle[] =>
  distinctBy(
    gangs.flatMap((gang) => battlesOf(gang.log).map((event) => ({ event, gang }))),
    ({ event }) => event.id,
  ).sort((a, b) => (a.event.at < b.event.at ? 1 : a.event.at > b.event.at ? -1 : 0)),
)

/** The total that battles have brought, with its sign. */
export function signedTotal(battles: readonly LoggedBattle[], field: 'credits' | 'reputation'): string {
  return numberWithSign(battles.reduce((sum, { event }) => sum + (event[field] ?? 0), 0))
}

export const numberWithSign = (amount: number): string => (amount > 0 ? `+${amount}` : String(amount))
