import { norm } from '@/basics/names'
import { tg } from '@/i18n/content'
import { cleanWeaponName } from '@/i18n/naming'
import { joinWithColon, tr, trk } from '@/i18n/tr'
import {
  BATTLE_SCARS,
  BATTLE_TRAIT_TABLES,
  CRUSADE_RELICS,
  RELIC_TIERS,
  type RelicTierId,
  rowWithId,
  ruleNamed,
  WEAPON_MODIFICATIONS,
} from '@/w40k/data/crusadeTables'
import type { EditionId, StatKey } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { carriedWeaponCounts, weaponIsCarried } from '../loadout/carriedWeapons'
import { weaponKey } from '../loadout/nameKeys'
import { unitPointsInRoster } from '../loadout/points'
import { compositionAndSizeOf } from '../loadout/unitSizes'
import { memoByUnit } from '../memoByUnit'
import type { Roster, RosterUnit } from '../records'
import { isCharacterUpgraded } from '../rules/warlord'
import { modifiedWeaponNames } from '../stats/crusadeEffects'
import { unitData } from '../unitData'
import {
  crusadePoints,
  honourCap,
  honourPoints,
  isCharacterKeywords,
  isShamed,
  isTitanic,
  neverGainsXp,
  relicTierAllowed,
  SCAR_CAP,
  traitTablesFor,
  unitRank,
  xpToNextRank,
} from './cards'
import { type BattleHonour, type BattleScar, type CrusadeCard, cardOf } from './records'
import type { CrusadeUnitFacts } from './settle'

// A unit's Crusade card as the screens show it.

/** The characteristics as the datasheet prints them. */
export type Statline = Partial<Record<StatKey, string>>

interface RelicTierOffer {
  id: RelicTierId
  /** Why the unit can't carry any relic of this tier; shown through `tr`. */
  barred?: string
}

export interface ModifiableWeapon {
  name: string
  modified: boolean
  /** Whether the unit has the weapon in its loadout. */
  carried: boolean
}

export interface UnitCard extends CrusadeUnitFacts {
  card: CrusadeCard
  points: number
  rank: string
  /** Undefined if the unit can't reach a higher rank. */
  xpToNext?: number
  crusadePoints: number
  honourCap: number
  canAddScar: boolean
  canBeMarked: boolean
  /** The Battle Trait tables; those that fit the unit come first. */
  tables: { id: string; fits: boolean }[]
  relicTiers: RelicTierOffer[]
  /** Crusade points of a new honour that isn't a relic. */
  honourPoints: number
  stats?: Statline
  edition: EditionId
}

/** The datasheet's keywords, plus Character if an upgrade or one of the models makes the unit a Character. */
export function unitKeywords(roster: Roster, unit: RosterUnit): readonly string[] {
  const data = unitData(roster, unit)
  const { keywords = [], modelKeywords = [] } = data ?? {}
  const isLed = isCharacterKeywords(modelKeywords.map(({ keyword }) => keyword))
  const isMade = unit.characterUpgrade || isCharacterUpgraded(roster.detachmentNames, data, unit)
  return (isLed || isMade) && !isCharacterKeywords(keywords) ? [...keywords, 'Character'] : keywords
}

/** Whether a unit is a Character or Titanic, and whether it never gains XP, honours or scars. */
export const unitFacts =
  (roster: Roster) =>
  (unit: RosterUnit): CrusadeUnitFacts => {
    const keywords = unitKeywords(roster, unit)
    return {
      character: isCharacterKeywords(keywords),
      titanic: isTitanic(keywords),
      exempt: neverGainsXp(keywords),
    }
  }

function relicTierOffer(id: RelicTierId, character: boolean, rank: string): RelicTierOffer {
  if (!character) return { id, barred: trk('Only a CHARACTER can carry a Crusade Relic.') }
  if (relicTierAllowed(id, rank)) return { id }
  return {
    id,
    barred: id === 'legendary' ? trk('Needs the Legendary rank.') : trk('Needs the Heroic rank or better.'),
  }
}

