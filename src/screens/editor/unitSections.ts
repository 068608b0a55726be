/*
 * Arranges a list's units into labelled sections of families and searches them. A search gives a
 * map from id to hint, in which being present means a match; that map then narrows the sections
 * down. The units and what is added in battle go through the same matching.
 */
import type { Datasheet } from '@/data/records'
import { groupRosterByRole, rosterItems } from '@/rosters/listItems'
import { datasheetOf } from '@/rosters/loadout/points'
import { memoByRecord } from '@/rosters/memo'
import type { Roster, RosterUnit } from '@/rosters/records'
import { matchHint, unitMatch } from '@/rosters/unitSearch'
import { spawnedReferences } from '@/sheets/derived/spawned'

/** Units that stand together: those who are attached first, their bodyguard last. */
export type UnitFamily = RosterUnit[]

export interface UnitSection {
  label: string
  families: UnitFamily[]
}

/**
 * Kept for each roster record, so callers share the arrays and must not change them.
 */
export const groupRosterUnitsByRole = memoByRecord((roster: Roster): UnitSection[] =>
  groupRosterByRole(roster, rosterItems(roster)).map(([label, families]) => ({
    label,
    families: families.map((family) => family.map(({ ru }) => ru)),
  })),
)

/** What the list can put on the battlefield beside the units that it buys. */
export const addedInBattle = memoByRecord(spawnedReferences)

/** The matching units, with what matched where the name doesn't tell. */
export const searchUnits = (roster: Roster, key: string): Map<string, string> =>
  hintsOf(
    roster.units.map((unit) => [unit.uid, datasheetOf(roster, unit)]),
    key,
  )

/**
 * The keys here are those of the references, not the uids of units.
 */
export const searchAddedInBattle = (roster: Roster, key: string): Map<string, string> =>
  hintsOf(
    addedInBattle(roster).map((reference) => [reference.key, reference.data]),
    key,
  )

/**
 * An entry without a datasheet is passed over, so it can never match.
 */
function hintsOf(
  entries: readonly [string, Datasheet | undefined | null][],
  key: string,
): Map<string, string> {
  const hints = new Map<string, string>()
  for (const [id, datasheet] of entries) {
    const match = datasheet && unitMatch(datasheet, key)
    if (match) hints.set(id, matchHint(match))
  }
  return hints
}

/**
 * Builds new arrays and leaves the shared ones alone. Units are tested one by one: of the families
 * [a, b] and [c], a match on b alone leaves [b]. Families and sections left empty are dropped, and
 * the order stays.
 */
export function matchingSections(
  sections: readonly UnitSection[],
  matches: ReadonlyMap<string, string>,
): UnitSection[] {
  return sections
    .map(({ label, families }) => ({
      label,
      families: families
        .map((family) => family.filter((unit) => matches.has(unit.uid)))
        .filter((family) => family.length > 0),
    }))
    .filter(({ families }) => families.length > 0)
}
