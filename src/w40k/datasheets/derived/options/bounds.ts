import { memoize } from '@/basics/memoize'
import type { CompModel, Composition, Datasheet } from '@/w40k/data/records'
import { clampComp } from '@/w40k/lists/loadout/clamp'
import { fillCount, fillsRestOfUnit } from '@/w40k/lists/loadout/composition'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import { type EditedUnit, setCount } from '@/w40k/lists/loadout/edit'
import { effectiveMax } from '@/w40k/lists/loadout/sharedCaps'
import { minimumLegalSize } from '@/w40k/lists/loadout/unitSizes'
import type { PickMap } from '@/w40k/lists/records'

// Finds how many models of a type a unit can have, by adding and removing models in a sample unit.

export interface ModelCountBounds {
  min: number
  max: number
}

/** The unit sizes that have a points price, smallest first. If there are none, the smallest legal size. */
export function optionSizes({ pricing, composition }: Pick<Datasheet, 'pricing' | 'composition'>): number[] {
  const sold = new Set(pricing.flatMap(({ models }) => (models && models > 0 ? [models] : [])))
  return sold.size ? [...sold].sort((a, b) => a - b) : [Math.max(1, minimumLegalSize(composition))]
}

const triedOn = memoize((_: Composition) => ({
  /** How few and how many models of a type a unit can have, by model type and unit size. */
  bounds: new Map<string, ModelCountBounds>(),
  /** Units with as many models of the main type as possible, by unit size. */
  bare: new Map<number, EditedUnit>(),
}))

export function rowBounds(composition: Composition, model: CompModel, size: number): ModelCountBounds {
  if (composition.singleModel) return { min: 1, max: 1 }
  const { bounds } = triedOn(composition)
  const key = `${model.name}|${size}`
  const found = bounds.get(key) ?? tryBounds(composition, model, size)
  bounds.set(key, found)
  return found
}

export const rowCeiling = (composition: Composition, model: CompModel, size: number): number =>
  rowBounds(composition, model, size).max

/** The unit with `count` models of this type, corrected to be legal. */
export const withModelCount = (unit: EditedUnit, model: CompModel, count: number): EditedUnit => ({
  ...unit,
  comp: clampComp(unit.composition, unit.size, setCount(unit, model.name, count)),
})

export const countOfModel = ({ composition, size, comp }: EditedUnit, model: CompModel): number =>
  fillsRestOfUnit(composition, model)
    ? fillCount(composition, size, comp.counts)
    : (comp.counts[model.name] ?? 0)

/** A unit of this size with its default models and wargear. */
export const defaultUnit = (composition: Composition, size: number): EditedUnit => ({
  composition,
  size,
  comp: defaultComp(composition, size),
})

function bareUnit(composition: Composition, size: number): EditedUnit {
  const { bare } = triedOn(composition)
  let unit = bare.get(size)
  if (!unit) {
    unit = defaultUnit(composition, size)
    for (const type of composition.models) {
      if (!fillsRestOfUnit(composition, type)) unit = withModelCount(unit, type, 0)
    }
    bare.set(size, unit)
  }
  return unit
}

function tryBounds(composition: Composition, model: CompModel, size: number): ModelCountBounds {
  const usual = defaultUnit(composition, size)
  const raised = (unit: EditedUnit, type: CompModel) => withModelCount(unit, type, effectiveMax(type, unit))
  const count = (unit: EditedUnit) => countOfModel(unit, model)
  const bare = bareUnit(composition, size)
  if (!fillsRestOfUnit(composition, model)) {
    const max = count(raised(bare, model))
    return { min: Math.min(count(withModelCount(usual, model, 0)), max), max }
  }
  const others = composition.models.filter((other) => other !== model)
  const within = others.filter((other) => !other.beyondSize)
  const room = within.reduce((left, other) => left - rowBounds(composition, other, size).max, size)
  const max = count(bare)
  let min = max
  // Model types can share a limit, so the result depends on which type is filled up first. Try each of them.
  const firsts = others.map((first) => [first, ...others.filter((other) => other !== first)])
  for (const order of [others, [...others].reverse(), ...firsts]) {
    min = Math.min(min, count(order.reduce(raised, usual)))
    if (min <= Math.max(0, room)) break
  }
  return { min, max }
}

/** What one model of the type starts with: picks by option key. */
export function heldAtStart(
  composition: Composition,
  model: CompModel,
  sizes: readonly number[],
): Readonly<PickMap> {
  const size = sizes.find((models) => rowCeiling(composition, model, models) > 0)
  if (size === undefined) return {}
  let unit = defaultUnit(composition, size)
  const fielded = () => (composition.singleModel ? 1 : countOfModel(unit, model))
  if (!fielded() && !fillsRestOfUnit(composition, model)) unit = withModelCount(unit, model, 1)
  const { comp } = unit
  const own = model.perModel ? comp.inst?.[model.name]?.[0] : undefined
  const picks = Object.entries(own ?? comp.weapons[model.name] ?? {}).filter(([, n]) => n > 0)
  const models = own ? 1 : Math.max(1, fielded())
  return Object.fromEntries(picks.map(([key, n]) => [key, Math.max(1, Math.round(n / models))]))
}
