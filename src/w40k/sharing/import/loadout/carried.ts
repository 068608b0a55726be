import { memoize } from '@/basics/memoize'
import { wordsWithoutPunctuation } from '@/basics/names'
import type { CompModel, Composition, WeaponGroup, WeaponOption } from '@/w40k/data/records'
import {
  fixedCountOf,
  optionLineCount,
  optionWeaponCount,
  weaponCountOf,
} from '@/w40k/lists/loadout/carriedWeapons'
import { isPickOne } from '@/w40k/lists/loadout/groups'
import { type KnownNames, knownNames } from '../knownNames'
import { bareWeaponKey, singularKey, weaponKey, withoutNumber } from './keys'

/** How many of each item a model or an option has, by key. */
export type ItemAmounts = ReadonlyMap<string, number>

/** How a list names the gear and the options of models. */
export interface LoadoutNames {
  fixed: ReadonlyMap<CompModel, ItemAmounts>
  /** A model's gear other than weapons, which many lists leave out. */
  gear: ReadonlyMap<CompModel, readonly string[]>
  options: ReadonlyMap<WeaponOption, ItemAmounts>
  keys: ReadonlySet<string>
}

const NOTHING: ItemAmounts = new Map()

function fixedWeapons(composition: Composition, model: CompModel): ItemAmounts {
  const amounts = new Map<string, number>()
  for (const { name } of model.fixedWeapons) {
    amounts.set(bareWeaponKey(name), fixedCountOf(composition, model, name))
  }
  return amounts
}

/** Ignores a note in brackets: "Icon of Despair (Aura)" is the icon. */
export const gearKey = (name: string): string => weaponKey(name.replace(/\s*\([^()]*\)$/, ''))

const fixedGear = ({ fixedAbilities = [] }: CompModel): string[] =>
  fixedAbilities.flatMap(({ name }) => gearKey(name) || [])

/** Items other than weapons that are part of an option's name. */
function mentionedGear(option: WeaponOption, weapons: ItemAmounts): string[] {
  const pieces = option.name.split(/,|&|\sand\s/i).map((piece) => weaponKey(withoutNumber(piece.trim())))
  if (pieces.length <= weapons.size) return []
  const known = [...weapons.keys()]
  return pieces.filter((piece) => piece && !known.some((key) => key.includes(piece) || piece.includes(key)))
}

function weaponsOf(composition: Composition, option: WeaponOption): ItemAmounts {
  const amounts = new Map<string, number>()
  for (const { name } of option.weapons) {
    const each = optionWeaponCount(option, name) ?? option.count ?? weaponCountOf(composition, name)
    const key = bareWeaponKey(name)
    amounts.set(key, Math.max(each, amounts.get(key) ?? 0))
  }
  for (const name of option.weapons.length ? [] : (option.weaponNames ?? []))
    amounts.set(bareWeaponKey(name), 1)
  if (!amounts.size) {
    const [number = 1] = /^\d+/.exec(option.name) ?? []
    return new Map([[weaponKey(withoutNumber(option.name)), Number(number)]])
  }
  for (const gear of mentionedGear(option, amounts)) amounts.set(gear, 1)
  return amounts
}

/**
 * Whether an option is the first of a choice and only repeats a weapon that the model has anyway. The app's own lists
 * leave such options out.
 */
const restates = (model: CompModel, group: WeaponGroup, option: WeaponOption): boolean =>
  isPickOne(group) &&
  group.options[0] === option &&
  model.fixedWeapons.some((weapon) => weapon.name === option.name)

