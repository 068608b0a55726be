import { memoize } from '@/basics/memoize'
import { ownPropertyOf } from '@/basics/ownPropertyOf'
import type { HH3Model, HH3ModelPool, HH3SizeCap, HH3SubUnit, HH3UnitOrSubUnit } from '../data/records'
import type { HH3FillConfig } from './records'

// Works out how many models and sub-units a unit has. A missing upper bound is Infinity.

export const EMPTY_UNIT_CONFIG: HH3FillConfig = Object.freeze({})

export const modelMinCount = (model: HH3Model): number => Math.max(model.min ?? 0, model.unitMin ?? 0)

export const modelMaxCount = (model: HH3Model): number => model.unitMax ?? model.max ?? modelMinCount(model)

const modelNamed = (unit: HH3UnitOrSubUnit, name: string) => unit.models.find((model) => model.name === name)

export const modelPoolOf = (unit: HH3UnitOrSubUnit, modelName: string): HH3ModelPool | undefined =>
  unit.modelPools?.find((pool) => pool.models.includes(modelName))

const sum = (counts: readonly number[]) => counts.reduce((total, count) => total + count, 0)

/** The pool's minimum size, minus the minimums of all its models but the first. */
export function firstModelMinCount(unit: HH3UnitOrSubUnit, pool: HH3ModelPool): number {
  const others = pool.models.slice(1).map((name) => modelNamed(unit, name))
  return (pool.min ?? 0) - sum(others.map((model) => (model ? modelMinCount(model) : 0)))
}

/** The number of each model in an untouched unit. */
const defaultCounts = memoize((unit: HH3UnitOrSubUnit): ReadonlyMap<string, number> => {
  const countOf = (model: HH3Model) => {
    const pool = modelPoolOf(unit, model.name)
    const leads = pool?.min && pool.models[0] === model.name
    return leads ? Math.max(modelMinCount(model), firstModelMinCount(unit, pool)) : modelMinCount(model)
  }
  return new Map(unit.models.map((model) => [model.name, countOf(model)]))
})

/**
 * How many models of this name the unit itself has, without its sub-units. A stored number is used even if it is out of
 * bounds, which the checks report.
 */
export function modelCount(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  modelName: string,
): number {
  const usual = defaultCounts(unit).get(modelName)
  return usual === undefined ? 0 : (ownPropertyOf(config?.modelCounts, modelName) ?? usual)
}

export const modelPoolCount = (
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  pool: HH3ModelPool,
): number => sum(pool.models.map((name) => modelCount(unit, config, name)))

export const modelPoolMax = (
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  pool: HH3ModelPool,
): number =>
  pool.perModelOf ? modelCount(unit, config, pool.perModelOf) : (pool.max ?? Number.POSITIVE_INFINITY)

/** The highest number of a limited model among `poolCount` models, for example one in every five. */
export function sizeCapAt({ base = 0, every, atLeast }: HH3SizeCap, poolCount: number): number {
  if (every) return base + Math.floor(poolCount / every)
  return base + (atLeast !== undefined && poolCount >= atLeast ? 1 : 0)
}

/** The highest number of this model while the others stay as they are. */
export function modelStepMax(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  modelName: string,
): number {
  const model = modelNamed(unit, modelName)
  if (!model) return 0
  const pool = modelPoolOf(unit, modelName)
  if (!pool) return modelMaxCount(model)
  const others = modelPoolCount(unit, config, pool) - modelCount(unit, config, modelName)
  const room = Math.max(0, Math.min(modelMaxCount(model), modelPoolMax(unit, config, pool) - others))
  const cap = pool.sizeCaps?.find((row) => row.model === modelName)
  if (!cap) return room
  for (let count = room; count > 0; count--) if (count <= sizeCapAt(cap, others + count)) return count
  return 0
}

/** The lowest number of this model while the others stay as they are. */
export function modelStepMin(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  modelName: string,
): number {
  const model = modelNamed(unit, modelName)
  if (!model) return 0
  const pool = modelPoolOf(unit, modelName)
  if (!pool) return modelMinCount(model)
  // The size that the pool must keep for each limited model: if one model in five may be a marksman, two marksmen need
  // ten models.
  const held = (pool.sizeCaps ?? []).map((cap) => {
    const over = modelCount(unit, config, cap.model) - (cap.base ?? 0)
    return cap.model === modelName || over <= 0 ? 0 : cap.every ? over * cap.every : (cap.atLeast ?? 0)
  })
  const need = Math.max(pool.min ?? 0, ...held)
  if (need <= 0) return modelMinCount(model)
  const others = modelPoolCount(unit, config, pool) - modelCount(unit, config, modelName)
  return Math.max(modelMinCount(model), Math.min(need - others, modelStepMax(unit, config, modelName)))
}

/* ---- Sub-units ---- */

export const subUnitMinCount = (sub: HH3SubUnit): number => Math.max(0, sub.min ?? 0)

export const subUnitMaxCount = (sub: HH3SubUnit): number =>
  Math.max(subUnitMinCount(sub), sub.max ?? sub.min ?? 0)

/** The sub-units that a player can configure. */
export const subUnitEntries = (unit: HH3UnitOrSubUnit): { sub: HH3SubUnit; index: number }[] =>
  (unit.subUnits ?? []).map((sub, index) => ({ sub, index })).filter(({ sub }) => subUnitMaxCount(sub) >= 1)

export function subUnitCount(
  unit: HH3UnitOrSubUnit,
  config: HH3FillConfig | undefined,
  subName: string,
): number {
  const sub = unit.subUnits?.find((entry) => entry.name === subName)
  return sub ? (ownPropertyOf(config?.subCounts, subName) ?? subUnitMinCount(sub)) : 0
}

/** Each copy of a sub-unit holds at least one of each of its models. */
export const subUnitModelCount = (model: HH3Model): number => Math.max(modelMinCount(model), 1)

/** All models of the configured unit, those of its sub-units too. */
export function unitModelTotal(unit: HH3UnitOrSubUnit, config: HH3FillConfig | undefined): number {
  const own = unit.models.map((model) => modelCount(unit, config, model.name))
  const subs = (unit.subUnits ?? []).map(
    (sub) => subUnitCount(unit, config, sub.name) * sum(sub.models.map(subUnitModelCount)),
  )
  return sum(own) + sum(subs)
}
