import type { CompModel, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import type { PickMap } from '../records'
import { applySizeRules } from './composition'
import { optKey } from './nameKeys'

export const isPickOne = (group: WeaponGroup): boolean => (group.kind ?? 'one') === 'one'

export const groupCap = (group: WeaponGroup, models: number): number =>
  group.kind === 'multi' ? (group.max ?? 1) * models : models

/** How many picks one model may have in a group whose kind isn't "one". */
export const maxPicksPerModel = (group: WeaponGroup): number => group.max ?? group.options.length

export const isFixedPick = (group: WeaponGroup): boolean => isPickOne(group) && group.options.length === 1

export const countPicks = (group: WeaponGroup, picks: Readonly<PickMap>): number =>
  group.options.reduce((sum, option) => sum + (picks[optKey(option)] ?? 0), 0)

export function effOptMax(option: WeaponOption, size: number): number | undefined {
  return option.optMax === undefined ? undefined : applySizeRules(option.optMax, option.sizeRules, size)
}

export const isRangedOption = (option: WeaponOption): boolean =>
  option.weapons.some((weapon) => weapon.kind === 'ranged')

export const rangedHeld = (group: WeaponGroup, picks: Readonly<PickMap>): number =>
  group.options.reduce((sum, option) => sum + (isRangedOption(option) ? (picks[optKey(option)] ?? 0) : 0), 0)

/** How many more ranged weapons the models can take from the group. */
export const rangedPicksLeft = (group: WeaponGroup, picks: Readonly<PickMap>, models: number): number =>
  group.rangedMax === undefined
    ? Number.POSITIVE_INFINITY
    : Math.max(0, group.rangedMax * models - rangedHeld(group, picks))

/** How many more of the option one model can take under the group's limit on ranged weapons. */
export const rangedRoom = (group: WeaponGroup, picks: Readonly<PickMap>, option: WeaponOption): number =>
  isRangedOption(option) ? rangedPicksLeft(group, picks, 1) : Number.POSITIVE_INFINITY

interface Floor {
  models: number
  /** The most picks that the group may hold. */
  capacity: number
  /** How many picks of an option are allowed by limits outside this group, such as those of the whole unit. */
  roomOf?: (option: WeaponOption) => number
}

/** Raises the group's picks, in place, to its minimum for the given number of models. */
export function fillGroupToMinimum(
  group: WeaponGroup,
  picks: PickMap,
  { models, capacity, roomOf = () => Number.POSITIVE_INFINITY }: Floor,
): void {
  const min = group.min ?? 0
  const floor = Math.min(group.kind === 'multi' ? min * models : min, capacity)
  if (floor <= 0) return
  let total = countPicks(group, picks)
  const raise = (option: WeaponOption): void => {
    const key = optKey(option)
    const now = picks[key] ?? 0
    const cap = Math.min(
      option.optMax === undefined ? capacity : option.optMax * models,
      option.unitMax ?? Number.POSITIVE_INFINITY,
      roomOf(option),
    )
    if (total >= floor || now >= cap) return
    if (isRangedOption(option) && rangedPicksLeft(group, picks, models) <= 0) return
    picks[key] = now + 1
    total++
  }
  const held = group.options.filter((option) => (picks[optKey(option)] ?? 0) > 0)
  // Add default options first, then options that are already picked, then any others.
  for (const options of [printedKit(group), held, group.options]) {
    for (let before = -1; total < floor && total !== before; ) {
      before = total
      for (const option of options) raise(option)
    }
  }
}

/** The default options of one model in the group, with one entry for each item. */
const printedKit = ({ defaults = [], options }: WeaponGroup): WeaponOption[] =>
  defaults.flatMap(
    (wanted) => options.find((option) => optKey(option) === wanted || option.name === wanted) ?? [],
  )

interface Slot extends Required<Floor> {
  /** Called for each pick, so that `roomOf` can count it. */
  take?: (option: WeaponOption, n: number) => void
}

/** Whether each model carries a fixed number of items, so that one more of an item means one less of another. */
export const isSwapPool = ({ kind, min, max }: WeaponGroup): boolean =>
  kind === 'multi' && min !== undefined && min === max && min >= 2

/** The picks that remain after models have left the unit. Default options are removed first. */
function withoutLeavers(group: WeaponGroup, saved: Readonly<PickMap>, capacity: number): Readonly<PickMap> {
  const left = { ...saved }
  let excess = countPicks(group, saved) - capacity
  for (const options of [printedKit(group), group.options]) {
    for (let before = 0; excess > 0 && excess !== before; ) {
      before = excess
      for (const key of options.map(optKey)) {
        if (excess <= 0 || !left[key]) continue
        left[key]--
        excess--
      }
    }
  }
  return left
}

/**
 * Copies a group's saved picks to `picks`, as far as limits allow. Fills the group to its minimum if it is empty or
 * needs a fixed number of items.
 */
export function clampGroup(group: WeaponGroup, saved: Readonly<PickMap>, picks: PickMap, slot: Slot): void {
  const { models, capacity, roomOf, take } = slot
  const pool = isSwapPool(group)
  const wanted = pool ? withoutLeavers(group, saved, capacity) : saved
  let left = capacity
  for (const option of group.options) {
    const kept = Math.min(
      wanted[optKey(option)] ?? 0,
      option.optMax === undefined ? capacity : option.optMax * models,
      roomOf(option),
      isRangedOption(option) ? rangedPicksLeft(group, picks, models) : Number.POSITIVE_INFINITY,
      left,
    )
    if (kept <= 0) continue
    picks[optKey(option)] = kept
    take?.(option, kept)
    left -= kept
  }
  if (left < capacity && !pool) return
  const kept = { ...picks }
  fillGroupToMinimum(group, picks, slot)
  for (const option of group.options) {
    const key = optKey(option)
    take?.(option, (picks[key] ?? 0) - (kept[key] ?? 0))
  }
}

/** The picks of a model type without zeros and in the datasheet's order, so that equal choices give equal records. */
export function normalisedPicks(model: CompModel, picks: Readonly<PickMap>): PickMap {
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
