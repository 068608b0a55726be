/*
 * Turns the lists being played into the forces that the battle's rules query. A roster, or a
 * shared army converted to one, passes unit by unit through keywords and wargear, then becomes a
 * BattleArmy with its stratagems and command point sources. One or two such armies are merged into
 * a side's BattleForce, which also keeps the separate armies. Shared armies may need their
 * datasheets found by name first, because everything after that depends on the unit's id. The last
 * part decides which opposing army a received list replaces.
 */
import { memoize } from '@/basics/memoize'
import { wordsWithoutPunctuation } from '@/basics/names'
import { codexGameOf, factionKeywordLine } from '@/w40k/data/codex'
import type { Datasheet, Detachment } from '@/w40k/data/records'
import { getFactionData, rosterEdition, rosterFaction } from '@/w40k/data/registry'
import { sharedArmyToRoster } from '@/w40k/lists/armyAsList'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { isCrucibleId } from '@/w40k/lists/formats/crucibleIds'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import {
  chosenWargearAbilities,
  grantedAbilityNames,
  repeatedKitRules,
  wargearRuleKey,
} from '@/w40k/lists/loadout/kitRules'
import { compositionAndSizeOf, modelsFielded } from '@/w40k/lists/loadout/unitSizes'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { companionsOf, squadOf } from '@/w40k/lists/rules/attachment/attachment'
import { donorAsEquipped, familyKeywordConferrals } from '@/w40k/lists/rules/grants/leaderGrants'
import { musteredKeywords } from '@/w40k/lists/rules/muster'
import { asDonor } from '@/w40k/lists/stats/attachedUnitBonuses'
import { crusadeUnitWindows } from '@/w40k/lists/stats/crusadeEffects'
import { unitData } from '@/w40k/lists/unitData'
import type { BattleArmy, BattleForce, DetachmentStratagem, ForceKind, ForceUnit } from '../force'
import type { BattleSession, CpClaim } from '../records'
import { forceKindOf } from './formats/doubles'
import { abilitiesUsableTwice } from './rows/activations'
import {
  type DoublesWarlord,
  datasheetsByName,
  rosterTriggeredCp,
  sharedArmyTriggeredCp,
} from './rows/cpSources'
import { enhancementOfUnit, fightsFirstMarks, fightsFirstRules, upgradeOfUnit } from './rows/fightsFirst'

// Converts the army lists that are played into each side's force, which the battle's rules work with.

// ---- One unit ----

const factionOf = (roster: Roster, unit: RosterUnit) => unit.alliedFactionId ?? roster.factionId

/** The keywords that characters give to the unit that they are attached to, and so to each other. */
export function familyKeywordGains(roster: Roster, unit: RosterUnit): string[] {
  // The unit may be the squad or one of its characters. Starting from the squad gives every member
  // of the group the same keywords.
  const host = squadOf(roster, unit)
  const characters = companionsOf(roster, host).flatMap((ru) => {
    const datasheet = unitData(roster, ru)
    return datasheet ? [asDonor(roster, { ru, unit: datasheet, factionId: factionOf(roster, ru) })] : []
  })
  return characters.length
    ? familyKeywordConferrals(characters, unitData(roster, host)).map(({ keyword }) => keyword)
    : []
}

/**
 * All keywords by which rules may refer to the unit, including its faction keywords (listed separately on the
 * datasheet) and the faction's name. The daemons of a legion don't get that name.
 */
function keywordsOf(roster: Roster, unit: RosterUnit, datasheet: Datasheet | undefined): string[] {
  // A unit without a datasheet isn't dropped. It still gets its faction's name as a keyword,
  // looked up in the allied faction if it has one.
  const mustered = datasheet
    ? musteredKeywords(roster, unit, datasheet, familyKeywordGains(roster, unit)).keywords
    : []
  const ofCard = factionKeywordLine(datasheet, unit.enhancementName).keywords
  const faction = getFactionData(rosterEdition(roster), factionOf(roster, unit))?.name
  const isNamed = faction && !datasheet?.keywords.includes('Summoned')
  return [...new Set([...mustered, ...ofCard, ...(isNamed ? [faction] : [])])]
}

interface Kit {
  battlegear: string[]
  pieces: Record<string, number>
  /**
   * Kept as the original ability names, because donorAsEquipped needs them, whereas battlegear
   * holds the keys that wargearRuleKey makes.
   */
  granted: ReadonlySet<string>
  models: number
}

