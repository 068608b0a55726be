import { rosterEdition } from '@/w40k/data/registry'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { unitData } from '@/w40k/lists/unitData'
import type { UnitView, UnitViewMember } from './records'
import { deriveUnitView } from './unitView'

const viewsOf = memoByRecord((_: Roster) => new WeakMap<RosterUnit, UnitView>())

/** A unit as it stands in its list, derived once for each version of the list and for all who are attached to it. */
export function viewInList(roster: Roster, unit: RosterUnit): UnitView | undefined {
  const views = viewsOf(roster)
  const known = views.get(unit)
  if (known) return known
  const datasheet = unitData(roster, unit)
  if (!datasheet) return undefined
  const view = deriveUnitView({
    edition: rosterEdition(roster),
    factionId: unit.alliedFactionId ?? roster.factionId,
    unit: datasheet,
    roster,
    rosterUnit: unit,
  })
  for (const { ru } of view.members) if (ru) views.set(ru, view)
  views.set(unit, view)
  return view
}

export const memberOf = (view: UnitView, { uid }: RosterUnit): UnitViewMember | undefined =>
  view.members.find(({ ru }) => ru?.uid === uid)
