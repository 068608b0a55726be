import { lettersOf } from '@/basics/names'
import { remember } from '@/basics/remember'
import type {
  Composition,
  Datasheet,
  Enhancement,
  Faction,
  StatMod,
  StatModScope,
  WeaponProfile,
} from '@/w40k/data/records'
import { type EnhancementKind, findEnhancementFor, getFactionData } from '@/w40k/data/registry'
import { displayWeaponKey } from '@/w40k/lists/loadout/composition'
import { carriedWeaponCounts } from '@/w40k/lists/loadout/summary'
import { playOf } from '@/w40k/lists/play'
import type { CrusadeCard, Roster, UnitComp } from '@/w40k/lists/records'
import { cardKeywords } from '@/w40k/lists/rules/cardKeywords'
import { crusadeStatMods } from './crusadeEffects'
import { enhancementKeywordMods } from './enhancementKeywords'
import { detachmentMods, registryEnhancementMods, registryWargearMods } from './modTable'

interface NamedUnit {
  name: string
  keywords: readonly string[]
}

/** What the other units of an attached unit bring to the derivation of one of them. */
export interface FamilyContext {
  /** Enhancements held in the attached unit, the unit's own included. */
  enhancements?: readonly string[]
  /** The detachment that each Enhancement was taken from. */
  enhancementFrom?: ReadonlyMap<string, string>
  upgrades?: readonly string[]
  /** What the other units have equipped, in lower case. */
  wargear?: ReadonlySet<string>
  units?: readonly NamedUnit[]
  /** What the attached characters confer. */
  conferred?: readonly StatMod[]
}

export interface SheetLoadout {
  comp: UnitComp | undefined
  size: number
  composition?: Composition | null
}

export interface ModOptions {
  alliedFactionId?: string
  enhancementName?: string
  enhancementDetachment?: string
  upgradeName?: string
  keywordChoice?: string
  /** What the unit has equipped, in lower case. */
  wargearOptions?: ReadonlySet<string>
  loadout?: SheetLoadout
  family?: FamilyContext
  crusade?: CrusadeCard
  /** The list is judged by the rules of list building, not read for play. */
  listTime?: boolean
}

// ---- Whom a change holds for ----

function unitMatches(scope: StatModScope | undefined, keywords: readonly string[]): boolean {
  if (!scope) return true
  const own = new Set(keywords.map((keyword) => keyword.toLowerCase()))
  const has = (keyword: string) => own.has(keyword.toLowerCase())
  return (
    (scope.keywords ?? []).every(has) &&
    (scope.anyKeywords?.some(has) ?? true) &&
    !scope.excludeKeywords?.some(has)
  )
}

const foldLed = (text: string) => text.trim().toLowerCase().replace(/[‘’]/g, "'").replace(/s$/, '').trim()

/** Whether a unit answers to the name or keyword that a rule gives for the unit led, in singular or plural. */
const ledMatch = (unit: NamedUnit, scope: string): boolean =>
  [unit.name, ...unit.keywords].some((name) => foldLed(name) === foldLed(scope))

function leadingHolds(mod: StatMod, led: readonly NamedUnit[]): boolean {
  const { whenLeading, ledScope } = mod
  return !whenLeading || (led.length > 0 && (!ledScope || led.some((unit) => ledMatch(unit, ledScope))))
}

// ---- Two weapons of a kind ----

const PAIRED =
  /equipped with\s+(?:2|two)\s+(.+?)\s+weapons\s+(?:alongside|in addition to)\s+its\s+(.+?),\s*add\s+(\d+)\s+to the Attacks characteristic of\s+(?:those|these)\b/i

export function pairedWeaponMods(datasheet: Datasheet, loadout: SheetLoadout | undefined): StatMod[] {
  const composition = loadout?.composition ?? datasheet.composition
  if (!loadout || !composition) return []
  let carried: Map<string, number> | undefined
  return datasheet.abilities.flatMap(({ name, description }) => {
    const [, kind = '', beside = '', step] = PAIRED.exec(description ?? '') ?? []
    if (!step) return []
    carried ??= carriedWeaponCounts(composition, loadout.comp, loadout.size)
    const melee = datasheet.weapons.filter((weapon) => weapon.kind === 'melee')
    const meleeKeys = new Set(melee.map((weapon) => displayWeaponKey(weapon.name)))
    const wanted = displayWeaponKey(kind)
    const other = displayWeaponKey(beside.replace(/ weapons?$/i, ''))
    const pair = [...carried].filter(
      ([key, n]) =>
        n > 0 &&
        !key.startsWith('base:') &&
        !key.includes(other) &&
        (wanted === 'melee' ? meleeKeys.has(key) : key.includes(wanted)),
    )
    const keys = new Set(pair.map(([key]) => key))
    const names = datasheet.weapons
      .filter((weapon: WeaponProfile) => keys.has(displayWeaponKey(weapon.name)))
      .map((weapon) => weapon.name)
    if (pair.reduce((sum, [, n]) => sum + n, 0) !== 2 || !names.length) return []
    return [{ source: name, weaponDelta: { a: Number(step) }, weaponScope: { kind: 'melee', names } }]
  })
}

// ---- Rules of this edition in a list of the one before ----

const sameRuleName = (a: string, b: string): boolean => lettersOf(a) === lettersOf(b)