/** The datasheet's weapons, one of which an honour can modify. */
export function modifiableWeapons(roster: Roster, unit: RosterUnit): ModifiableWeapon[] {
  const data = unitData(roster, unit)
  const names = (data?.weapons ?? []).filter(({ ref }) => !ref).map(({ name }) => cleanWeaponName(name))
  const { composition, size } = compositionAndSizeOf(data, unit)
  const counts = carriedWeaponCounts(composition, unit.comp, size)
  const modified = new Set(
    cardOf(unit).honours.flatMap(({ weapon }) =>
      weapon ? modifiedWeaponNames(weapon, data).map(weaponKey) : [],
    ),
  )
  return [...new Set(names)].map((name) => ({
    name,
    modified: modified.has(weaponKey(name)),
    carried: !composition || weaponIsCarried(counts, name),
  }))
}

/** The unit's Crusade card, cached for each version of the list. */
export const unitCard = memoByUnit((roster: Roster, unit: RosterUnit): UnitCard => {
  const data = unitData(roster, unit)
  const keywords = unitKeywords(roster, unit)
  const facts = unitFacts(roster)(unit)
  const { character, titanic, exempt } = facts
  const card = cardOf(unit)
  const rank = unitRank(card, character)
  return {
    ...facts,
    card,
    points: unitPointsInRoster(roster, unit),
    rank,
    xpToNext: exempt ? undefined : xpToNextRank(card, character),
    crusadePoints: crusadePoints(card),
    honourCap: honourCap(character, card),
    canAddScar: !exempt && card.scars.length < SCAR_CAP,
    canBeMarked: !exempt && !isShamed(card),
    tables: traitTablesFor(keywords),
    relicTiers: RELIC_TIERS.map(({ id }) => relicTierOffer(id, character, rank)),
    honourPoints: honourPoints('custom', titanic),
    stats: data?.statlines.find(({ ref }) => !ref),
    edition: rosterEdition(roster),
  }
})

// ---- Rules texts ----

/** The rule behind an honour, in the language of the game data. */
export function honourRule({ kind, name, table = '', mods = [], text = '' }: BattleHonour): string {
  if (kind === 'trait') {
    const own = ruleNamed(rowWithId(BATTLE_TRAIT_TABLES, table)?.rows ?? [], name)
    const anywhere = BATTLE_TRAIT_TABLES.flatMap(({ rows }) => rows)
    return tg((own ?? ruleNamed(anywhere, name))?.text ?? text)
  }
  if (kind === 'weapon-mod') {
    const rules = mods.flatMap((mod) => ruleNamed(WEAPON_MODIFICATIONS, mod) ?? [])
    return rules.length
      ? rules.map((rule) => joinWithColon(tg(rule.name), tg(rule.text))).join('\n')
      : tg(text)
  }
  return tg((kind === 'relic' && ruleNamed(CRUSADE_RELICS, name)?.text) || text)
}

export const scarRule = ({ name, text = '' }: BattleScar): string =>
  tg(ruleNamed(BATTLE_SCARS, name)?.text ?? text)

// ---- Relics ----

/** Why the unit can't carry a relic, by the relic's name. */
export function relicsBarredFor(keywords: readonly string[]): ReadonlyMap<string, string> {
  const held = new Set(keywords.map(norm))
  const barred = CRUSADE_RELICS.flatMap(({ name, needs, bars }): [string, string][] => {
    const shown = (keyword: string) => ({ keyword: tg(keyword).toUpperCase() })
    if (needs && !held.has(norm(needs))) return [[name, tr('Only for a {keyword} model.', shown(needs))]]
    return bars && held.has(norm(bars)) ? [[name, tr('Not for a {keyword} model.', shown(bars))]] : []
  })
  return new Map(barred)
}

/** The relics in the force; each can be carried only once. */
export const relicsHeld = ({ units }: Roster): ReadonlySet<string> =>
  new Set(
    units
      .flatMap((unit) => cardOf(unit).honours)
      .filter(({ kind }) => kind === 'relic')
      .map(({ name }) => name),
  )
