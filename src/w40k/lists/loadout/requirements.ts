import { memoize } from '@/basics/memoize'
import type { CompModel, WeaponOption } from '@/w40k/data/records'
import type { PickMap } from '../records'
import { countPicks, isPickOne, normalisedPicks } from './groups'
import { optKey, reqKey } from './nameKeys'

const hasRequirements = (option: WeaponOption): boolean =>
  Boolean(option.requires?.length || option.excludes?.length)

export function optionRequirementMet(
  model: CompModel,
  picks: Readonly<PickMap>,
  option: WeaponOption,
): boolean {
  if (!hasRequirements(option)) return true
  const carried = new Set(model.fixedWeapons.map((weapon) => reqKey(weapon.name)))
  for (const group of model.weaponGroups) {
    for (const other of group.options) {
      if (other === option || (picks[optKey(other)] ?? 0) <= 0) continue
      carried.add(reqKey(other.name))
      for (const name of other.weaponNames ?? []) carried.add(reqKey(name))
      for (const weapon of other.weapons) carried.add(reqKey(weapon.name))
    }
  }
  if (option.excludes?.some((name) => carried.has(reqKey(name)))) return false
  return (option.requires ?? []).every((name) => carried.has(reqKey(name)))
}

const hasDemands = memoize((model: CompModel) =>
  model.weaponGroups.some((group) => group.options.some(hasRequirements)),
)

/** Adds the first option for models without a pick: lists saved before there was a choice don't contain it. */
function withFirstOptions(model: CompModel, picks: Readonly<PickMap>, models: number): PickMap {
  const held = { ...picks }
  for (const group of model.weaponGroups) {
    const [first] = group.options
    if (first && isPickOne(group) && countPicks(group, picks) < models) held[optKey(first)] ||= 1
  }
  return held
}

/**
 * Drops picks whose requirements aren't met. Returns `picks` itself if nothing is dropped. If `models` is given, models
 * without a pick count as having the first option.
 */
export function dropUnmetRequirements<T extends Readonly<PickMap>>(
  model: CompModel,
  picks: T,
  models = 0,
): T | PickMap {
  if (!hasDemands(model)) return picks

  const left = withFirstOptions(model, picks, models)
  let dropped = false
  const drop = (option: WeaponOption): void => {
    delete left[optKey(option)]
    dropped = true
  }
  const options = model.weaponGroups.flatMap((group) => group.options)
  const held = (option: WeaponOption): boolean => (left[optKey(option)] ?? 0) > 0
  for (const option of options) {
    if (option.requires?.length && held(option) && !optionRequirementMet(model, left, option)) drop(option)
  }
  const taken = new Set<string>()
  for (const option of options) {
    if (!held(option)) continue
    if (option.excludes?.some((name) => taken.has(reqKey(name)))) {
      drop(option)
      continue
    }
    taken.add(reqKey(option.name))
    for (const name of option.weaponNames ?? []) taken.add(reqKey(name))
  }
  return dropped ? left : picks
}

/**
 * Makes saved picks legal with `clamp`, and drops options whose requirements aren't met. After a drop, runs `clamp`
 * again to fill the gaps.
 */
export function settleRequirements(
  model: CompModel,
  saved: Readonly<PickMap>,
  clamp: (picks: Readonly<PickMap>) => PickMap,
): PickMap {
  const first = clamp(saved)
  const met = dropUnmetRequirements(model, first)
  return normalisedPicks(model, met === first ? first : clamp(met))
}