/** Rules as the 10th edition words them, where the 11th no longer prints them: faction | detachment | rule. */
const TENTH_ONLY_WORDS: ReadonlyMap<string, string> = new Map([
  [
    'adeptus-custodes|Solar Spearhead|Moritoi Ancients',
    'Models in your Adeptus Custodes Walker units get +2" Move, and those units add 1 to their Advance and Charge rolls.',
  ],
])

function ruleWords(faction: Faction, detachment: string | undefined, name: string): string | undefined {
  const rules = detachment
    ? faction.detachments?.find((row) => row.name === detachment)?.rules
    : faction.armyRules
  const rule = rules?.find((row) => sameRuleName(row.name, name))
  return rule && (rule.description ?? '').replace(/\s+/g, ' ').trim()
}

const tenthAnswers = remember((_: Faction) => new Map<string, boolean>())

/** Whether a change that was written down for the 11th edition holds in a 10th-edition list too. */
export function tenthPrintsAlike(factionId: string, detachment: string | undefined, rule: string): boolean {
  const [tenth, eleventh] = [getFactionData('10e', factionId), getFactionData('11e', factionId)]
  if (!tenth || !eleventh) return false
  const answers = tenthAnswers(tenth)
  const key = `${detachment ?? ''}|${rule}`
  let alike = answers.get(key)
  if (alike === undefined) {
    const words = ruleWords(tenth, detachment, rule)
    const now = ruleWords(eleventh, detachment, rule) ?? TENTH_ONLY_WORDS.get(`${factionId}|${key}`)
    alike = Boolean(words) && words === now
    answers.set(key, alike)
  }
  return alike
}

// ---- All changes in force for one unit ----

const withSource = (mods: readonly StatMod[] | undefined, source: string): StatMod[] =>
  (mods ?? []).map((mod) => (mod.source ? mod : { ...mod, source }))

/** Every change that holds for a unit of a list, in the order in which they apply. */
export function activeMods(roster: Roster, datasheet: Datasheet, options: ModOptions): StatMod[] {
  const { alliedFactionId, enhancementName, upgradeName, keywordChoice, family = {} } = options
  const { edition, ownModTable } = playOf(roster)
  const { factionId } = roster
  const faction = getFactionData(edition, factionId)
  const led = family.units ?? []

  const itemFor = (kind: EnhancementKind, name: string | undefined, detachment?: string) =>
    findEnhancementFor(faction, roster.detachmentNames, name, kind, detachment)?.item
  /** The table knows better than the card, which in turn may say it in words. */
  const itemMods = (name: string, item: Enhancement | undefined): StatMod[] => [
    ...((ownModTable && registryEnhancementMods(factionId, name)) || withSource(item?.statMods, name)),
    ...enhancementKeywordMods(item),
  ]
  const wargearMods = (names: Iterable<string> | undefined, owner: string): StatMod[] =>
    ownModTable ? [...(names ?? [])].flatMap((name) => registryWargearMods(owner, name) ?? []) : []

  const enhancement = itemFor('Enhancement', enhancementName, options.enhancementDetachment)
  const keywords = [
    ...cardKeywords(datasheet),
    ...(enhancement?.grantsKeywords ?? []),
    ...(keywordChoice ? [keywordChoice] : []),
  ]

  const mods: StatMod[] = []
  const choice = datasheet.keywordChoice
  const option = choice?.options.find((entry) => entry.toLowerCase() === keywordChoice?.toLowerCase())
  if (choice && option) mods.push(...withSource(choice.mods?.[option], `${choice.name}: ${option}`))
  mods.push(...wargearMods(options.wargearOptions, alliedFactionId ?? factionId))
  mods.push(...pairedWeaponMods(datasheet, options.loadout))
  mods.push(...crusadeStatMods(options.crusade))
  if (alliedFactionId) return mods.filter((mod) => unitMatches(mod.unitScope, keywords))

  if (!options.listTime) {
    for (const name of roster.detachmentNames) {
      const held = detachmentMods(factionId, name)
      mods.push(...held.filter((mod) => ownModTable || tenthPrintsAlike(factionId, name, mod.source ?? '')))
    }
  }
  if (enhancementName) {
    const own = itemMods(enhancementName, enhancement).filter((mod) => leadingHolds(mod, led))
    mods.push(...own.map((mod) => (mod.unitWide || mod.whenLeading ? mod : { ...mod, bearerOnly: true })))
  }
  if (upgradeName) {
    const own = itemMods(upgradeName, itemFor('Upgrade', upgradeName))
    mods.push(...own.filter((mod) => leadingHolds(mod, led)))
  }

  mods.push(...(family.conferred ?? []))
  const unit = { name: datasheet.name, keywords }
  for (const name of family.enhancements ?? []) {
    if (name === enhancementName) continue
    const held = itemMods(name, itemFor('Enhancement', name, family.enhancementFrom?.get(name)))
    mods.push(...held.filter((mod) => mod.unitWide && (!mod.ledScope || ledMatch(unit, mod.ledScope))))
  }
  for (const name of family.upgrades ?? []) {
    if (name === upgradeName) continue
    mods.push(...itemMods(name, itemFor('Upgrade', name)).filter((mod) => mod.unitWide))
  }
  const others = [...(family.wargear ?? [])].filter((name) => !options.wargearOptions?.has(name))
  mods.push(...wargearMods(others, factionId).filter((mod) => mod.unitWide))

  const together = [...keywords, ...led.flatMap((other) => other.keywords)]
  return mods.filter(({ unitScope }) =>
    unitMatches(unitScope, unitScope?.wholeAttachedUnit ? together : keywords),
  )
}
