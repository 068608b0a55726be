import { memoize, memoizePair } from '@/basics/memoize'
import { unitNumberSuffixes } from '@/w40k/battle/rules/unitLabels'
import { resolveDetachments } from '@/w40k/data/detachments'
import { isBattleReady } from '@/w40k/data/missions'
import { rosterFaction } from '@/w40k/data/registry'
import { spawnedReferences } from '@/w40k/datasheets/derived/spawned'
import { type DestroyedUnits, NONE_DESTROYED, profileInList } from '@/w40k/datasheets/derived/unitViewInList'
import { type StatRow, unitStatRows } from '@/w40k/datasheets/statRows'
import { sharedArmyToRoster } from '@/w40k/lists/armyAsList'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import {
  groupRosterByRole,
  type RosterItem,
  rosterItems,
  type Section,
  sinkDestroyed,
} from '@/w40k/lists/listItems'
import { rosterPoints, unitPointsInRoster } from '@/w40k/lists/loadout/points'
import { loadoutSummary } from '@/w40k/lists/loadout/summary'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster, RosterUnit } from '@/w40k/lists/records'

// What an army sheet shows. Computed once for each version of the list, and not while the sheet is closed.

/** The list to show. Undefined for an army without units, which has nothing to show. */
export const shownArmy = (roster?: Roster, army?: SharedArmy): Roster | undefined =>
  roster ?? (army?.units.length ? sharedArmyToRoster(army) : undefined)

export const armyDetachments = memoByRecord((army: Roster) =>
  resolveDetachments(rosterFaction(army), army.detachmentNames),
)

export const unitsArmyCanCreate = memoByRecord((army: Roster) =>
  army.units.length ? spawnedReferences(army) : [],
)

const storedPoints = ({ points }: RosterUnit): number => points ?? 0

/** The army's total points: at today's prices if `live`, otherwise as stored with its units. */
export const armyPoints = (army: Roster, live: boolean): number =>
  live ? rosterPoints(army) : army.units.reduce((sum, unit) => sum + storedPoints(unit), 0)

/** If `battleReady` isn't set, the player's own list and a shared army count as Battle Ready. Other lists don't. */
export function isArmyBattleReady(army: Roster, live: boolean, shared: SharedArmy | undefined): boolean {
  if (live) return isBattleReady(army.battleReady)
  return shared ? isBattleReady(shared.battleReady) : army.battleReady === true
}

// ---- Units ----

const byRole = memoByRecord((army: Roster) => groupRosterByRole(army, rosterItems(army)))

/** The units by role, then the destroyed ones. Attached units count as destroyed once all of them are. */
export const armySections = (army: Roster, dead: ReadonlySet<string>): Section[] =>
  sinkDestroyed(byRole(army), ({ ru }) => dead.has(ru.uid))

export const sectionUnitCount = ([, families]: Section): number => families.flat().length

const numbersIn = memoize(({ units }: Roster) => unitNumberSuffixes(units))

/** The unit's name. Identical units are numbered, as in the running battle. */
export const unitName = (army: Roster, unit: RosterUnit): string =>
  unit.name + (numbersIn(army)[army.units.indexOf(unit)] ?? '')

export interface UnitFacts {
  /** Number of models in the unit as bought. */
  size: number
  rows: StatRow[]
  loadout: string[]
}

const unitFactsIn = memoByRecord((army: Roster) =>
  memoizePair(({ ru, data }: RosterItem, destroyed: DestroyedUnits): UnitFacts => {
    if (!data) return { size: 0, rows: [], loadout: [] }
    const { composition, size } = compositionAndSizeOf(data, ru)
    const sheet = profileInList(army, ru, destroyed)
    return {
      size,
      rows: sheet ? unitStatRows(sheet) : [],
      loadout: composition ? loadoutSummary(composition, size, ru.comp, true) : [],
    }
  }),
)

/** What the unit's row shows. Units in `destroyed` no longer affect those that they are attached to. */
export const unitFacts = (army: Roster, item: RosterItem, destroyed = NONE_DESTROYED): UnitFacts =>
  unitFactsIn(army)(item, destroyed)

export const unitPrice = (army: Roster, { ru, data }: RosterItem, live: boolean): number | undefined => {
  if (data?.pointsTbd) return undefined
  return live ? unitPointsInRoster(army, ru) : storedPoints(ru)
}
