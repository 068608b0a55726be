import { distinctBy } from '@/basics/grouping'
import { norm } from '@/basics/names'
import { remember } from '@/basics/remember'
import { cleanWeaponName, titleCaseWeapon } from '@/i18n/naming'
import type {
  CompModel,
  Composition,
  DatasheetAbility,
  WargearPrice,
  WeaponOption,
} from '@/w40k/data/records'
import type { PickMap, UnitComp } from '../records'
import { distributeToInstances } from './clamp'
import {
  carriedBaseKey,
  costKey,
  displayWeaponBase,
  displayWeaponKey,
  isPickOne,
  modelAlloc,
  optKey,
  weaponKey,
} from './composition'
import { defaultComp, unitLoadout } from './defaults'

type Comp = Composition | null | undefined
type Saved = UnitComp | null | undefined
type Abilities = readonly Pick<DatasheetAbility, 'name' | 'description'>[] | undefined

/** A rule that a piece of kit gives. */
export interface KitRule {
  name: string
  text: string
}

interface Fielded {
  model: CompModel
  n: number
  picks: Readonly<PickMap>
}

/** The model types that the unit fields, with what they picked. */
function fieldedModels(composition: Comp, size: number, saved: Saved): Fielded[] {
  if (!composition) return []
  const comp = unitLoadout(composition, size, saved)
  return composition.models.flatMap((model) => {
    const n = comp.counts[model.name] ?? 0
    return n > 0 ? [{ model, n, picks: modelAlloc(model, comp) }] : []
  })
}

interface Picked {
  option: WeaponOption
  n: number
}

const pickedOptions = (model: CompModel, picks: Readonly<PickMap>): Picked[] =>
  model.weaponGroups.flatMap((group) =>
    group.options.flatMap((option) => {
      const n = picks[optKey(option)] ?? 0
      return n > 0 ? [{ option, n }] : []
    }),
  )

// ---- How many of a weapon ----

export const weaponCountOf = (composition: Comp, name: string): number =>
  composition?.weaponCounts?.[weaponKey(name)] ?? 1

export const fixedCountOf = (composition: Comp, model: CompModel, name: string): number =>
  model.fixedWeaponCounts?.[weaponKey(name)] ?? weaponCountOf(composition, name)

export function optionWeaponCount(option: WeaponOption, name: string): number | undefined {
  if (!option.weaponCounts) return undefined
  const key = weaponKey(name)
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
  return (sole === undefined ? undefined : optionWeaponCount(option, sole)) ?? option.count
}

/** "2 bolt pistols" and "Two bolt pistols" tell their number themselves. */
export const tellsNumber = (name: string): boolean => /\d|^(?:two|three|four)\b/i.test(name)

function optionLineCount(option: WeaponOption, composition: Comp): number {
  const sole = soleWeapon(option)
  if (sole === undefined || tellsNumber(option.name)) return 1
  return Math.max(1, optionWeaponCount(option, sole) ?? option.count ?? weaponCountOf(composition, sole))
}

// ---- One line a weapon ----

export const timesLabel = (n: number, name: string): string =>
  n > 1 ? `${n}× ${name.replace(/\band 1 (?=\S)/gi, 'and ')}` : name

const PROFILE_MARK = /^\s*[➤▸▶►]/
const withoutProfile = (name: string): string => name.replace(/\s[–—-]\s[\s\S]*$/, '')

export function loadoutSummary(composition: Comp, size: number, saved?: Saved, withFixed = false): string[] {
  const lines = new Map<string, { name: string; kind: string | undefined; n: number }>()
  const gather = (name: string, kind: string | undefined, n: number): void => {
    if (n <= 0) return
    const line = lines.get(name.toLowerCase())
    if (line) line.n += n
    else lines.set(name.toLowerCase(), { name, kind, n })
  }
  for (const { model, n, picks } of fieldedModels(composition, size, saved)) {
    if (withFixed) {
      const bases = model.fixedWeapons.map((weapon) => displayWeaponBase(weapon.name))
      const seen = new Set<string>()
      model.fixedWeapons.forEach((weapon, index) => {
        const shared = bases.indexOf(bases[index]!) !== bases.lastIndexOf(bases[index]!)
        const profile = shared || PROFILE_MARK.test(weapon.name)
        const key = profile ? carriedBaseKey(weapon.name) : displayWeaponKey(weapon.name)
        if (seen.has(key)) return
        seen.add(key)
        const name = cleanWeaponName(weapon.name)
        const count = n * fixedCountOf(composition, model, weapon.name)
        gather(profile ? withoutProfile(name) : name, weapon.kind, count)
      })
    }
    const fixedNames = new Set(model.fixedWeapons.map((weapon) => weapon.name))
    for (const group of model.weaponGroups) {
      group.options.forEach((option, index) => {
        // The first choice often only restates what the model carries anyway.
        if (index === 0 && isPickOne(group) && fixedNames.has(option.name)) return
        const count = (picks[optKey(option)] ?? 0) * optionLineCount(option, composition)
        gather(cleanWeaponName(option.name), option.weapons[0]?.kind ?? 'ranged', count)
      })
    }
  }
  const rows = [...lines.values()]
  return ['ranged', 'melee'].flatMap((kind) =>
    rows
      .filter((line) => line.kind === kind)
      .sort((a, b) => a.name.toLowerCase().localeCompare(b.name.toLowerCase()))
      .map((line) => timesLabel(line.n, titleCaseWeapon(line.name))),
  )
}

