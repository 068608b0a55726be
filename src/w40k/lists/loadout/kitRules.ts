import { distinctBy } from '@/basics/grouping'
import { lettersAndDigitsOf, norm } from '@/basics/names'
import { titleCaseWeapon } from '@/i18n/naming'
import type { CompModel, DatasheetAbility, WeaponOption } from '@/w40k/data/records'
import { fieldedModels, type MaybeComposition, pickedOptions, type SavedLoadout } from './fieldedModels'

type Abilities = readonly Pick<DatasheetAbility, 'name' | 'description'>[] | undefined

/** A rule that a piece of kit gives. */
export interface KitRule {
  name: string
  text: string
  /**
   * False for a rule that isn't itself an item, such as the Deep Strike that a crest gives. Such rules are left out of
   * the list of carried gear.
   */
  isCarried?: boolean
}

const AURA = /\bwhile (?:a|an|any) friendly [^.]*\bwithin \d+["″”]/i
const SWAP =
  /^(?:swap |give |any number of models |a model carrying |up to \d+ |for every \d+ |(?:each|any) (?:\S+ )?models? in this unit (?:may|can) )/i

const kitTitle = (name: string, ...texts: (string | undefined)[]): string => {
  const title = titleCaseWeapon(name)
  const aura = texts.some((text) => text !== undefined && AURA.test(text))
  return aura && !/\(aura\)/i.test(title) ? `${title} (Aura)` : title
}

/** The key of a wargear rule, the same for "2 Icon of Wrath (Aura)" and "icon of wrath". */
export const wargearRuleKey = (name: string): string =>
  lettersAndDigitsOf(name.replace(/\s*\(aura\)\s*$/i, '').replace(/^\s*\d+\s*/, ''))

/** The printed text of an option, unless it only describes how to swap items. */
function optionOwnRule(option: { text?: string }): string | undefined {
  const text = option.text?.trim()
  return text && !SWAP.test(text) ? text : undefined
}

export function wargearItemRule(
  abilities: Abilities,
  item: { name: string; text?: string },
): string | undefined {
  const key = wargearRuleKey(item.name)
  const ability = abilities?.find((row) => wargearRuleKey(row.name) === key && row.description?.trim())
  return ability?.description.trim() ?? optionOwnRule(item)
}

interface KeyedRule extends KitRule {
  key: string
}

const eachOnce = (rules: readonly KeyedRule[]): KitRule[] =>
  distinctBy(rules, ({ key }) => key).map(({ name, text }) => ({ name, text }))

function kitRules(model: CompModel, abilities: Abilities): KeyedRule[] {
  return (model.fixedAbilities ?? []).flatMap((fixed) => {
    const text = wargearItemRule(abilities, fixed) ?? fixed.text
    return text ? [{ key: norm(fixed.name), name: kitTitle(fixed.name, text), text }] : []
  })
}

export function grantedAbilityNames(
  composition: MaybeComposition,
  saved: SavedLoadout,
  size: number,
): Set<string> {
  const names = new Set<string>()
  for (const { model, picks } of fieldedModels(composition, size, saved)) {
    for (const { option } of pickedOptions(model, picks)) {
      for (const name of option.grantsAbility ?? []) names.add(norm(name))
    }
  }
  return names
}

/** How many models of the unit have an ability because of their wargear. */
export function abilityBearers(
  composition: MaybeComposition,
  saved: SavedLoadout,
  size: number,
  ability: string,
): number {
  const wanted = norm(ability)
  let bearers = 0
  for (const { model, n, picks } of fieldedModels(composition, size, saved)) {
    if (model.fixedAbilities?.some((fixed) => norm(fixed.name) === wanted)) {
      bearers += n
      continue
    }
    let held = 0
    for (const { option, n: count } of pickedOptions(model, picks)) {
      const gives =
        (!option.weapons.length && norm(option.name) === wanted) ||
        option.grantsAbility?.some((name) => norm(name) === wanted)
      if (gives) held += count
    }
    bearers += Math.min(n, held)
  }
  return bearers
}

/**
 * Counts the items of the unit that give the same rule, by the rule's key. Leaves out rules that only one item gives.
 * "2 Drakolithe" counts as two items.
 */
export function repeatedKitRules(
  composition: MaybeComposition,
  saved: SavedLoadout,
  size: number,
): Record<string, number> {
  const pieces = new Map<string, number>()
  const add = (name: string, n: number) => {
    const key = wargearRuleKey(name)
    pieces.set(key, (pieces.get(key) ?? 0) + n)
  }
  for (const { model, n, picks } of fieldedModels(composition, size, saved)) {
    for (const fixed of model.fixedAbilities ?? []) add(fixed.name, n)
    for (const { option, n: count } of pickedOptions(model, picks)) {
      const each = Number(/^\s*(\d+) /.exec(option.name)?.[1] ?? 1)
      for (const name of option.grantsAbility ?? []) add(name, count * each)
    }
  }
  return Object.fromEntries([...pieces].filter(([, count]) => count > 1))
}

export function equippedWargearNames(
  composition: MaybeComposition,
  saved: SavedLoadout,
  size: number,
): Set<string> {
  const names = new Set<string>()
  for (const { model, picks } of fieldedModels(composition, size, saved)) {
    for (const { option } of pickedOptions(model, picks)) names.add(norm(option.name))
    for (const fixed of model.fixedAbilities ?? []) names.add(norm(fixed.name))
  }
  return names
}

interface Kitted {
  composition: MaybeComposition
  comp: SavedLoadout
  size: number
}

/** The rules of the wargear that the unit took. */
export function chosenWargearAbilities({ composition, comp, size }: Kitted, abilities: Abilities): KitRule[] {
  const ofOption = (option: WeaponOption): KeyedRule[] => {
    const text = option.weapons.length ? undefined : (wargearItemRule(abilities, option) ?? option.text)
    if (!text?.trim()) return []
    return [{ key: norm(option.name), name: kitTitle(option.name, text, option.text), text }]
  }
  return eachOnce(
    fieldedModels(composition, size, comp).flatMap(({ model, picks }) => [
      ...pickedOptions(model, picks).flatMap(({ option }) => ofOption(option)),
      ...kitRules(model, abilities),
    ]),
  )
}

/** The rules of the kit that fielded models always carry. */
export const fieldedKitRules = ({ composition, comp, size }: Kitted, abilities: Abilities): KitRule[] =>
  eachOnce(fieldedModels(composition, size, comp).flatMap(({ model }) => kitRules(model, abilities)))

export function wargearOptionAbilityNames(composition: MaybeComposition): Set<string> {
  const names = new Set<string>()
  for (const model of composition?.models ?? []) {
    for (const group of model.weaponGroups) {
      for (const option of group.options) if (!option.weapons.length) names.add(norm(option.name))
    }
  }
  return names
}

export const isWargearAbility = (
  ability: Pick<DatasheetAbility, 'name' | 'wargearConditional'>,
  optionNames: ReadonlySet<string>,
): boolean => optionNames.has(norm(ability.name)) || Boolean(ability.wargearConditional)

/** Whether an ability shows as a row of its wargear, and so not as an ability of its own. */
export function wargearRowCoversAbility(
  name: string,
  optionNames: ReadonlySet<string>,
  equipped: ReadonlySet<string>,
  granted: ReadonlySet<string>,
): boolean {
  const key = wargearRuleKey(name)
  const holds = (names: ReadonlySet<string>): boolean =>
    names.has(norm(name)) || [...names].some((other) => wargearRuleKey(other) === key)
  return holds(optionNames) && (holds(equipped) || !holds(granted))
}
