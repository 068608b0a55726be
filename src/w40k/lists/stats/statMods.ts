import { foldName, norm } from '@/basics/names'
import { type EnhancementKind, findEnhancementFor } from '@/w40k/data/enhancements'
import type { Composition, Datasheet, StatMod, StatModScope } from '@/w40k/data/records'
import { getFactionData } from '@/w40k/data/registry'
import type { CrusadeCard } from '@/w40k/lists/crusade/records'
import { abilityBearers } from '@/w40k/lists/loadout/kitRules'
import { playRulesOf } from '@/w40k/lists/playRules'
import type { Roster, UnitComp } from '@/w40k/lists/records'
import { changesWhileAttached } from '@/w40k/lists/rules/attachment/attachedModel'
import { cardKeywords } from '@/w40k/lists/rules/cards/cardKeywords'
import type { MatchableUnit } from '@/w40k/lists/rules/phrases'
import { rosterDetachments } from '@/w40k/lists/rules/roles'
import { conferredKeywords, rosterWarlord } from '@/w40k/lists/rules/warlord'
import { crusadeStatMods } from './crusadeEffects'
import { enhancementKeywordMods } from './enhancementKeywords'
import { detachmentMods, registryEnhancementMods, registryWargearMods } from './modTable'
import { pairedWeaponMods } from './pairedWeapons'

/** Everything that the surviving members of an attached unit add to the characteristics of one of them. */
export interface FamilyContext {
  /** Enhancements in the attached unit, including the unit's own. */
  enhancements?: readonly string[]
  /** The detachment that each Enhancement was taken from. */
  enhancementFrom?: ReadonlyMap<string, string>
  upgrades?: readonly string[]
  /** Names of the wargear that the other units in the attached unit carry, in lower case. */
  wargear?: ReadonlySet<string>
  /** The other members of the attached unit. */
  units?: readonly MatchableUnit[]
  /** Changes that the members' rules give to the unit. */
  conferred?: readonly StatMod[]
}

export interface SheetLoadout {
  comp: UnitComp | undefined
  size: number
  composition?: Composition | null
}

