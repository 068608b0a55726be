/*
 * Turns a unit's saved loadout into one record per model, then merges equal records into counted
 * groups and formats those as label lists. Counts and picks are resolved per model type before the
 * weapons, gear and wounds of each single model are added up. Weapons are gathered under their
 * weapon key, and the label comes from the name met first.
 */
import { lettersAndDigitsOf, norm } from '@/basics/names'
import { cleanWeaponName, titleCaseWeapon } from '@/i18n/naming'
import type { CompModel, Composition, Datasheet, WeaponKind, WeaponOption } from '@/w40k/data/records'
import type { PickMap, RosterUnit } from '../records'
import { fixedCountOf, optionWeaponCount, weaponCountOf } from './carriedWeapons'
import { distributeToInstances } from './clampInstance'
import { modelAlloc } from './composition'
import { unitLoadout } from './defaults'
import { isPickOne } from './groups'
import { type KitRule, wargearRuleKey } from './kitRules'
import { displayWeaponKey, optKey, weaponKey } from './nameKeys'
import { compositionAndSizeOf } from './unitSizes'

export interface CarriedWeapon {
  /** The label to show. */
  name: string
  n: number
  kinds: Set<WeaponKind>
}

/** One model of a unit with what it carries. */
export interface ModelInstance {
  model: string
  weapons: Map<string, CarriedWeapon>
  abilities: KitRule[]
  /** Extra wounds from the model's wargear. */
  wounds: number
  /**
   * Label of the first option that added wounds; absent if none did.
   */
  boost?: string
}

export interface ModelGroup {
  inst: ModelInstance
  count: number
}

export interface ModelLoadout {
  name: string
  count: number
  ranged: string[]
  melee: string[]
  gear: string[]
}

/**
 * Cuts the name at the first dash with white space on both sides, so "Plasma gun – standard" and
 * "Plasma gun – supercharge" share a label. Hyphens inside a word stay.
 */
const baseLabel = (name: string): string =>
  titleCaseWeapon(cleanWeaponName(name).replace(/\s[–-]\s[\s\S]*$/, ''))

type UnitLoadout = Pick<RosterUnit, 'tierIndex' | 'alliedFactionId' | 'comp'>

export function modelInstances(
  datasheet: Datasheet | null | undefined,
  unit: UnitLoadout,
  size: number,
): ModelInstance[] {
  const { composition } = compositionAndSizeOf(datasheet, unit)
  if (!composition) return []
  const comp = unitLoadout(composition, size, unit.comp)
  const abilities = new Map<string, KitRule>()
  for (const { name, description } of datasheet?.abilities ?? []) {
    const key = wargearRuleKey(name)
    // The first ability with a key wins, so a later one that differs only by a leading number or
    // "(Aura)" doesn't replace its text.
    if (!abilities.has(key)) abilities.set(key, { name, text: description })
  }
  return composition.models.flatMap((model) => {
    const n = comp.counts[model.name] ?? 0
    if (n <= 0) return []
    // Picks saved model by model apply only to a type marked perModel, and only if there are some.
    // Otherwise the type's pooled picks are split among its n models.
    const list = model.perModel ? comp.inst?.[model.name] : undefined
    const each = list?.length ? list : distributeToInstances(model, modelAlloc(model, comp), n)
    // If the list is shorter than n, the remaining models get no picks and show just their fixed
    // kit. Entries beyond n are ignored.
    return Array.from({ length: n }, (_, index) =>
      oneModel(model, each[index] ?? {}, { composition, abilities }),
    )
  })
}

interface Card {
  composition: Composition
  /** The rules that wargear gives, by the wargear's key. */
  abilities: ReadonlyMap<string, KitRule>
}

