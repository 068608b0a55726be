/*
 * Builds the loadout that a unit starts with, and chooses between it and a saved one. The first
 * option of each pick-one group and the named defaults of the others are seeded, the model counts
 * start from the minimums with the fill type taking the rest, and clampComp then makes the whole
 * legal. A saved loadout goes through the same clampComp, without any seeding.
 */
import { memoize } from '@/basics/memoize'
import type { CompModel, Composition, WeaponGroup } from '@/w40k/data/records'
import type { PickMap, UnitComp } from '../records'
import { clampComp } from './clamp'
import { effectiveMin, fillCount, fillModel, fillsRestOfUnit } from './composition'
import { effOptMax, fillGroupToMinimum, isPickOne, maxPicksPerModel } from './groups'
import { optKey } from './nameKeys'
import { effectiveMax } from './sharedCaps'

/** The options that models of one type have by default. Some limits depend on `size`, the size of the whole unit. */
export function seedPicks(groups: readonly WeaponGroup[], models: number, size?: number): PickMap {
  // Collected over all groups first, because a default can close a group that stands earlier in
  // the list.
  const cleared = new Set<string>()
  for (const group of groups) {
    const seeds = isPickOne(group)
      ? group.options.slice(0, 1)
      : group.options.filter((option) => group.defaults?.includes(option.name))
    for (const option of seeds) for (const name of option.clearsGroups ?? []) cleared.add(name)
  }
  const picks: PickMap = {}
  for (const group of groups) {
    if (cleared.has(group.name)) continue
    const first = group.options[0]
    if (isPickOne(group) && first) {
      const optMax = size === undefined ? first.optMax : effOptMax(first, size)
      // With 5 models and an optMax of 1, only 1 is seeded.
      picks[optKey(first)] = Math.min(models, optMax ?? models, first.unitMax ?? models)
    } else if (!isPickOne(group)) {
      // A name listed twice counts twice: two entries for 3 models give 6.
      for (const name of group.defaults ?? []) {
        const option = group.options.find((candidate) => candidate.name === name)
        // A default that matches no option is kept under its plain name.
        const key = option ? optKey(option) : name
        picks[key] = (picks[key] ?? 0) + models
      }
      // Reach the group's minimum: some datasheets name a weapon only once, though every model has two.
      if (group.defaults?.length)
        fillGroupToMinimum(group, picks, { models, capacity: maxPicksPerModel(group) * models })
    }
  }
  return picks
}

const defaultsBySize = memoize((_: Composition) => new Map<number, UnitComp>())

/** The default loadout of a unit of this size. Cached and shared, so it must not be changed. */
export function defaultComp(composition: Composition, size: number): UnitComp {
  const bySize = defaultsBySize(composition)
  let comp = bySize.get(size)
  if (!comp) {
    comp = clampComp(composition, size, seedComp(composition, size))
    bySize.set(size, comp)
  }
  return comp
}

function seedComp(composition: Composition, size: number): UnitComp {
  const seeded = (model: CompModel, models: number) => seedPicks(model.weaponGroups, models, size)
  if (composition.singleModel) {
    // A single model counts as 1 whatever the size, and its optMax is read without regard to the
    // size.
    const model = composition.models[0]
    if (!model) return { counts: {}, weapons: {} }
    return { counts: { [model.name]: 1 }, weapons: { [model.name]: seedPicks(model.weaponGroups, 1) } }
  }
  const counts: Record<string, number> = {}
  // Holds the same counts object that the loop fills, so effectiveMax is handed the counts set so
  // far.
  const unit = { composition, size, comp: { counts, weapons: {} } }
  for (const model of composition.models) {
    if (fillsRestOfUnit(composition, model)) continue
    counts[model.name] = Math.min(effectiveMin(model, size), effectiveMax(model, unit))
  }
  const fill = fillModel(composition)
  // Must come after the loop, since the fill type gets the places that the other counts leave.
  if (fill) counts[fill.name] = fillCount(composition, size, counts)

  const weapons: Record<string, PickMap> = {}
  const inst: Record<string, PickMap[]> = {}
  for (const model of composition.models) {
    const n = counts[model.name] ?? 0
    if (n <= 0) continue
    // Each single model gets its own record, so that one can be changed without the others.
    if (model.perModel) inst[model.name] = Array.from({ length: n }, () => seeded(model, 1))
    else weapons[model.name] = seeded(model, n)
  }
  return { counts, weapons, inst }
}

/** The unit's saved loadout made legal, or else the default one. */
export const unitLoadout = (
  composition: Composition,
  size: number,
  saved: UnitComp | null | undefined,
): UnitComp => (saved ? clampComp(composition, size, saved) : defaultComp(composition, size))