export interface StatModOptions {
  alliedFactionId?: string
  enhancementName?: string
  enhancementDetachment?: string
  upgradeName?: string
  keywordChoice?: string
  /** The unit's wargear, in lower case. */
  wargearOptions?: ReadonlySet<string>
  loadout?: SheetLoadout
  family?: FamilyContext
  crusade?: CrusadeCard
  /** Whether only the rules for building a list apply, and not those for play. */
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

/**
 * Whether the unit that a character leads has the name or keyword that a rule asks for. "Riders" also matches "Rider".
 */
const ledMatch = (unit: MatchableUnit, scope: string): boolean =>
  [unit.name, ...unit.keywords].some((name) => foldLed(name) === foldLed(scope))

function leadingHolds(mod: StatMod, led: readonly MatchableUnit[]): boolean {
  const { whenLeading, ledScope } = mod
  return !whenLeading || (led.length > 0 && (!ledScope || led.some((unit) => ledMatch(unit, ledScope))))
}

const withSource = (mods: readonly StatMod[] | undefined, source: string): StatMod[] =>
  (mods ?? []).map((mod) => (mod.source ? mod : { ...mod, source }))

/** Looks up how the list's Enhancements, Upgrades, wargear and detachments change its units. */
function modReader(roster: Roster) {
  const { edition, modTable } = playRulesOf(roster)
  const isOwn = modTable === 'own'
  const { factionId, detachmentNames } = roster
  const faction = getFactionData(edition, factionId)
  const itemFor = (kind: EnhancementKind, name: string | undefined, detachment?: string) =>
    findEnhancementFor(faction, detachmentNames, name, kind, detachment)?.item
  return {
    itemFor,
    /**
     * What an Enhancement or Upgrade changes. Characteristics come from the app's own table or else the card's data,
     * weapon keywords from the card's text.
     */
    itemMods(kind: EnhancementKind, name: string, detachment?: string): StatMod[] {
      const item = itemFor(kind, name, detachment)
      const listed = isOwn && registryEnhancementMods(factionId, name)
      return [...(listed || withSource(item?.statMods, name)), ...enhancementKeywordMods(item)]
    },
    /** How wargear changes the unit. Both editions use the same table. */
    wargearMods: (names: Iterable<string> = [], owner = factionId): StatMod[] =>
      [...names].flatMap((name) => registryWargearMods(owner, name) ?? []),
    detachmentRules: (): StatMod[] =>
      detachmentNames.flatMap((name) => (isOwn ? detachmentMods : modTable)(factionId, name)),
  }
}

type ModReader = ReturnType<typeof modReader>

function choiceMods({ keywordChoice: choice }: Datasheet, chosen = ''): StatMod[] {
  const option = choice?.options.find((entry) => norm(entry) === norm(chosen))
  return choice && option ? withSource(choice.mods?.[option], `${choice.name}: ${option}`) : []
}

/** The changes made by the unit's own Enhancement and Upgrade. */
function heldMods(read: ModReader, options: StatModOptions, led: readonly MatchableUnit[]): StatMod[] {
  const { enhancementName, enhancementDetachment, upgradeName } = options
  const enhancement = enhancementName
    ? read.itemMods('Enhancement', enhancementName, enhancementDetachment)
    : []
  const upgrade = upgradeName ? read.itemMods('Upgrade', upgradeName) : []
  return [
    ...enhancement.map((mod) => (mod.unitWide || mod.whenLeading ? mod : { ...mod, bearerOnly: true })),
    ...upgrade,
  ].filter((mod) => leadingHolds(mod, led))
}

/** Changes that the unit gets from the other members of its attached unit. */
function familyMods(read: ModReader, options: StatModOptions, unit: MatchableUnit): StatMod[] {
  const { enhancementName, upgradeName, wargearOptions, family = {} } = options
  const enhancements = (family.enhancements ?? [])
    .filter((name) => name !== enhancementName)
    .flatMap((name) => read.itemMods('Enhancement', name, family.enhancementFrom?.get(name)))
    .filter((mod) => !mod.ledScope || ledMatch(unit, mod.ledScope))
  const upgrades = (family.upgrades ?? [])
    .filter((name) => name !== upgradeName)
    .flatMap((name) => read.itemMods('Upgrade', name))
  const wargear = [...(family.wargear ?? [])].filter((name) => !wargearOptions?.has(name))
  return [
    ...(family.conferred ?? []),
    ...[...enhancements, ...upgrades, ...read.wargearMods(wargear, options.alliedFactionId)].filter(
      (mod) => mod.unitWide,
    ),
  ]
}

function carriedByAll(loadout: SheetLoadout | undefined, { everyModel, source = '' }: StatMod): boolean {
  if (!everyModel) return true
  return (
    loadout !== undefined &&
    abilityBearers(loadout.composition, loadout.comp, loadout.size, source) >= loadout.size
  )
}

/** All changes that apply to a unit in a list, in the order in which they are applied. */
export function activeMods(roster: Roster, datasheet: Datasheet, options: StatModOptions): StatMod[] {
  const { alliedFactionId, enhancementName, enhancementDetachment, keywordChoice, family } = options
  const led = family?.units ?? []
  const read = modReader(roster)
  const enhancement = read.itemFor('Enhancement', enhancementName, enhancementDetachment)
  const [detachments, warlord] = [rosterDetachments(roster), rosterWarlord(roster)]
  const conferred = (unit: MatchableUnit) => conferredKeywords(detachments, unit, [], warlord)
  const keywords = [
    ...cardKeywords(datasheet),
    ...conferred(datasheet),
    ...(enhancement?.grantsKeywords ?? []),
    ...(keywordChoice ? [keywordChoice] : []),
  ]
  const own = [
    ...choiceMods(datasheet, keywordChoice),
    ...read
      .wargearMods(options.wargearOptions, alliedFactionId)
      .filter((mod) => carriedByAll(options.loadout, mod)),
    ...pairedWeaponMods(datasheet, options.loadout),
    ...changesWhileAttached(
      datasheet,
      led.flatMap((other) => other.keywords),
    ).flatMap(({ mod }) => mod ?? []),
    ...crusadeStatMods(options.crusade, datasheet),
  ]
  const mods = [
    ...own,
    ...(options.listTime || alliedFactionId ? [] : read.detachmentRules()).filter((mod) =>
      leadingHolds(mod, led),
    ),
    ...heldMods(read, options, led),
    ...familyMods(read, options, { name: datasheet.name, keywords }),
  ]
  // Of Saint Celestine's unit only she is a Character, but that makes the whole unit a Character unit.
  const ofModels = [datasheet, ...led].flatMap(({ modelKeywords = [] }) => modelKeywords)
  const together = [
    ...keywords,
    ...led.flatMap((other) => [...other.keywords, ...conferred(other)]),
    ...ofModels.map(({ keyword }) => keyword),
  ]
  return mods.filter(({ unitScope }) =>
    unitMatches(unitScope, unitScope?.wholeAttachedUnit ? together : keywords),
  )
}