function kitOf(datasheet: Datasheet, unit: RosterUnit): Kit {
  const { composition, size } = compositionAndSizeOf(datasheet, unit)
  const models = modelsFielded(datasheet, unit, size)
  // Without a composition the wargear can't be worked out, but the number of models is still
  // reported.
  if (!composition) return { battlegear: [], pieces: {}, granted: new Set(), models }
  const chosen = chosenWargearAbilities({ composition, comp: unit.comp, size }, datasheet.abilities)
  const granted = grantedAbilityNames(composition, unit.comp, size)
  const names = [...chosen.map(({ name }) => name), ...granted]
  const pieces = repeatedKitRules(composition, unit.comp, size)
  return { battlegear: [...new Set(names.map(wargearRuleKey))], pieces, granted, models }
}

/**
 * The datasheet is returned beside the unit because armyOf needs it to work out the fights-first
 * marks. It isn't part of the finished force.
 */
function forceUnit(
  roster: Roster,
  unit: RosterUnit,
  list: string | undefined,
): { unit: ForceUnit; sheet?: Datasheet } {
  const datasheet = unitData(roster, unit)
  const kit = datasheet && kitOf(datasheet, unit)
  const game = datasheet ? codexGameOf(datasheet) : 'both'
  // Optional fields are left out instead of being set to false, 0 or an empty list. `models`, for
  // instance, is absent both for a single model and for a unit without a datasheet, so readers
  // must allow for that.
  return {
    unit: {
      name: unit.name,
      keywords: keywordsOf(roster, unit, datasheet),
      uid: unit.uid,
      list,
      ...(unit.crusade && { crusade: crusadeUnitWindows(unit.crusade) }),
      ...(kit?.battlegear.length && { battlegear: kit.battlegear }),
      ...(kit && Object.keys(kit.pieces).length > 0 && { pieces: kit.pieces }),
      ...(game !== 'both' && { codexGame: game }),
      ...(unit.warlord && { warlord: true }),
      ...(unit.enhancementName && { enhancement: unit.enhancementName }),
      ...(unit.upgradeName && { upgrade: unit.upgradeName }),
      ...(kit && kit.models > 1 && { models: kit.models }),
      ...(unit.attachedToUid && { leads: unit.attachedToUid }),
      ...(unit.alliedFactionId && { alliedFactionId: unit.alliedFactionId }),
      ...(isCrucibleId(unit.unitId) && { crucibleId: unit.unitId }),
    },
    sheet: donorAsEquipped(datasheet, kit?.granted),
  }
}

// ---- One army ----

/** Cached per detachment, so that the texts of its stratagems are parsed once and not for every force. */
const stratagemsOf = memoize((detachment: Detachment): readonly DetachmentStratagem[] => {
  const codexGame = codexGameOf(detachment)
  const stratagems = detachment.stratagems ?? []
  // Stratagems are marked only if their detachment belongs to one of the games. Otherwise the
  // detachment's own array is returned and shared by every force, so it must not be changed in
  // place.
  return codexGame === 'both' ? stratagems : stratagems.map((stratagem) => ({ ...stratagem, codexGame }))
})

function armyOf(
  roster: Roster,
  list: string | undefined,
  triggeredCp: CpClaim[],
  owner: string | undefined,
): BattleArmy {
  const edition = rosterEdition(roster)
  const { factionId, detachmentNames: detachments } = roster
  // `built`, `probes`, `marks` and roster.units are matched by index, so no step in between may
  // filter or reorder units.
  const built = roster.units.map((unit) => forceUnit(roster, unit, list))
  // Here the names of the enhancement and upgrade are replaced with what the lookups return, just
  // to work out the marks. The finished units are made from `built` and keep the names.
  const probes = built.map(({ unit, sheet }, at) => ({
    ...unit,
    sheet,
    enhancement: enhancementOfUnit(edition, factionId, detachments, roster.units[at]!),
    upgrade: upgradeOfUnit(edition, factionId, detachments, roster.units[at]!),
  }))
  const marks = fightsFirstMarks(probes, fightsFirstRules(edition, factionId, detachments))
  // A detachment name that the faction data doesn't know adds no stratagems or rules, but it stays
  // in the army's `detachments`.
  const chosen = (rosterFaction(roster)?.detachments ?? []).filter(({ name }) => detachments.includes(name))
  const usedTwice = abilitiesUsableTwice(chosen.flatMap(({ rules = [] }) => rules))
  return {
    ...(owner !== undefined && { owner }),
    factionId,
    edition,
    detachments,
    units: built.map(({ unit }, at) => ({
      ...unit,
      ...marks[at],
      ...(usedTwice.length > 0 && { usedTwice }),
    })),
    detachmentStratagems: chosen.flatMap(stratagemsOf),
    triggeredCp,
  }
}