// ---- Carried weapons by key ----

/** How many of each weapon given models carry, by display key and, for a weapon's profiles together, by base key. */
function tallyWeapons(composition: Comp, fielded: readonly Fielded[]): Map<string, number> {
  const tally = new Map<string, number>()
  const bases = new Map<string, number>()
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
  for (const [base, n] of bases) tally.set(base, n)
  return tally
}

export const carriedWeaponCounts = (composition: Comp, saved: Saved, size: number): Map<string, number> =>
  tallyWeapons(composition, fieldedModels(composition, size, saved))

/** The most of each weapon that any one model of the unit comes with. */
export function defaultModelWeaponCounts(composition: Comp, size: number): Map<string, number> {
  const most = new Map<string, number>()
  if (!composition) return most
  const comp = defaultComp(composition, size)
  for (const { model, n, picks } of fieldedModels(composition, size, null)) {
    const list = comp.inst?.[model.name]
    const seen = new Set<string>()
    for (const held of list?.length ? list : distributeToInstances(model, picks, n)) {
      const text = JSON.stringify(held)
      if (seen.has(text)) continue
      seen.add(text)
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

export function browseWeaponCount(composition: Comp, size: number): (name: string) => number {
  const counts = defaultModelWeaponCounts(composition, size)
  return (name) => carriedCountFor(counts, name) ?? weaponCountOf(composition, name)
}

// ---- Rules that kit gives ----

const AURA = /\bwhile (?:a|an|any) friendly [^.]*\bwithin \d+["″”]/i
const SWAP =
  /^(?:swap |give |any number of models |a model carrying |up to \d+ |for every \d+ |(?:each|any) (?:\S+ )?models? in this unit (?:may|can) )/i

const kitTitle = (name: string, ...texts: (string | undefined)[]): string => {
  const title = titleCaseWeapon(name)
  const aura = texts.some((text) => text !== undefined && AURA.test(text))
  return aura && !/\(aura\)/i.test(title) ? `${title} (Aura)` : title
}

/** "2 Icon of Wrath (Aura)" and "icon of wrath" name one rule. */
export const wargearRuleKey = (name: string): string =>
  name
    .toLowerCase()
    .replace(/\s*\(aura\)\s*$/, '')
    .replace(/^\s*\d+\s*/, '')
    .replace(/[^a-z0-9]/g, '')

/** The printed text of an option, unless it only tells how to swap. */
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

export function grantedAbilityNames(composition: Comp, saved: Saved, size: number): Set<string> {
  const names = new Set<string>()
  for (const { model, picks } of fieldedModels(composition, size, saved)) {
    for (const { option } of pickedOptions(model, picks)) {
      for (const name of option.grantsAbility ?? []) names.add(norm(name))
    }
  }
  return names
}

/** How many models of the unit bear an ability through their kit. */
export function abilityBearers(composition: Comp, saved: Saved, size: number, ability: string): number {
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

export function equippedWargearNames(composition: Comp, saved: Saved, size: number): Set<string> {
  const names = new Set<string>()
  for (const { model, picks } of fieldedModels(composition, size, saved)) {
    for (const { option } of pickedOptions(model, picks)) names.add(norm(option.name))
    for (const fixed of model.fixedAbilities ?? []) names.add(norm(fixed.name))
  }
  return names
}

interface Kitted {
  composition: Comp
  comp: Saved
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

export function wargearOptionAbilityNames(composition: Comp): Set<string> {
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

// ---- What kit costs ----

const pricedKeys = remember((composition: Composition): ReadonlySet<string> => {
  const names = composition.models.flatMap((model) => [
    model.name,
    ...model.fixedWeapons.map((weapon) => weapon.name),
    ...(model.fixedAbilities ?? []).map((fixed) => fixed.name),
    ...model.weaponGroups.flatMap((group) => group.options.map((option) => option.name)),
  ])
  return new Set(names.map(costKey))
})
const noKeys: ReadonlySet<string> = new Set()

/** Everything that is priced through the loadout. */
export const compositionPricedKeys = (composition: Comp): ReadonlySet<string> =>
  composition ? pricedKeys(composition) : noKeys

/** The points of a clamped loadout's priced kit. */
export function wargearCost(
  composition: Comp,
  comp: Saved,
  prices: readonly WargearPrice[] | undefined,
): number {
  if (!composition || !comp || !prices?.length) return 0
  const byKey = new Map(prices.map((row) => [costKey(row.name), row.points]))
  const price = (name: string): number => byKey.get(costKey(name)) ?? 0
  let total = 0
  for (const model of composition.models) {
    const n = comp.counts[model.name] ?? 0
    const options = model.weaponGroups.flatMap((group) => group.options)
    const optionKeys = new Set(options.map((option) => costKey(option.name)))
    for (const name of new Set(model.fixedWeapons.map((weapon) => weapon.name))) {
      if (!optionKeys.has(costKey(name))) total += price(name) * n
    }
    for (const fixed of model.fixedAbilities ?? []) total += price(fixed.name) * n
    total += price(model.name) * n
    const picks = modelAlloc(model, comp)
    for (const option of options) total += price(option.name) * (picks[optKey(option)] ?? 0)
  }
  return total
}
