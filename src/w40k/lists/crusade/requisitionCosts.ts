import type { RequisitionId } from '@/w40k/data/crusadeTables'
import type { Roster, RosterUnit } from '../records'
import { cardOf } from './records'

const LEGENDARY_VETERANS = 3

/** Costs 1 point, plus 1 for each other unit that already has an Enhancement, but 3 at most. */
const renownedHeroes = (units: readonly RosterUnit[], uid: string | undefined): number =>
  Math.min(3, 1 + units.filter((unit) => unit.uid !== uid && unit.enhancementName).length)

/** The cost of a requisition, in Requisition points. */
export function requisitionCost({ units }: Roster, id: RequisitionId, uid?: string): number {
  const honours = cardOf(units.find((unit) => unit.uid === uid) ?? {}).honours.length
  if (id === 'veterans') return LEGENDARY_VETERANS
  if (id === 'renowned') return renownedHeroes(units, uid)
  if (id === 'repair') return Math.min(5, 1 + honours)
  if (id === 'recruits') return Math.min(4, 1 + Math.ceil(honours / 2))
  return 1
}
