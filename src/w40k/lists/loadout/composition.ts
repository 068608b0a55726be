/*
 * Answers basic questions about a unit's make-up: which limits hold at a given size, which type
 * fills the remaining places, and which two types form a team. Size rules adjust the limits, the
 * counts of the other types are subtracted from the size, and the rest goes to the fill type.
 * Picks are stored either per type or per single model, and modelAlloc evens that out by adding up
 * the single models.
 */
import { memoize } from '@/basics/memoize'
import type { CompModel, Composition, SizeRule, WeaponGroup } from '@/w40k/data/records'
import type { PickMap, UnitComp } from '../records'

type Counts = Readonly<Record<string, number>>

/** The loadout choices of a unit, legal or not. */
export interface LoadoutChoices {
  counts: Counts
  weapons: Readonly<Record<string, Readonly<PickMap>>>
  inst?: Readonly<Record<string, readonly Readonly<PickMap>[]>>
}

/** A unit's composition and size, with its loadout choices. */
export interface ComposedUnit {
  composition: Composition
  size: number
  comp: LoadoutChoices
}

/** Where an option is found: its model type, its group and its key. */
export interface OptionPlace {
  model: string
  group: WeaponGroup
  key: string
}

function matches(rule: SizeRule, size: number): boolean {
  switch (rule.op) {
    case 'atLeast':
      return size >= rule.models
    case 'lessThan':
      return size < rule.models
    case 'atMost':
      return size <= rule.models
    case 'greaterThan':
      return size > rule.models
    default:
      return false
  }
}

/**
 * Later matching rules override earlier ones, so their order matters. With a max of 1 and the
 * rules atLeast 10 to 2 and atLeast 20 to 4, size 20 gives 4.
 */
export function applySizeRules(max: number, rules: readonly SizeRule[] | undefined, size: number): number {
  let result = max
  for (const rule of rules ?? []) if (matches(rule, size)) result = rule.setMax ?? result
  return result
}

export function effectiveMin(model: CompModel, size: number): number {
  let result = model.min ?? 0
  for (const rule of model.sizeRules ?? []) if (matches(rule, size)) result = rule.setMin ?? result
  return Math.max(0, result)
}

export const fillModel = (composition: Composition): CompModel | undefined =>
  composition.models.find((model) => model.fill)

/**
 * Only the first type marked as fill counts, so a second one keeps its own count like an ordinary
 * type.
 */
const fillName = memoize((composition: Composition) => fillModel(composition)?.name)

/** Whether models of this type fill up the unit to its size. */
export const fillsRestOfUnit = (composition: Composition, model: CompModel): boolean =>
  Boolean(model.fill) && fillName(composition) === model.name

/**
 * Types beyond the size take no place. Size 10 with one Sergeant and one Heavy leaves 8; too many
 * others give 0.
 */
export function fillCount(composition: Composition, size: number, counts: Counts): number {
  let left = size
  for (const model of composition.models) {
    if (!model.beyondSize && !fillsRestOfUnit(composition, model)) left -= counts[model.name] ?? 0
  }
  return Math.max(0, left)
}

/** The type that forms a weapons team with this one. */
export function teamOf(composition: Composition, model: CompModel): CompModel | undefined {
  const others = composition.models.filter((other) => !fillsRestOfUnit(composition, other))
  return model.team !== undefined
    ? others.find((other) => other.name === model.team)
    : others.find((other) => other.team === model.name)
}

/**
 * [{a: 1}, {a: 1, b: 1}] gives {a: 2, b: 1}; an empty list gives undefined, not an empty record.
 */
export function foldInstances(list: readonly Readonly<PickMap>[] | undefined): PickMap | undefined {
  if (!list?.length) return undefined
  const sum: PickMap = {}
  for (const picks of list) for (const key of Object.keys(picks)) sum[key] = (sum[key] ?? 0) + picks[key]!
  return sum
}

export const modelAlloc = (model: CompModel, comp: UnitComp): Readonly<PickMap> =>
  (model.perModel ? foldInstances(comp.inst?.[model.name]) : comp.weapons[model.name]) ?? {}
