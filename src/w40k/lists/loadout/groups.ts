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
  let total = groupPicks(group, picks)
  const raise = (option: WeaponOption): void => {
    const key = optKey(option)
    const now = picks[key] ?? 0
    const cap = Math.min(
      option.optMax === undefined ? capacity : option.optMax * models,
      option.unitMax ?? Number.POSITIVE_INFINITY,
      roomOf(option),
    )
    if (total >= floor || now >= cap) return
    if (isRangedOption(option) && rangedLeft(group, picks, models) <= 0) return
    picks[key] = now + 1
    total++
  }
  const held = group.options.filter((option) => (picks[optKey(option)] ?? 0) > 0)
  // As the models come; what else they carry only takes the place of what has no room.
  for (const options of [printedKit(group), held, group.options]) {
    for (let before = -1; total < floor && total !== before; ) {
      before = total
      for (const option of options) raise(option)
    }
  }
}

/** What one model comes with in the group, an item for each place. */
const printedKit = ({ defaults = [], options }: WeaponGroup): WeaponOption[] =>
  defaults.flatMap(
    (wanted) => options.find((option) => optKey(option) === wanted || option.name === wanted) ?? [],
  )

interface Slot extends Required<Floor> {
  /** Hears of each pick, so that `roomOf` can count it. */
  take?: (option: WeaponOption, n: number) => void
}

/** Each model carries the same number of items: one more of an item means one less of another. */
export const isSwapPool = ({ kind, min, max }: WeaponGroup): boolean =>
  kind === 'multi' && min !== undefined && min === max && min >= 2

/** What stays of a pool once models have left the unit: those with the printed kit go first. */
function withoutLeavers(group: WeaponGroup, saved: Readonly<PickMap>, capacity: number): Readonly<PickMap> {
  const left = { ...saved }
  let excess = groupPicks(group, saved) - capacity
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
 * Adds to `picks` what the saved ones hold of a group, as far as its limits allow. Where nothing is left, it gets its
 * floor; so does a pool, which models that join a unit leave short.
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
      isRangedOption(option) ? rangedLeft(group, picks, models) : Number.POSITIVE_INFINITY,
      left,
    )
    if (kept <= 0) continue
    picks[optKey(option)] = kept
    take?.(option, kept)
    left -= kept
  }
  if (left < capacity && !pool) return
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
