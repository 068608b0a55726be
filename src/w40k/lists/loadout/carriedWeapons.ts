/*
 * Works out how many copies of each weapon a unit carries. A saved loadout is turned into fielded
 * model types, whose fixed weapons and picked options are multiplied by the number of bearers. The
 * tally holds profile keys and base keys side by side, and lookups try the profile key before the
 * base key. A second path takes the default loadout and keeps the highest number found on a single
 * model, for lookups that have no saved loadout.
 */
import type { CompModel, WeaponOption } from '@/w40k/data/records'
import { distributeToInstances } from './clampInstance'
import { defaultComp } from './defaults'
import {
  type FieldedModelType,
  fieldedModels,
  type MaybeComposition,
  pickedOptions,
  type SavedLoadout,
} from './fieldedModels'
import { carriedBaseKey, displayWeaponKey, weaponKey } from './nameKeys'

export const weaponCountOf = (composition: MaybeComposition, name: string): number =>
  composition?.weaponCounts?.[weaponKey(name)] ?? 1

/**
 * The model's own number wins over the composition's, which falls back to 1. With `??`, a stored 0
 * counts as an answer.
 */
export const fixedCountOf = (composition: MaybeComposition, model: CompModel, name: string): number =>
  model.fixedWeaponCounts?.[weaponKey(name)] ?? weaponCountOf(composition, name)

export function optionWeaponCount(option: WeaponOption, name: string): number | undefined {
  if (!option.weaponCounts) return undefined
  const key = weaponKey(name)
  // Tries the normalised key directly, then normalises the stored names too. Undefined means that
  // the option gives no number, so callers can fall back.
  return (
    option.weaponCounts[key] ??
    Object.entries(option.weaponCounts).find(([weapon]) => weaponKey(weapon) === key)?.[1]
  )
}

/** The one weapon that all profiles of the option belong to. */
function soleWeapon(option: WeaponOption): string | undefined {
  const [first] = option.weapons
  if (!first) return undefined
  const key = weaponKey(first.name)
  return option.weapons.every((weapon) => weaponKey(weapon.name) === key) ? first.name : undefined
}

export function optionOwnCount(option: WeaponOption): number | undefined {
  const sole = soleWeapon(option)
  // An option with several different weapons has no sole weapon, so only its general `count` can
  // apply.
  return (sole === undefined ? undefined : optionWeaponCount(option, sole)) ?? option.count
}

/** Whether the name already says how many there are, like "2 bolt pistols" and "Two bolt pistols". */
export const nameIncludesCount = (name: string): boolean => /\d|^(?:two|three|four)\b/i.test(name)

export function optionLineCount(option: WeaponOption, composition: MaybeComposition): number {
  const sole = soleWeapon(option)
  // A name such as "2 bolt pistols" already shows the number, so a multiplier of 2 would make it
  // read as four.
  if (sole === undefined || nameIncludesCount(option.name)) return 1
  return Math.max(1, optionWeaponCount(option, sole) ?? option.count ?? weaponCountOf(composition, sole))
}

/**
 * Counts the weapons that the models carry, both for each profile ("Fist - Sweep") and for the weapon as a whole
 * ("Fist").
 */
function tallyWeapons(
  composition: MaybeComposition,
  fielded: readonly FieldedModelType[],
): Map<string, number> {
  const tally = new Map<string, number>()
  const bases = new Map<string, number>()
  // Profiles of one weapon within a block count once for the base: "Fist - Sweep" 2 and "Fist -
  // Strike" 2 give "Fist" 2, not 4. Separate blocks add up.
  const block = (amounts: readonly (readonly [name: string, n: number])[]): void => {
    const largest = new Map<string, number>()
    for (const [name, n] of amounts) {
      const key = displayWeaponKey(name)
      const base = carriedBaseKey(name)
      tally.set(key, (tally.get(key) ?? 0) + n)
      largest.set(base, Math.max(largest.get(base) ?? 0, n))
    }
    for (const [base, n] of largest) bases.set(base, (bases.get(base) ?? 0) + n)
  }
  for (const { model, n, picks } of fielded) {
    if (n <= 0) continue
    const fixed = new Map<string, number>()
    const keys = new Set<string>()
    for (const { name } of model.fixedWeapons) {
      if (keys.has(displayWeaponKey(name))) continue
      keys.add(displayWeaponKey(name))
      fixed.set(name, n * fixedCountOf(composition, model, name))
    }
    block([...fixed])
    for (const { option, n: held } of pickedOptions(model, picks)) {
      const kinds = new Map<string, Set<string>>()
      const amounts: [string, number][] = []
      for (const weapon of option.weapons) {
        const key = displayWeaponKey(weapon.name)
        const kind = weapon.kind ?? 'ranged'
        // A name that returns with the other kind, such as melee after ranged, is the same weapon
        // and adds nothing. A missing kind counts as ranged.
        const seen = kinds.get(key)
        if (!seen) {
          kinds.set(key, new Set([kind]))
          const each =
            optionWeaponCount(option, weapon.name) ?? option.count ?? weaponCountOf(composition, weapon.name)
          amounts.push([weapon.name, held * each])
        } else if (seen.has(kind)) {
          amounts.push([weapon.name, held])
        } else {
          seen.add(kind)
        }
      }
      block(amounts)
    }
  }
  // Written last, so where a profile key equals a base key, the base total replaces the profile's.
  for (const [base, n] of bases) tally.set(base, n)
  return tally
}

export const carriedWeaponCounts = (
  composition: MaybeComposition,
  saved: SavedLoadout,
  size: number,
): Map<string, number> => tallyWeapons(composition, fieldedModels(composition, size, saved))

/** The most copies of each weapon that a single model of the unit has by default. */
export function defaultModelWeaponCounts(composition: MaybeComposition, size: number): Map<string, number> {
  const most = new Map<string, number>()
  if (!composition) return most
  const comp = defaultComp(composition, size)
  for (const { model, n, picks } of fieldedModels(composition, size, null)) {
    const list = comp.inst?.[model.name]
    const seen = new Set<string>()
    // Uses the default picks of the individual models if there are some; an empty list falls back
    // to spreading the type's picks.
    for (const held of list?.length ? list : distributeToInstances(model, picks, n)) {
      const text = JSON.stringify(held)
      if (seen.has(text)) continue
      seen.add(text)
      // With `n: 1` the tally is that of one model. Models with 1 and 2 copies therefore give 2,
      // not 3.
      for (const [key, count] of tallyWeapons(composition, [{ model, n: 1, picks: held }])) {
        most.set(key, Math.max(most.get(key) ?? 0, count))
      }
    }
  }
  return most
}

export const carriedCountFor = (counts: ReadonlyMap<string, number>, name: string): number | undefined =>
  counts.get(displayWeaponKey(name)) ?? counts.get(carriedBaseKey(name))

export const weaponIsCarried = (keys: { has: (key: string) => boolean }, name: string): boolean =>
  keys.has(displayWeaponKey(name)) || keys.has(carriedBaseKey(name))

export function browseWeaponCount(composition: MaybeComposition, size: number): (name: string) => number {
  // Counted once here, so the returned function only looks names up. Weapons outside the default
  // loadout get the composition's number.
  const counts = defaultModelWeaponCounts(composition, size)
  return (name) => carriedCountFor(counts, name) ?? weaponCountOf(composition, name)
}
