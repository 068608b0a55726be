import { memoize } from '@/basics/memoize'
import type { ShelfUnit } from '@/collection/game'
import type { HH3Unit } from '../../data/records'
import { modelCount, modelStepMax, unitModelTotal } from '../../lists/modelCounts'
import type { HH3FillConfig } from '../../lists/records'
import { unitCost, unitMinCost } from '../../lists/unitCost'

// Works out how many models a unit may have, and what it costs then.

/** Upper limit for the loop below: no unit has this many models. */
const MOST_STEPS = 500

interface UnitAtSize {
  config: HH3FillConfig
  points: number
}

/** The configuration with `wanted` models, or as many as allowed; models are added in data order. */
export function configForModelCount(unit: HH3Unit, wanted: number): HH3FillConfig {
  const modelCounts = Object.fromEntries(
    unit.models.map(({ name }) => [name, modelCount(unit, undefined, name)]),
  )
  const config = { modelCounts }
  let size = unitModelTotal(unit, config)
  for (let steps = 0; size < wanted && steps < MOST_STEPS; steps++) {
    const next = unit.models.find(({ name }) => modelCounts[name]! < modelStepMax(unit, config, name))
    if (!next) break
    modelCounts[next.name]! += 1
    size += 1
  }
  return config
}

export const sizeRange = memoize((unit: HH3Unit) => {
  const min = unitModelTotal(unit, undefined)
  return {
    min,
    max: Math.max(min, unitModelTotal(unit, configForModelCount(unit, Number.POSITIVE_INFINITY))),
  }
})

const sizesOf = memoize((_unit: HH3Unit) => new Map<number, UnitAtSize>())

export function unitAtSize(unit: HH3Unit, size: number): UnitAtSize {
  const known = sizesOf(unit)
  let found = known.get(size)
  if (!found) {
    const config = configForModelCount(unit, size)
    found = { config, points: unitCost(unit, config) }
    known.set(size, found)
  }
  return found
}

/** How many models one tap adds. */
export const modelsPerBox = (unit: HH3Unit): number => Math.max(1, sizeRange(unit).min)

/** The unit for its shelf, with the points of its smallest and its largest size. */
export const shelfUnitOf = memoize((unit: HH3Unit): ShelfUnit => {
  const { min, max } = sizeRange(unit)
  const sizes = [...new Set([min, max])]
  return {
    id: unit.id,
    name: unit.name,
    role: unit.roles[0],
    cheapest: unitMinCost(unit),
    pricing: sizes.map((models) => ({ models, points: unitAtSize(unit, models).points })),
  }
})
