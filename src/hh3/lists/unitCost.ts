import { memoize, memoizePair } from '@/basics/memoize'
import type { HH3UnitOrSubUnit, HH3Upgrade } from '../data/records'
import { ADVANTAGE_SWAP_PREFIX, advantageSwapPrice } from './advantageKit'
import {
  EMPTY_UNIT_CONFIG,
  firstModelMinCount,
  modelCount,
  modelMinCount,
  subUnitCount,
  subUnitMinCount,
  unitModelTotal,
} from './modelCounts'
import { pickedOptions, pickedUpgrades } from './optionGroups'
import type { HH3FillConfig } from './records'

// Points aren't rounded, since halves exist. Whether a configuration is legal isn't checked here.

const sum = (prices: readonly number[]) => prices.reduce((total, price) => total + price, 0)

/** The lowest price of a unit, or of one copy of a sub-unit: all models at their minimum, and nothing chosen. */
export const unitMinCost: (unit: HH3UnitOrSubUnit) => number = memoize((unit: HH3UnitOrSubUnit): number => {
  const models = unit.models.map((model) => modelMinCount(model) * (model.points ?? 0))
  // A pool is a group of models with a shared minimum. If this is more than the models' own minimums together, the
  // pool's first model makes up the rest.
  const pools = (unit.modelPools ?? []).map((pool) => {
    const lead = unit.models.find((model) => model.name === pool.models[0])
    return lead ? Math.max(0, firstModelMinCount(unit, pool) - modelMinCount(lead)) * (lead.points ?? 0) : 0
  })
  const subs = (unit.subUnits ?? []).map((sub) => {
    const copies = subUnitMinCount(sub)
    return copies > 0 ? copies * unitMinCost(sub) : 0
  })
  return (unit.points ?? 0) + sum(models) + sum(pools) + sum(subs)
})

/**
 * The prices of the weapons that the unit got in exchange for others through prime advantages. Each advantage charges
 * for one weapon at most.
 */
const tradePrices = ({ choices = {} }: HH3FillConfig): number[] =>
  Object.entries(choices).map(([key, picks]) => {
    const target = key.startsWith(ADVANTAGE_SWAP_PREFIX)
      ? Object.keys(picks).find((name) => picks[name]! > 0)
      : undefined
    return target === undefined ? 0 : advantageSwapPrice(key.slice(ADVANTAGE_SWAP_PREFIX.length), target)
  })

/** What one pick costs: some prices count for each model. */
export function priceOfPick(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  { points = 0, perModel, perModelOf }: Pick<HH3Upgrade, 'points' | 'perModel' | 'perModelOf'>,
): number {
  if (perModelOf !== undefined) return points * modelCount(unit, config, perModelOf)
  return perModel ? points * unitModelTotal(unit, config) : points
}

const configuredCost = memoizePair(
  (unit: HH3UnitOrSubUnit, config: HH3FillConfig): number =>
    (unit.points ?? 0) +
    sum(unit.models.map((model) => modelCount(unit, config, model.name) * (model.points ?? 0))) +
    sum(pickedUpgrades(unit, config).map((upgrade) => priceOfPick(unit, config, upgrade))) +
    sum(pickedOptions(unit, config).map(({ option, count }) => count * priceOfPick(unit, config, option))) +
    sum(tradePrices(config)) +
    sum((unit.subUnits ?? []).map((sub) => subUnitCount(unit, config, sub.name) * unitMinCost(sub))),
)

/** The price of a unit as it is configured. */
export const unitCost = (unit: HH3UnitOrSubUnit, config?: HH3FillConfig): number =>
  configuredCost(unit, config ?? EMPTY_UNIT_CONFIG)
