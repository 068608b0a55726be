import { remember } from '@/basics/remember'
import { rosterEdition } from '@/w40k/data/registry'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { unitData } from '@/w40k/lists/unitData'
import { markToken } from '@/w40k/lists/unitMarks'
import type { UnitView, UnitViewMember } from './records'
import { deriveUnitView } from './unitView'

/** The uids of destroyed units. */
export type Fallen = ReadonlySet<string>

const NOBODY: Fallen = new Set()

const viewsOf = memoByRecord((_: Roster) => remember((_: Fallen) => new WeakMap<RosterUnit, UnitView>()))

/**
 * A unit as it stands in its list, derived once for each version of the list and for all who are attached to it. In a
 * battle, the fallen give nothing more to the others.
 */
export function viewInList(roster: Roster, unit: RosterUnit, fallen = NOBODY): UnitView | undefined {
  const views = viewsOf(roster)(fallen)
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
    destroyed: roster.units.filter(({ uid }) => fallen.has(uid)).map(markToken),
  })
  for (const { ru } of view.members) if (ru) views.set(ru, view)
  views.set(unit, view)
  return view
}

export const memberOf = (view: UnitView, { uid }: RosterUnit): UnitViewMember | undefined =>
  view.members.find(({ ru }) => ru?.uid === uid)

export function memberInList(roster: Roster, unit: RosterUnit, fallen?: Fallen): UnitViewMember | undefined {
  const view = viewInList(roster, unit, fallen)
  return view && memberOf(view, unit)
}
