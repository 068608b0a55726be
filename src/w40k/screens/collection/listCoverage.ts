import { fixedCopySize } from '@/collection/counting'
import { type ArmyCoverage, armyCoverage, type UnitToCover } from '@/collection/coverage'
import { storedMakeup, tierNeeds } from '@/collection/makeup'
import { ownershipUnitId, ownershipUnitIds } from '@/collection/queries'
import { type Collection, entryFor, shelfFaction } from '@/collection/records'
import { type ShelfPool, shelfPool } from '@/collection/shelfPool'
import type { CsvRow } from '@/collection/spreadsheet/reading'
import { codexBaseName } from '@/w40k/data/codex'
import { getUnit, pricingFor, rosterEdition } from '@/w40k/data/registry'
import { unitPointsInRoster } from '@/w40k/lists/loadout/points'
import { modelsFielded } from '@/w40k/lists/loadout/unitSizes'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { unitData } from '@/w40k/lists/unitData'

const sum = (counts: Readonly<Record<string, number>>): number =>
  Object.values(counts).reduce((total, count) => total + Math.max(0, count), 0)

const tierOf = (roster: Roster, unit: RosterUnit) =>
  pricingFor(unitData(roster, unit), Boolean(unit.alliedFactionId))?.[unit.tierIndex]

/** Number of models with which a unit of the list starts the game. */
export function unitModelsFielded(roster: Roster, unit: RosterUnit): number {
  const size = tierOf(roster, unit)?.models
  if (size) return modelsFielded(unitData(roster, unit), unit, size)
  return sum(unit.comp?.counts ?? {}) || 1
}

function unitToCover(roster: Roster, unit: RosterUnit, pool: ShelfPool): UnitToCover {
  const datasheet = unitData(roster, unit)
  const unitId = datasheet ? ownershipUnitId(datasheet) : unit.unitId
  const factionId = unit.alliedFactionId ?? roster.factionId
  const unitIds = datasheet ? ownershipUnitIds(datasheet) : unitId
  const isCopy = fixedCopySize(datasheet) !== undefined
  const needed = isCopy ? 1 : unitModelsFielded(roster, unit)
  const needs = datasheet && !isCopy ? tierNeeds(datasheet, tierOf(roster, unit)) : {}
  const named = sum(needs)
  return {
    key: unit.uid,
    factionId,
    unitId,
    formerIds: getUnit(rosterEdition(roster), factionId, unitId)?.legacyIds,
    name: codexBaseName(datasheet?.name ?? unit.name),
    counting: isCopy ? 'copies' : 'models',
    needed,
    points: () => unitPointsInRoster(roster, unit),
    draw: (tally) => {
      if (!datasheet || !named) return pool.draw(unitIds, needed, tally)
      const covered = pool.drawMakeup(unitIds, needs, (entry) => storedMakeup(datasheet, entry), tally)
      return covered + pool.draw(unitIds, Math.max(0, needed - named), tally)
    },
  }
}

const coverages = memoByRecord((roster: Roster) =>
  memoByRecord((collection: Collection) => {
    const pool = shelfPool(collection)
    return armyCoverage(roster.units.map((unit) => unitToCover(roster, unit, pool)))
  }),
)

/** How much of a list the collection covers. Cached for each list and collection. */
export const rosterCoverage = (roster: Roster, collection: Collection): ArmyCoverage =>
  coverages(roster)(collection)

export interface ListShortfall {
  /** Each row has the new total for its datasheet: the models already on the shelf plus the missing ones. */
  rows: CsvRow[]
  /** Total number of models to add. */
  models: number
}

/**
 * The models that the collection lacks for a list. Those of the list's own faction go to the shelf `target`, others to
 * the shelf of their faction.
 */
export function listShortfall(roster: Roster, collection: Collection, target?: string): ListShortfall {
  const missing = rosterCoverage(roster, collection).shopping
  const rows = missing.map(({ factionId: faction, unitId, formerIds, name, models }) => {
    const factionId = target !== undefined && shelfFaction(target) === faction ? target : faction
    const row = { factionId, unitId, name, formerIds }
    return { ...row, models: (entryFor(collection, row)?.models ?? 0) + models }
  })
  return { rows, models: missing.reduce((total, { models }) => total + models, 0) }
}
