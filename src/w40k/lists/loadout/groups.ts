import type { CompModel, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import type { PickMap } from '../records'
import { applySizeRules } from './composition'
import { optKey } from './nameKeys'

export const isPickOne = (group: WeaponGroup): boolean => (group.kind ?? 'one') === 'one'

export const groupCap = (group: WeaponGroup, models: number): number =>
  group.kind === 'multi' ? (group.max ?? 1) * models : models

/** The picks that clamping leaves one model in a group that is not "one". */
export const clampCap = (group: WeaponGroup): number => group.max ?? group.options.length

export const isFixedPick = (group: WeaponGroup): boolean => isPickOne(group) && group.options.length === 1

export const groupPicks = (group: WeaponGroup, picks: Readonly<PickMap>): number =>
  group.options.reduce((sum, option) => sum + (picks[optKey(option)] ?? 0), 0)

export function effOptMax(option: WeaponOption, size: number): number | undefined {
  return option.optMax === undefined ? undefined : applySizeRules(option.optMax, option.sizeRules, size)
}

export const isRangedOption = (option: WeaponOption): boolean =>
  option.weapons.some((weapon) => weapon.kind === 'ranged')

export const rangedHeld = (group: WeaponGroup, picks: Readonly<PickMap>): number =>
  group.options.reduce((sum, option) => sum + (isRangedOption(option) ? (picks[optKey(option)] ?? 0) : 0), 0)

/** How many more ranged weapons the group leaves to so many models. */
export const rangedLeft = (group: WeaponGroup, picks: Readonly<PickMap>, models: number): number =>
  group.rangedMax === undefined
    ? Number.POSITIVE_INFINITY
    : Math.max(0, group.rangedMax * models - rangedHeld(group, picks))

/** How many more of the option the group's limit on ranged weapons leaves to one model. */
export const rangedRoom = (group: WeaponGroup, picks: Readonly<PickMap>, option: WeaponOption): number =>
  isRangedOption(option) ? rangedLeft(group, picks, 1) : Number.POSITIVE_INFINITY

interface Floor {
  models: number
  /** The most picks that the group may hold. */
  capacity: number
  /** How many picks an option may have by the limits that reach beyond the group. */
  roomOf?: (option: WeaponOption) => number
}

/** Raises the group's picks, in place, to the least that so many models must hold. */
export function raiseToFloor(
  group: WeaponGroup,
  picks: PickMap,
  { models, capacity, roomOf = () => Number.POSITIVE_INFINITY }: Floor,
): void {
  const min = group.min ?? 0
  const floor = Math.min(group.kind === 'multi' ? min * models : min, capacity)
  if (floor <= 0) return
  const byKey = new Map(group.options.map((option) => [optKey(option), option]))
  const held = [...byKey.keys()].filter((key) => (picks[key] ?? 0) > 0)
  const defaults = (group.defaults ?? []).flatMap((wanted) => {
    const option = group.options.find(
      (candidate) => optKey(candidate) === wanted || candidate.name === wanted,
    )
    return option ? [optKey(option)] : []
  })
  const order = [...held, ...defaults, ...byKey.keys()]
  let total = groupPicks(group, picks)
  for (let pass = 0; pass <= floor && total < floor; pass++) {
    const before = total
    for (const key of order) {
      if (total >= floor) break
      const option = byKey.get(key)!
      const now = picks[key] ?? 0
      const cap = Math.min(
        option.optMax === undefined ? capacity : option.optMax * models,
        option.unitMax ?? Number.POSITIVE_INFINITY,
        roomOf(option),
      )
      if (now >= cap || (isRangedOption(option) && rangedLeft(group, picks, models) <= 0)) continue
      picks[key] = now + 1
      total++
    }
    if (total === before) break
  }
}

interface Slot extends Required<Floor> {
  /** Hears of each pick, so that `roomOf` can count it. */
  take?: (option: WeaponOption, n: number) => void
}

/** Each model carries the same number of items: one more of an item means one less of another. */
export const isSwapPool = ({ kind, min, max }: WeaponGroup): boolean =>
  kind === 'multi' && min !== undefined && min === max && min >= 2

/**
 * Adds to `picks` what the saved ones hold of a group, as far as its limits allow. Where nothing is left, it gets its
 * floor; so does a pool, which models that join a unit leave short.
 */
export function clampGroup(group: WeaponGroup, saved: Readonly<PickMap>, picks: PickMap, slot: Slot): void {
  const { models, capacity, roomOf, take } = slot
  let left = capacity
  for (const option of group.options) {
    const kept = Math.min(
      saved[optKey(option)] ?? 0,
      option.optMax === undefined ? capacity : option.optMax * models,
      roomOf(option),
      isRangedOption(option) ? rangedLeft(group, picks, models) : Number.POSITIVE_INFINITY,
      left,
    )
    if (kept <= 0) continue
    picks[optKey(option)] = kept
    take?.(option, kept)
    left -= kept
  }
  if (left < capacity && !isSwapPool(group)) return
  const kept = { ...picks }
  raiseToFloor(group, picks, slot)
  for (const option of group.options) {
    const key = optKey(option)
    take?.(option, (picks[key] ?? 0) - (kept[key] ?? 0))
  }
}

/** The positive picks of a model type's options, in the order of its card, so that equal choices read equal. */
export function cleanPicks(model: CompModel, picks: Readonly<PickMap>): PickMap {
  const clean: PickMap = {}
  for (const group of model.weaponGroups) {
    for (const option of group.options) {
      const key = optKey(option)
      const n = picks[key] ?? 0
      if (n > 0) clean[key] = n
    }
  }
  return clean
}
