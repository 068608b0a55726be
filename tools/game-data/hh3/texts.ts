import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type {
  HH3Data,
  HH3Option,
  HH3OptionGroup,
  HH3PrimeAdvantage,
  HH3Rule,
  HH3Unit,
  HH3UnitOrSubUnit,
  HH3Weapon,
  HH3WeaponRule,
} from '@/hh3/data/records'
import { fold } from '../source/names.ts'
import { correctedSpelling } from './names.ts'
import { MECHANICUM_TRAITS } from './unitRules.ts'

const DIR = join(import.meta.dirname, 'texts')

/** A key that is the same for "Breaching (5+)", "Breaching (X)" and "breaching". */
export const ruleKey = (name: string): string =>
  fold(correctedSpelling(name).replace(/(?:\s*\([^()]*\))+$/, ''))

/** The key for a text that only applies to one unit, for which the rule has another meaning. */
const unitRuleKey = (name: string, unit: string): string => `${ruleKey(name)} @ ${fold(unit)}`

interface NamedText {
  /** The rule's name in the heading, without the unit. */
  name: string
  text: string
}

export type TextsByName = ReadonlyMap<string, NamedText>

/** Reads texts under headings such as "## Name; Other Name" or "## Name @ Unit". */
export function parseTexts(source: string): TextsByName {
  const book = new Map<string, NamedText>()
  for (const part of source.split(/^## /m).slice(1)) {
    const [heading = '', ...lines] = part.split('\n')
    const text = lines.join('\n').trim()
    const names = heading.split(';').map((name) => name.trim())
    if (!text) throw new Error(`"${heading}" has no text`)
    for (const each of names) {
      const [name = '', unit] = each.split(' @ ')
      const key = unit ? unitRuleKey(name, unit) : ruleKey(name)
      if (book.has(key)) throw new Error(`"${each}" has two texts`)
      book.set(key, { name, text })
    }
  }
  return book
}

export interface RuleTexts {
  /** Explanations of the special rules of weapons. */
  weapons: TextsByName
  /** Explanations of unit rules, some of which are also printed on weapons. */
  units: TextsByName
  wargear: TextsByName
}

export function readRuleTexts(): RuleTexts {
  const read = (kind: string) =>
    parseTexts(
      readdirSync(DIR)
        .filter((file) => file.startsWith(kind))
        .sort()
        .map((file) => readFileSync(join(DIR, file), 'utf8'))
        .join('\n'),
    )
  return { weapons: read('rules-weapons'), units: read('rules-units'), wargear: read('wargear') }
}

/** The effect of wargear, even if it is named together with a weapon: "Storm Maul and Boarding Shield". */
export const wargearText = ({ wargear }: RuleTexts, name: string): string | undefined =>
  wargear.get(ruleKey(name))?.text ??
  (name
    .split(/ (?:and|&) /)
    .flatMap((part) => wargear.get(ruleKey(part))?.text ?? [])
    .join(' ') ||
    undefined)

/** Splits at commas, except inside brackets. */
const COMMA_BETWEEN_RULES = /,\s*(?![^(]*\))/

export const weaponsIn = (body: HH3UnitOrSubUnit): HH3Weapon[] => {
  const offered = (group?: HH3OptionGroup) => (group?.options ?? []).flatMap(({ weapon }) => weapon ?? [])
  return [
    ...body.models.flatMap((model) => [
      ...(model.fixedWeapons ?? []),
      ...(model.weaponGroups ?? []).flatMap(offered),
    ]),
    ...(body.upgrades ?? []).flatMap(({ weapon, group }) => [...(weapon ? [weapon] : []), ...offered(group)]),
    ...(body.subUnits ?? []).flatMap(weaponsIn),
  ]
}

/** The special rules printed on weapons, each once, without their values. */
export function weaponRuleNames({ factions }: HH3Data): string[] {
  const names = new Map<string, string>()
  for (const { modes } of factions.flatMap(({ units }) => units).flatMap(weaponsIn))
    for (const cell of modes.flatMap(({ special = '' }) => special.split(COMMA_BETWEEN_RULES)))
      if (cell && !names.has(ruleKey(cell))) names.set(ruleKey(cell), cell.replace(/(?:\s*\([^()]*\))+$/, ''))
  return [...names.values()]
}

/** The units that get the benefit of a Mechanicum trait. Others only have the trait. */
const BENEFITS = /^(?:Archmagos|Magos|Tech-Priest)\b/

/** Adds our texts to a pack, and lists the rules that still have none. */
export function withTexts(data: HH3Data, books: RuleTexts): { data: HH3Data; open: string[] } {
  const { weapons, units } = books
  const open = new Set<string>()
  const reactions = reactionsOf(data)

  const ruleText = (name: string) => (units.get(ruleKey(name)) ?? weapons.get(ruleKey(name)))?.text

  const toldRule =
    (unit = '') =>
    <T extends HH3Rule>(rule: T): T => {
      const description = units.get(unitRuleKey(rule.name, unit))?.text ?? ruleText(rule.name)
      if (!description && rule.kind !== 'trait') open.add(rule.name)
      return description ? { ...rule, description } : rule
    }
  const toldOf = (name: string) => wargearText(books, name) ?? reactions.get(fold(name))
  const toldWeapon = (weapon: HH3Weapon): HH3Weapon => {
    const text = toldOf(weapon.name) ?? (weapon.modes.length ? undefined : ruleText(weapon.name))
    return text ? { ...weapon, wargearText: text } : weapon
  }
  // Adds the text of wargear, or of a psychic discipline's reaction, to an option. The app itself looks up powers,
  // rites and rules by the option's name.
  const toldOption = (option: HH3Option, unit: string): HH3Option => {
    if (MECHANICUM_TRAITS.test(option.name) && !BENEFITS.test(unit)) return option
    const text = toldOf(option.name)
    return text ? { ...option, wargearText: text } : option
  }
  const toldGroup = (group: HH3OptionGroup, unit: string): HH3OptionGroup => ({
    ...group,
    options: group.options.map((option) => toldOption(option, unit)),
  })
  const toldBody = <T extends HH3UnitOrSubUnit>(body: T): T => ({
    ...body,
    models: body.models.map((model) => ({
      ...model,
      ...(model.fixedWeapons && { fixedWeapons: model.fixedWeapons.map(toldWeapon) }),
      ...(model.weaponGroups && {
        weaponGroups: model.weaponGroups.map((group) => toldGroup(group, body.name)),
      }),
    })),
    ...(body.upgrades && {
      upgrades: body.upgrades.map((upgrade) => {
        const { name, group } = upgrade
        const text = group ? undefined : wargearText(books, name)
        const weapon = upgrade.weapon ?? (text ? { name, modes: [] } : undefined)
        return {
          ...upgrade,
          ...(weapon && { weapon: toldWeapon(weapon) }),
          ...(group && { group: toldGroup(group, body.name) }),
        }
      }),
    }),
    ...(body.subUnits && { subUnits: body.subUnits.map(toldBody) }),
  })
  const toldUnit = (unit: HH3Unit): HH3Unit => ({
    ...toldBody(unit),
    rules: unit.rules.map(toldRule(unit.name)),
    ...(unit.conditionalRules && { conditionalRules: unit.conditionalRules.map(toldRule(unit.name)) }),
  })
  const toldAdvantage = (advantage: HH3PrimeAdvantage): HH3PrimeAdvantage => ({
    ...advantage,
    ...(advantage.grants && { grants: advantage.grants.map(toldRule()) }),
    ...(advantage.seated?.grants && {
      seated: { ...advantage.seated, grants: advantage.seated.grants.map(toldRule()) },
    }),
  })

  const weaponRules = weaponRuleNames(data).flatMap((name): HH3WeaponRule[] => {
    const told = weapons.get(ruleKey(name)) ?? units.get(ruleKey(name))
    if (!told) open.add(`${name} (on weapons)`)
    return told ? [{ name, kind: 'special', text: told.text }] : []
  })
  const { forceSystem } = data
  return {
    data: {
      ...data,
      factions: data.factions.map((faction) => ({ ...faction, units: faction.units.map(toldUnit) })),
      weaponRules,
      ...(forceSystem && {
        forceSystem: { ...forceSystem, primeAdvantages: forceSystem.primeAdvantages.map(toldAdvantage) },
      }),
    },
    open: [...open],
  }
}

/** Texts of the reactions that psychic disciplines bring, by the names of the disciplines. */
const reactionsOf = ({ battle }: HH3Data): ReadonlyMap<string, string> =>
  new Map(
    (battle?.reactions ?? []).flatMap(({ name, discipline, trigger, effect }) =>
      discipline ? [[fold(discipline), `Reaction ${name}: ${trigger} ${effect}`] as const] : [],
    ),
  )
