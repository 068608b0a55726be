import { foldName, norm } from '@/basics/names'
import { type EnhancementKind, findEnhancementFor } from '@/w40k/data/enhancements'
import type { Composition, Datasheet, Enhancement, StatMod, StatModScope } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import { playOf } from '@/w40k/lists/play'
import type { CrusadeCard, Roster, UnitComp } from '@/w40k/lists/records'
import { cardKeywords } from '@/w40k/lists/rules/cardKeywords'
import { crusadeStatMods } from './crusadeEffects'
import { enhancementKeywordMods } from './enhancementKeywords'
import { detachmentMods, registryEnhancementMods, registryWargearMods } from './modTable'
import { pairedWeaponMods } from './pairedWeapons'
import { tenthPrintsAlike } from './tenthRules'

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

function unitMatches(scope: StatModScope | undefined, keywords: readonly string[]): boolean {
  if (!scope) return true
  const own = new Set(keywords.map(norm))
  const has = (keyword: string) => own.has(norm(keyword))
  return (
    (scope.keywords ?? []).every(has) &&
    (scope.anyKeywords?.some(has) ?? true) &&
    !scope.excludeKeywords?.some(has)
  )
}

const foldLed = (text: string) => foldName(text).replace(/s$/, '').trim()

/** Whether a unit answers to the name or keyword that a rule gives for the unit led, in singular or plural. */
const ledMatch = (unit: NamedUnit, scope: string): boolean =>
  [unit.name, ...unit.keywords].some((name) => foldLed(name) === foldLed(scope))

function leadingHolds(mod: StatMod, led: readonly NamedUnit[]): boolean {
  const { whenLeading, ledScope } = mod
  return !whenLeading || (led.length > 0 && (!ledScope || led.some((unit) => ledMatch(unit, ledScope))))
}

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
  const option = choice?.options.find((entry) => norm(entry) === norm(keywordChoice ?? ''))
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
