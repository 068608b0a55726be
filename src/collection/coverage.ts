import { tr } from '@/i18n/tr'
import { emptyTally, type HobbyTally } from './queries'
import type { CollectionTarget } from './records'
import type { ListCoverage, MissingModels } from './shoppingList'

// Works out which units of an army the player's collection covers.

export interface UnitCoverage {
  status: 'owned' | 'partial' | 'missing'
  needed: number
  covered: number
  missing: number
}

export interface ShoppingRow extends MissingModels {
  factionId: string
  unitId: string
  formerIds?: CollectionTarget['formerIds']
  /** Points of the units that aren't fully covered. */
  points: number
}

export interface ArmyCoverage extends ListCoverage {
  byUnit: ReadonlyMap<string, UnitCoverage>
  modelsNeeded: number
  shopping: ShoppingRow[]
  /** Painting progress of the models that the army uses. */
  hobby: HobbyTally
}

export interface UnitToCover
  extends Pick<ShoppingRow, 'factionId' | 'unitId' | 'formerIds' | 'name' | 'counting'> {
  /** Identifies the unit within its army. */
  key: string
  needed: number
  /** Takes the unit's models from the pool, and returns how many there were. */
  draw: (tally: HobbyTally) => number
  /** Returns the points of the whole unit. Only called if the player lacks some of its models. */
  points: () => number
}

/** Covers the units of an army in order, so earlier units get the models first. */
export function armyCoverage(units: readonly UnitToCover[]): ArmyCoverage {
  const byUnit = new Map<string, UnitCoverage>()
  const shopping = new Map<string, ShoppingRow>()
  const hobby = emptyTally()
  let [modelsNeeded, modelsMissing, pointsMissing, ownedUnits] = [0, 0, 0, 0]
  for (const { key, needed, draw, points: price, ...unit } of units) {
    const covered = draw(hobby)
    const missing = needed - covered
    const status = missing === 0 ? 'owned' : covered > 0 ? 'partial' : 'missing'
    byUnit.set(key, { status, needed, covered, missing })
    modelsNeeded += needed
    modelsMissing += missing
    if (status === 'owned') {
      ownedUnits += 1
      continue
    }
    const points = price()
    pointsMissing += points
    const row = shopping.get(unit.unitId) ?? { ...unit, models: 0, points: 0 }
    shopping.set(unit.unitId, { ...row, models: row.models + missing, points: row.points + points })
  }
  return {
    byUnit,
    units: units.length,
    ownedUnits,
    modelsNeeded,
    modelsMissing,
    pointsMissing,
    shopping: [...shopping.values()],
    hobby,
  }
}

export function ownershipLabel({ status, missing }: UnitCoverage): string {
  if (status === 'owned') return tr('Owned')
  return status === 'partial' ? tr('Need {missing} more', { missing }) : tr('Not owned')
}

export const OWNERSHIP_TONES = { owned: 'success', partial: 'warning', missing: 'danger' } as const