function oneModel(
  model: CompModel,
  picks: Readonly<PickMap>,
  { composition, abilities }: Card,
): ModelInstance {
  const weapons = new Map<string, CarriedWeapon>()
  const addKind = (name: string, kind: WeaponKind | undefined): void => {
    if (kind) weapons.get(weaponKey(name))?.kinds.add(kind)
  }
  const addWeapon = (name: string, n: number, kind: WeaponKind | undefined): void => {
    if (n <= 0) return
    const held = weapons.get(weaponKey(name))
    if (held) held.n += n
    else weapons.set(weaponKey(name), { name: baseLabel(name), n, kinds: new Set() })
    addKind(name, kind)
  }
  const fixedKeys = new Set<string>()
  // A second row with the same key is another profile of a weapon already counted, so it adds its
  // kind but no copies. A ranged row and a melee row under one key give one weapon with both
  // kinds.
  for (const { name, kind } of model.fixedWeapons) {
    if (fixedKeys.has(weaponKey(name))) addKind(name, kind)
    else addWeapon(name, fixedCountOf(composition, model, name), kind)
    fixedKeys.add(weaponKey(name))
  }

  const gear = new Map<string, KitRule>()
  for (const fixed of model.fixedAbilities ?? []) gear.set(wargearRuleKey(fixed.name), fixed)
  let wounds = 0
  let boost: string | undefined
  const addOption = (option: WeaponOption, n: number): void => {
    const displayed = new Set<string>()
    const keys = new Set<string>()
    for (const { name, kind } of option.weapons) {
      // Tells a second copy from a second profile. A row that repeats both display key and kind
      // adds n more copies, while a new display key or kind under a known weapon key adds only its
      // kind. With one pick and a count of 1, two identical rows give 1 + 1 = 2.
      const display = `${displayWeaponKey(name)}|${kind ?? 'ranged'}`
      if (displayed.has(display)) addWeapon(name, n, kind)
      else if (keys.has(weaponKey(name))) addKind(name, kind)
      else {
        // The most specific count wins: the option's count for this weapon, then the option's
        // general count, then the composition's.
        const each = optionWeaponCount(option, name) ?? option.count ?? weaponCountOf(composition, name)
        addWeapon(name, n * each, kind)
      }
      displayed.add(display)
      keys.add(weaponKey(name))
    }
  }
  for (const group of model.weaponGroups) {
    group.options.forEach((option, index) => {
      const n = picks[optKey(option)] ?? 0
      if (n <= 0) return
      if (option.addWounds) {
        wounds += option.addWounds * n
        boost ??= option.statLabel ?? baseLabel(option.name)
      }
      // Skip a weapon's own rule, such as [CONVERSION]: it isn't a piece of gear.
      const onWeapons = new Set(option.weapons.flatMap(({ keywords }) => keywords.map(norm)))
      for (const name of [...(option.weapons.length ? [] : [option.name]), ...(option.grantsAbility ?? [])]) {
        const key = wargearRuleKey(name)
        // Fixed abilities are in the map before any option, so an option that gives the same rule
        // doesn't replace or repeat them.
        if (gear.has(key) || onWeapons.has(norm(name))) continue
        const rule = abilities.get(key)
        const asPrinted = rule && norm(rule.name) === norm(name)
        const told = asPrinted ? rule : { name: baseLabel(name), text: rule?.text ?? option.text ?? '' }
        // Only a rule named like its option counts as a carried item. A crest gives Deep Strike, for example, but Deep
        // Strike isn't an item.
        gear.set(key, lettersAndDigitsOf(option.name).includes(key) ? told : { ...told, isCarried: false })
      }
      // The first option of a pick-one group may just name a fixed weapon, which is already
      // counted above, so adding it would count it twice. Its wounds and gear still apply because
      // they are handled before this check.
      const restates =
        index === 0 && isPickOne(group) && model.fixedWeapons.some((weapon) => weapon.name === option.name)
      if (!restates) addOption(option, n)
    })
  }
  const instance: ModelInstance = { model: model.name, weapons, abilities: [...gear.values()], wounds }
  return boost === undefined ? instance : { ...instance, boost }
}

export function groupModelInstances(instances: readonly ModelInstance[]): ModelGroup[] {
  const groups = new Map<string, ModelGroup>()
  for (const inst of instances) {
    // Sorted so that two models with the same weapons match even if they gained them in a
    // different order.
    const weapons = [...inst.weapons].map(([key, weapon]) => `${key}=${weapon.n}`).sort()
    const gear = inst.abilities.map((ability) => ability.name)
    const key = [inst.model, weapons.join(','), gear.join(','), inst.wounds].join('|')
    const group = groups.get(key)
    if (group) group.count++
    else groups.set(key, { inst, count: 1 })
  }
  return [...groups.values()]
}

export function modelLoadouts(
  datasheet: Datasheet | null | undefined,
  unit: UnitLoadout,
  size: number,
): ModelLoadout[] {
  return groupModelInstances(modelInstances(datasheet, unit, size)).map(({ inst, count }) => {
    // A weapon with both kinds appears in both lists, and its count shows only from two upwards.
    const labels = (kind: WeaponKind): string[] =>
      [...inst.weapons.values()]
        .filter((weapon) => weapon.kinds.has(kind))
        .map((weapon) => (weapon.n > 1 ? `${weapon.n}× ${weapon.name}` : weapon.name))
        .sort()
    return {
      name: inst.model,
      count,
      ranged: labels('ranged'),
      melee: labels('melee'),
      gear: inst.abilities.filter(({ isCarried = true }) => isCarried).map(({ name }) => name),
    }
  })
}