function wordingOf(
  composition: Composition,
  amountsOf: (option: WeaponOption, group: WeaponGroup, model: CompModel) => ItemAmounts,
): LoadoutNames {
  const fixed = new Map<CompModel, ItemAmounts>()
  const gear = new Map<CompModel, readonly string[]>()
  const options = new Map<WeaponOption, ItemAmounts>()
  const keys = new Set<string>()
  for (const model of composition.models) {
    const weapons = fixedWeapons(composition, model)
    const own = new Set(weapons.keys())
    for (const group of model.weaponGroups) {
      for (const option of group.options) {
        const amounts = amountsOf(option, group, model)
        options.set(option, amounts)
        for (const key of amounts.keys()) own.add(key)
      }
    }
    fixed.set(model, weapons)
    // Leave out gear that an option also gives: a number in a list more likely refers to the option.
    const others = fixedGear(model).filter((key) => !own.has(key))
    gear.set(model, others)
    for (const key of [...own, ...others]) keys.add(key)
  }
  keys.delete('')
  return { fixed, gear, options, keys }
}

/** All wargear that a list may name for a unit, by key. */
export interface KnownGear {
  keys: ReadonlySet<string>
  /** The items' keys by their form without plural endings, so that "lascannons" finds "lascannon". */
  singulars: ReadonlyMap<string, string>
  names: KnownNames<string>
  /**
   * Keys of combined weapons by the key of a part that nothing else has: "Servo-arm" for "Omnissian Power Axe and
   * Servo-arm".
   */
  joined: ReadonlyMap<string, string>
  /**
   * Current names of renamed options, by the key of the former name. An empty list means that every model now has the
   * item.
   */
  renamed: ReadonlyMap<string, readonly string[]>
}

function renamedOptions({ optionMigrations = [] }: Composition, keys: ReadonlySet<string>) {
  const renamed = new Map<string, readonly string[]>()
  for (const { from, to } of optionMigrations) {
    const [old = '', ...others] = from.map(weaponKey)
    const names = [to].flat()
    const isCurrent = names.every((name) => keys.has(weaponKey(name)))
    if (!others.length && !keys.has(old) && !renamed.get(old)?.length && isCurrent) renamed.set(old, names)
  }
  return renamed
}

/**
 * Words that lists may add before a weapon ("Witchseeker flamer", "Twin storm bolter"), unless they distinguish weapons
 * of this unit.
 */
function idleWords({ models }: Composition, keys: ReadonlySet<string>): string {
  const wordsOf = (names: readonly string[]) =>
    names.flatMap((name) => wordsWithoutPunctuation(name).split(' ')).map((word) => word.replace(/s$/, ''))
  const telling = new Set(wordsOf([...keys]))
  return wordsOf(['twin', ...models.map(({ name }) => name)])
    .filter((word) => !telling.has(word))
    .join(' ')
}

function joinedWeapons(keys: ReadonlySet<string>) {
  const wholes = new Map<string, string[]>()
  for (const key of keys) {
    const parts = key.split(' and ')
    for (const part of parts.length > 1 ? parts : []) {
      if (!keys.has(part)) wholes.set(part, [...(wholes.get(part) ?? []), key])
    }
  }
  return new Map(
    [...wholes].flatMap(([part, [whole = '', other]]): [string, string][] => (other ? [] : [[part, whole]])),
  )
}

/** The two ways in which tools list a loadout: option by option, as the app does, or weapon by weapon. */
export const loadoutNamesOf = memoize((composition: Composition) => {
  const byOption = wordingOf(composition, (option, group, model) =>
    restates(model, group, option)
      ? NOTHING
      : new Map([[weaponKey(option.name), optionLineCount(option, composition)]]),
  )
  const byWeapon = wordingOf(composition, (option) => weaponsOf(composition, option))
  const keys = new Set([...byOption.keys, ...byWeapon.keys])
  const gear: KnownGear = {
    keys,
    singulars: new Map([...keys].map((key) => [singularKey(key), key])),
    names: knownNames(
      // "Cutters" must only fit "magma cutters", so leave out keys such as "2 magma cutters".
      [...keys].flatMap((key) => (/^\d/.test(key) ? [] : [[key, key] as const])),
      idleWords(composition, keys),
    ),
    joined: joinedWeapons(keys),
    renamed: renamedOptions(composition, keys),
  }
  return { byOption, byWeapon, gear }
})