export const armyFromRoster = (roster: Roster, owner?: string, team?: DoublesWarlord): BattleArmy =>
  armyOf(roster, roster.id, rosterTriggeredCp(roster, team), owner)

/** Finds datasheets by name if their id is unknown, since other versions of the game data may use another id. */
function withKnownSheets(roster: Roster): Roster {
  const edition = rosterEdition(roster)
  const units = roster.units.map((unit) => {
    // An id that already leads to a datasheet is kept, so the search by name can't replace it with
    // another unit's.
    if (unitData(roster, unit)) return unit
    const faction = getFactionData(edition, factionOf(roster, unit))
    const unitId = faction && datasheetsByName(faction).get(wordsWithoutPunctuation(unit.name))?.id
    // A unit that isn't found by name either stays in the list unchanged, so the army never loses
    // units here.
    return unitId === undefined ? unit : { ...unit, unitId }
  })
  return { ...roster, units }
}

export function armyFromShared(army: SharedArmy, owner?: string, team?: DoublesWarlord): BattleArmy {
  const roster = withKnownSheets(sharedArmyToRoster(army))
  // Command point sources are read from the shared army itself and not from the converted roster.
  // An army without units is flagged, because an empty list here means that its units aren't
  // known.
  return {
    ...armyOf(roster, army.listId, sharedArmyTriggeredCp(army, team), owner),
    unitsUnknown: army.units.length === 0,
  }
}

// ---- A side ----

export function mergeForces(given: readonly BattleArmy[], reach: ForceKind): BattleForce {
  // Units are labelled with their owner only if there are two armies to tell apart. An army
  // without an owner is passed on as it is.
  const armies =
    given.length < 2
      ? [...given]
      : given.map((army): BattleArmy => {
          const { owner } = army
          return owner ? { ...army, units: army.units.map((unit) => ({ ...unit, owner })) } : army
        })
  const stratagems = armies.flatMap((army) => army.detachmentStratagems)
  const edition = rosterEdition(armies[0])
  // The faction and edition of the merged force are the first army's, so rules that depend on the
  // partner's faction have to read `armies`. Stratagems are keyed by name: if both armies bring
  // the same one, it keeps its first position but the later entry is used.
  return {
    factionId: armies[0]?.factionId ?? '',
    edition,
    detachments: [...new Set(armies.flatMap((army) => army.detachments))].filter(Boolean),
    units: armies.flatMap((army) => army.units),
    detachmentStratagems: [...new Map(stratagems.map((entry) => [entry.name, entry])).values()],
    triggeredCp: armies.flatMap((army) => army.triggeredCp),
    armies,
    reach,
  }
}

export function buildForce(army: BattleArmy | undefined, partner?: BattleArmy): BattleForce | undefined {
  // A partner alone makes no force: without the main army the side counts as unknown.
  if (!army) return undefined
  if (!partner) return mergeForces([army], 'single')
  return mergeForces([army, partner], forceKindOf([army.factionId, partner.factionId]))
}

export const withBarredCore = (
  force: BattleForce | undefined,
  isCombatPatrol: boolean,
): BattleForce | undefined =>
  force && isCombatPatrol ? { ...force, barredCore: [...PATROL.barredCoreStratagems] } : force

// ---- When the other phone's player changes a list ----

const textIn = (record: object, field: string): string | undefined => {
  // The record comes from another phone, so the field may be absent or of another type. Empty text
  // counts as absent, otherwise two lists without ids would match.
  const value = (record as Record<string, unknown>)[field]
  return typeof value === 'string' && value ? value : undefined
}

/** Finds which of the opponents' armies a received one replaces. `replaces` contains the earlier list's id and name. */
export function opponentSlotFor(
  { doubles, opponentArmy, opponentPartnerArmy: partner }: BattleSession,
  replaces: unknown,
): 'opponentArmy' | 'opponentPartnerArmy' {
  // The partner's slot is chosen only on clear evidence. Singles, a missing partner or an unusable
  // record all lead to the first slot.
  if (!doubles || !partner || typeof replaces !== 'object' || replaces === null) return 'opponentArmy'
  const id = textIn(replaces, 'listId')
  const name = textIn(replaces, 'name')
  // A matching id settles the matter before any name is compared, and the first army wins if both
  // have that id. An id that matches neither army falls through to the name.
  if (id && (id === partner.listId || id === opponentArmy?.listId))
    return id === opponentArmy?.listId ? 'opponentArmy' : 'opponentPartnerArmy'
  // The name points to the partner only if it tells the two armies apart. If both are called the
  // same, the first slot is used.
  return name && name === partner.name && name !== opponentArmy?.name ? 'opponentPartnerArmy' : 'opponentArmy'
}
