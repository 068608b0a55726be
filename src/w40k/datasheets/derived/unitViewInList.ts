import { memoize } from '@/basics/memoize'
import { rosterEdition } from '@/w40k/data/registry'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { unitData } from '@/w40k/lists/unitData'
import { markToken } from '@/w40k/lists/unitMarks'
import type { UnitView, UnitViewInput, UnitViewMember } from './records'
import { deriveUnitProfiles, deriveUnitView } from './unitView'

/** The uids of destroyed units. */
export type DestroyedUnits = ReadonlySet<string>

export const NONE_DESTROYED: DestroyedUnits = new Set()

function inputFor(roster: Roster, unit: RosterUnit): UnitViewInput | undefined {
  const datasheet = unitData(roster, unit)
  return (
    datasheet && {
      edition: rosterEdition(roster),
      factionId: unit.alliedFactionId ?? roster.factionId,
      unit: datasheet,
      roster,
      rosterUnit: unit,
    }
  )
}

const viewsOf = memoByRecord((_: Roster) => new WeakMap<RosterUnit, UnitView>())

/** The view of a unit in a list, together with all units attached to it. Cached until the list changes. */
export function unitViewInList(roster: Roster, unit: RosterUnit): UnitView | undefined {
  const views = viewsOf(roster)
  const known = views.get(unit)
  if (known) return known
  const input = inputFor(roster, unit)
  if (!input) return undefined
  const view = deriveUnitView(input)
  for (const { ru } of view.members) if (ru) views.set(ru, view)
  views.set(unit, view)
  return view
}

export const unitViewMemberOf = (view: UnitView, { uid }: RosterUnit): UnitViewMember | undefined =>
  view.members.find(({ ru }) => ru?.uid === uid)

type UnitProfile = ReturnType<typeof deriveUnitProfiles>[number]

const profilesOf = memoByRecord((_: Roster) =>
  memoize((_: DestroyedUnits) => new WeakMap<RosterUnit, UnitProfile>()),
)

/** A unit's profile as a list row shows it. In a battle, destroyed members no longer give the others any bonuses. */
export function profileInList(
  roster: Roster,
  unit: RosterUnit,
  fallen = NONE_DESTROYED,
): UnitProfile | undefined {
  const profiles = profilesOf(roster)(fallen)
  const input = profiles.has(unit) ? undefined : inputFor(roster, unit)
  if (input) {
    const destroyed = roster.units.filter(({ uid }) => fallen.has(uid)).map(markToken)
    for (const member of deriveUnitProfiles({ ...input, destroyed }))
      if (member.ru) profiles.set(member.ru, member)
  }
  return profiles.get(unit)
}
