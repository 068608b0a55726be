/*
 * Turns one change by the player into a new set of loadout choices. A count change is first
 * limited by modelCountRange, then the picks of the type and its team partner are resized, and the
 * fill type is recounted last. A weapon change is limited first, after which other options of the
 * same group give way or fill the gap. Both work on copies of the records they edit. The remaining
 * functions supply limits and minimums for single models and pricing tiers.
 */
import { memoize } from '@/basics/memoize'
import type { CompModel, Composition, PricingTier, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import type { PickMap, UnitComp } from '../records'
import {
  type ComposedUnit,
  effectiveMin,
  fillCount,
  fillModel,
  fillsRestOfUnit,
  type OptionPlace,
  teamOf,
} from './composition'
import { seedPicks } from './defaults'
import {
  countPicks,
  effOptMax,
  fillGroupToMinimum,
  groupCap,
  isFixedPick,
  isPickOne,
  isRangedOption,
  maxPicksPerModel,
  rangedPicksLeft,
} from './groups'
import { optKey } from './nameKeys'
import { dropUnmetRequirements } from './requirements'
import {
  capMax,
  capPicks,
  capUsage,
  effectiveMax,
  optionSwapRoom,
  sharedCapCountsOption,
  sharedCapsOf,
} from './sharedCaps'

const UNLIMITED = Number.POSITIVE_INFINITY

/**
 * Drops entries at 0, so that a key in the result stands for at least one pick.
 */
const positive = (picks: Readonly<PickMap>): PickMap =>
  Object.fromEntries(Object.entries(picks).filter(([, n]) => n > 0))

const picksOf = (picks: Readonly<PickMap>, option: WeaponOption): number => picks[optKey(option)] ?? 0

/** The option that most models carry; the earlier one on a tie. */
function primaryOption(group: WeaponGroup, picks: Readonly<PickMap>): WeaponOption | undefined {
  let primary = group.options[0]
  for (const option of group.options) {
    if (primary && picksOf(picks, option) > picksOf(picks, primary)) primary = option
  }
  return primary
}

/** Adjusts the picks of a model type when its count changes. */
function shiftPrimary(model: CompModel, picks: Readonly<PickMap>, delta: number): PickMap {
  const shifted: PickMap = { ...picks }
  if (delta > 0) {
    const seeded = seedPicks(model.weaponGroups, delta)
    for (const group of model.weaponGroups) {
      if (isPickOne(group) || !group.defaults) continue
      for (const option of group.options) {
        if (picksOf(seeded, option))
          shifted[optKey(option)] = picksOf(shifted, option) + picksOf(seeded, option)
      }
    }
  }
  const group = model.weaponGroups.find(isPickOne)
  const primary = group && primaryOption(group, shifted)
  if (!group || !primary) return positive(shifted)
  if (delta > 0) {
    shifted[optKey(primary)] = picksOf(shifted, primary) + delta
  } else {
    let owed = -delta
    // The primary option comes last, so it shrinks only when the others are used up. From {a: 3,
    // b: 1}, losing 3 models takes b first and then 2 of a.
    for (const option of [...group.options.filter((other) => other !== primary), primary]) {
      const lost = Math.min(owed, picksOf(shifted, option))
      shifted[optKey(option)] = picksOf(shifted, option) - lost
      owed -= lost
    }
  }
  return positive(shifted)
}

/** A unit that the player is editing. Its choices are legal. */
export interface EditedUnit extends ComposedUnit {
  comp: UnitComp
}

/** The fewest and the most models of a type that the unit can have beside its other models. */
export function modelCountRange(unit: ComposedUnit, model: CompModel): { min: number; max: number } {
  const { composition, size, comp } = unit
  const mate = teamOf(composition, model)
  let free = size
  for (const other of composition.models) {
    if (fillsRestOfUnit(composition, other) || other.beyondSize || other === model || other === mate) continue
    // A type below its minimum still reserves the minimum, so its places are not given away.
    free -= Math.max(comp.counts[other.name] ?? 0, effectiveMin(other, size))
  }
  const min = effectiveMin(model, size)
  let max = Math.min(effectiveMax(model, unit), model.beyondSize ? UNLIMITED : free)
  if (mate) {
    // A pair takes two places: 9 free places allow 4 pairs.
    max = Math.min(max, effectiveMax(mate, unit), Math.floor(free / 2))
    const team = [model.name, mate.name]
    // The team's present models are taken out first, or they would use up the cap that is being
    // shared out anew.
    const without = { ...comp, counts: { ...comp.counts, [model.name]: 0, [mate.name]: 0 } }
    for (const cap of sharedCapsOf(composition)) {
      // Halving is right only for a cap that counts both partners.
      if (!team.every((name) => cap.models.includes(name))) continue
      max = Math.min(max, Math.floor((capMax(cap, size) - capUsage(cap, without)) / 2))
    }
  }
  // The minimum wins over a lack of room, so the range is never upside down.
  return { min, max: Math.max(min, max) }
}

/** Whether the unit has any wargear or model types to choose. */
export const hasLoadoutChoices = (unit: ComposedUnit): boolean =>
  unit.composition.models.some((model) => {
    if (model.weaponGroups.some((group) => !isFixedPick(group))) return true
    if (unit.composition.singleModel || fillsRestOfUnit(unit.composition, model)) return false
    const { min, max } = modelCountRange(unit, model)
    return max > min
  })

/** Sets the count of a model type as near to `wanted` as its limits allow. */
export function setCount(unit: EditedUnit, modelName: string, wanted: number): UnitComp {
  const { composition, size, comp } = unit
  const model = composition.models.find((candidate) => candidate.name === modelName)
  if (!model || fillsRestOfUnit(composition, model)) return comp
  const mate = teamOf(composition, model)
  const countOf = (type: CompModel): number => comp.counts[type.name] ?? effectiveMin(type, size)

  const { min, max } = modelCountRange(unit, model)
  const count = Math.max(min, Math.min(wanted, max))

  const counts = { ...comp.counts, [model.name]: count }
  if (mate) counts[mate.name] = count
  const weapons = { ...comp.weapons }
  const inst = { ...comp.inst }
  /**
   * Resizes a type's list of single models, if it has one. They keep their picks; added models get the default ones.
   */
  const resizeList = (type: CompModel, from: number, to: number): boolean => {
    const list = type.perModel ? comp.inst?.[type.name] : undefined
    if (!list?.length) return false
    // Shortening the list drops the models at its end. A place below `from` that has no entry
    // becomes an empty record.
    inst[type.name] = Array.from({ length: to }, (_, index) =>
      index < from ? (list[index] ?? {}) : seedPicks(type.weaponGroups, 1, size),
    )
    return true
  }
  for (const type of mate ? [model, mate] : [model]) {
    // resizeList does its work inside this condition; only types without such a list have their
    // combined picks shifted.
    if (!type.weaponGroups.length || resizeList(type, countOf(type), count)) continue
    weapons[type.name] = shiftPrimary(type, weapons[type.name] ?? {}, count - countOf(type))
  }

  const fill = fillModel(composition)
  if (fill) {
    const before = comp.counts[fill.name] ?? 0
    const after = fillCount(composition, size, counts)
    counts[fill.name] = after
    // Only growth changes the fill type's picks here. When the type shrinks, they stay as they
    // are, and clampComp can cut them to size.
    if (after > before && !resizeList(fill, before, after)) {
      const picks = { ...weapons[fill.name] }
      for (const group of fill.weaponGroups) {
        const primary = primaryOption(group, picks)
        if (!primary || !isPickOne(group) || group.battlegear || !countPicks(group, picks)) continue
        picks[optKey(primary)] = picksOf(picks, primary) + after - before
      }
      if (Object.keys(picks).length) weapons[fill.name] = picks
    }
  }
  return comp.inst ? { counts, weapons, inst } : { counts, weapons }
}

/** Sets how many of an option the models of one type have together, as near to `wanted` as the limits allow. */
export function setWeaponCount(unit: EditedUnit, place: OptionPlace, wanted: number): UnitComp {
  const { composition, size, comp } = unit
  const { model: modelName, group, key } = place
  const option = group.options.find((candidate) => optKey(candidate) === key)
  if (!option) return comp
  const models = comp.counts[modelName] ?? 0
  const picks: PickMap = { ...comp.weapons[modelName] }
  // Holds the same picks object that is edited below, so the cap checks see each step as soon as
  // it is made.
  const changed = { ...comp, weapons: { ...comp.weapons, [modelName]: picks } }
  const capacity = groupCap(group, models)
  const capOf = (other: WeaponOption): number => {
    const optMax = effOptMax(other, size)
    // In a pick-one group optMax holds for all the models together, elsewhere for each model: with
    // 9 models, an optMax of 1 means 1 or 9.
    const own = optMax === undefined ? capacity : isPickOne(group) ? optMax : optMax * models
    return Math.min(own, other.unitMax ?? UNLIMITED)
  }
  const swapRoom = (other: WeaponOption): number =>
    optionSwapRoom({ ...unit, comp: changed }, { ...place, key: optKey(other) })
  // The picks that the option already has count as room, since the new number replaces them.
  const ranged = isRangedOption(option)
    ? picksOf(picks, option) + rangedPicksLeft(group, picks, models)
    : UNLIMITED
  picks[key] = Math.max(0, Math.min(wanted, capOf(option), capacity, swapRoom(option), ranged))

  const others = group.options.filter((other) => other !== option)
  const giveWay = (owed: number, from: readonly WeaponOption[]): void => {
    let left = owed
    for (const other of from) {
      if (left <= 0) return
      const lost = Math.min(left, picksOf(picks, other))
      if (lost) picks[optKey(other)] = picksOf(picks, other) - lost
      left -= lost
    }
  }
  // Adding a melta to 8 boltguns and 1 plasma makes 10 picks for 9 models, so one boltgun goes.
  giveWay(countPicks(group, picks) - capacity, others)

  if (isPickOne(group)) {
    for (const cap of sharedCapsOf(composition)) {
      if (!sharedCapCountsOption(cap, modelName, key)) continue
      // Over a shared cap, the other options under that same cap pay; models left without a weapon
      // are served below.
      giveWay(
        capUsage(cap, changed) - capMax(cap, size),
        others.filter((other) => sharedCapCountsOption(cap, modelName, optKey(other))),
      )
    }
    // Every model needs one of the group's options. A model that loses its plasma gun gets the default boltgun, and one
    // that loses the boltgun gets it back.
    const free = group.options[0] === option && option.optMax === undefined ? group.options : others
    let left = capacity - countPicks(group, picks)
    for (const other of free) {
      if (left <= 0) break
      const gained = Math.min(left, Math.min(capOf(other), swapRoom(other)) - picksOf(picks, other))
      if (gained <= 0) continue
      picks[optKey(other)] = picksOf(picks, other) + gained
      left -= gained
    }
  }
  fillGroupToMinimum(group, picks, {
    models,
    capacity,
    // Keeps the refill from undoing the player's own change to this option.
    roomOf: (other) => (other === option ? 0 : UNLIMITED),
  })
  const model = composition.models.find((candidate) => candidate.name === modelName)
  // Comes last, since the swaps above may have taken away an option that a requirement needs.
  const met = model ? dropUnmetRequirements(model, picks) : picks
  return { ...comp, weapons: { ...comp.weapons, [modelName]: positive(met) } }
}

/** After the player removes an option from a model, adds others until each group has its minimum again. */
export function applyModelFloors(
  model: CompModel,
  before: Readonly<PickMap>,
  after: Readonly<PickMap>,
): PickMap {
  const picks = { ...after }
  for (const group of model.weaponGroups) {
    if (!group.min) continue
    // Removing one of two a leaves {a: 1}; with no room for a, the refill takes b.
    const lowered = group.options.find((option) => picksOf(after, option) < picksOf(before, option))
    const capacity = group.kind === 'multi' ? maxPicksPerModel(group) : 1
    const roomOf = (option: WeaponOption) => (option === lowered ? 0 : UNLIMITED)
    fillGroupToMinimum(group, picks, { models: 1, capacity, roomOf })
  }
  return picks
}

/** How many of an option one model can have within the limits that it shares with the rest of the unit. */
export function instSharedRoom(
  { composition, size, comp }: ComposedUnit,
  { model, index }: { model: string; index: number },
  key: string,
): number {
  let room = UNLIMITED
  for (const cap of sharedCapsOf(composition)) {
    if (!sharedCapCountsOption(cap, model, key)) continue
    let used = 0
    comp.inst?.[model]?.forEach((picks, at) => {
      // The model's own picks are left out, so the result is its total allowance, not how many
      // more it can add.
      if (at !== index) used += capPicks(cap, model, picks)
    })
    // A type can have several entries in one cap; the Set keeps its picks from being added twice.
    for (const name of new Set(cap.picks.map((entry) => entry.model))) {
      if (name === model) continue
      const models = comp.inst?.[name]
      for (const picks of models?.length ? models : [comp.weapons[name] ?? {}])
        used += capPicks(cap, name, picks)
    }
    // A cap can also count whole models, whatever they carry.
    for (const name of cap.models) if (name !== model) used += comp.counts[name] ?? 0
    room = Math.min(room, capMax(cap, size) - used)
  }
  return Math.max(0, room)
}

const atTier = memoize((composition: Composition) =>
  memoize(({ counts = {} }: PricingTier): Composition => {
    const models = composition.models.map((model): CompModel => {
      const n = counts[model.name]
      if (n === undefined || fillsRestOfUnit(composition, model)) return model
      // The size rules must go, since they would override the fixed numbers: a matching rule with
      // setMax 1 would turn a tier count of 2 into a max of 1.
      const { sizeRules: _, ...rest } = model
      return { ...rest, min: n, max: n }
    })
    return { ...composition, models }
  }),
)

/** The composition with the model counts that a pricing tier fixes; the same record for the same tier. */
export const compositionAtTier = (composition: Composition, tier: PricingTier | undefined): Composition =>
  tier?.counts ? atTier(composition)(tier) : composition
