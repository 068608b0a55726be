import type { Side } from '@/battle/sides'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { AttachedUnitMember } from '@/w40k/lists/stats/attachedUnitRecords'
import type { MarkedUnit } from '@/w40k/lists/unitMarks'
import type { BattleSession } from '../records'

// How a datasheet that was opened in a battle reads and writes the marks of destroyed units.

/** Route parameters of the datasheet page. */
export type DatasheetRouteParams = {
  /** "1" when opened from a battle. */
  battle?: string
  /** "1" for an army from another phone. */
  opp?: string
  army?: string
  /** "1" for a unit made during the battle. */
  spawned?: string
}

const markSideFor = ({ opp, army }: DatasheetRouteParams): Side =>
  opp === '1' && army !== 'my-partner' ? 'opponent' : 'me'

type SharedArmies = Pick<BattleSession, 'myPartnerArmy' | 'opponentArmy' | 'opponentPartnerArmy'>

export function sheetShareFor(
  session: SharedArmies | null | undefined,
  army: string | undefined,
): SharedArmy | undefined {
  if (army === 'my-partner') return session?.myPartnerArmy
  return army === 'opp-partner' ? session?.opponentPartnerArmy : session?.opponentArmy
}

export const memberMarkRef = ({ ru, unit }: AttachedUnitMember, list?: string): MarkedUnit => ({
  name: ru?.name ?? unit.name,
  uid: ru?.uid,
  list,
})

export function sheetMarkPlan(
  route: DatasheetRouteParams,
  session: BattleSession | null | undefined,
  canMarkDestroyed: (side: Side) => boolean,
  rosterId?: string,
) {
  const side = markSideFor(route)
  const reads = Boolean(session) && route.spawned !== '1' && (route.battle === '1' || route.opp === '1')
  return {
    side,
    list: route.opp === '1' ? sheetShareFor(session, route.army)?.listId : rosterId,
    reads,
    writes: reads && canMarkDestroyed(side),
  }
}
