import { remember } from '@/basics/remember'
import type { CompModel, Composition, Datasheet } from '@/w40k/data/records'
import { clampComp } from '@/w40k/lists/loadout/clamp'
import { effectiveMax, fillCount, isFill } from '@/w40k/lists/loadout/composition'
import { defaultComp } from '@/w40k/lists/loadout/defaults'
import { setCount } from '@/w40k/lists/loadout/edit'
import { minimumLegalSize } from '@/w40k/lists/loadout/tiers'
import type { PickMap, UnitComp } from '@/w40k/lists/records'

/** How many models of a type a unit can field, found by trying units out. */

export interface Bounds {
  min: number
  max: number
}

/** The sizes that the unit is sold in, smallest first. */
export function optionSizes({ pricing, composition }: Pick<Datasheet, 'pricing' | 'composition'>): number[] {
  const sold = new Set(pricing.flatMap(({ models }) => (models && models > 0 ? [models] : [])))
  return sold.size ? [...sold].sort((a, b) => a - b) : [Math.max(1, minimumLegalSize(composition))]
}

const triedOn = remember((_: Composition) => ({
  /** By model type and size. */
  bounds: new Map<string, Bounds>(),
  /** The unit of a size with as few other models as can be. */
  bare: new Map<number, UnitComp>(),
}))

export function rowBounds(composition: Composition, model: CompModel, size: number): Bounds {
  if (composition.singleModel) return { min: 1, max: 1 }
  const { bounds } = triedOn(composition)
  const key = `${model.name}|${size}`
  const found = bounds.get(key) ?? tryBounds(composition, model, size)
  bounds.set(key, found)
  return found
}

export const rowCeiling = (composition: Composition, model: CompModel, size: number): number =>
  rowBounds(composition, model, size).max

/** The unit with another count of a model type, made legal. */
export const withCount = (
  composition: Composition,
  size: number,
  comp: UnitComp,
  model: CompModel,
  count: number,
): UnitComp => clampComp(composition, size, setCount(composition, size, comp, model.name, count))

export const countIn = (composition: Composition, size: number, comp: UnitComp, model: CompModel): number =>
  isFill(composition, model) ? fillCount(composition, size, comp.counts) : (comp.counts[model.name] ?? 0)

function bareUnit(composition: Composition, size: number): UnitComp {
  const { bare } = triedOn(composition)
  let unit = bare.get(size)
  if (!unit) {
    unit = defaultComp(composition, size)
    for (const type of composition.models) {
      if (!isFill(composition, type)) unit = withCount(composition, size, unit, type, 0)
    }
    bare.set(size, unit)
  }
  return unit
}

function tryBounds(composition: Composition, model: CompModel, size: number): Bounds {
  const usual = defaultComp(composition, size)
  const raised = (comp: UnitComp, type: CompModel) => {
    const most = effectiveMax(type, size, composition, comp.counts, comp.weapons, comp.inst)
    return withCount(composition, size, comp, type, most)
  }
  const count = (comp: UnitComp) => countIn(composition, size, comp, model)
  const bare = bareUnit(composition, size)
  if (!isFill(composition, model)) {
    const max = count(raised(bare, model))
    return { min: Math.min(count(withCount(composition, size, usual, model, 0)), max), max }
  }
  const others = composition.models.filter((other) => other !== model)
  const within = others.filter((other) => !other.beyondSize)
  const room = within.reduce((left, other) => left - rowBounds(composition, other, size).max, size)
  const max = count(bare)
  let min = max
  // Which type is raised first decides how much room the caps leave the others.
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
  let comp = defaultComp(composition, size)
  const fielded = () => (composition.singleModel ? 1 : countIn(composition, size, comp, model))
  if (!fielded() && !isFill(composition, model)) comp = withCount(composition, size, comp, model, 1)
  const own = model.perModel ? comp.inst?.[model.name]?.[0] : undefined
  const picks = Object.entries(own ?? comp.weapons[model.name] ?? {}).filter(([, n]) => n > 0)
  const models = own ? 1 : Math.max(1, fielded())
  return Object.fromEntries(picks.map(([key, n]) => [key, Math.max(1, Math.round(n / models))]))
}
