import { spawnedReferences } from '@/w40k/datasheets/derived/spawned'
import { groupRosterByRole, rosterItems, type Section } from '@/w40k/lists/listItems'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster } from '@/w40k/lists/records'
import { unitData } from '@/w40k/lists/unitData'
import { searchHints } from '@/w40k/lists/unitSearch'

export const groupRosterUnitsByRole = memoByRecord((roster: Roster) =>
  groupRosterByRole(roster, rosterItems(roster)),
)

/** The units that the list can create during a battle. */
export const unitsCreatableInBattle = memoByRecord(spawnedReferences)

/**
 * The uids of the units that match a search, each with the text that matched. The text is empty if the unit's name or
 * role matched.
 */
export const searchUnits = (roster: Roster, query: string): Map<string, string> =>
  searchHints(
    roster.units.map((unit) => [unit.uid, unitData(roster, unit)]),
    query,
  )

export const searchUnitsCreatableInBattle = (roster: Roster, query: string): Map<string, string> =>
  searchHints(
    unitsCreatableInBattle(roster).map(({ key, data }) => [key, data]),
    query,
  )

export const matchingSections = (
  sections: readonly Section[],
  matches: ReadonlyMap<string, string>,
): Section[] =>
  sections
    .map(([label, families]): Section => {
      const found = families.map((family) => family.filter(({ ru }) => matches.has(ru.uid)))
      return [label, found.filter((family) => family.length > 0)]
    })
    .filter(([, families]) => families.length > 0)
