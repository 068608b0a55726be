/*
 * Works out the Toughness printed for a unit, the Toughness it reaches in its list, and the names
 * of what raised it. `builtToughness` takes the fielded datasheet, gathers the attached unit
 * around it into a family context and lets `unitStatBlocks` apply the changes. It keeps the
 * highest block above the printed value, and only when there is one does it ask `toughnessSources`
 * which names touch Toughness, to pick these out of the block's notes. The options decide whether
 * grants of leaders, a lone unit's own grants and rules of play enter the result.
 */
import type { Datasheet, StatMod } from '@/data/records'
import { type EnhancementKind, findEnhancementFor, getFactionData, rosterEdition } from '@/data/registry'
import { unitStatBlocks } from '@/sheets/statBlocks'
import type { FamilyContext } from '@/sheets/statMods'
import { registryEnhancementMods } from '@/sheets/statMods'
import { equippedWargearNames, grantedAbilityNames } from '../loadout/summary'
import { rosterShape } from '../loadout/tiers'
import type { Roster, RosterUnit } from '../records'
import { clusterByAttachment, unitData } from '../rules/attachment'
import type { LeaderStatGrant } from '../rules/grantRecords'
import {
  donorAsEquipped,
  donorWithEnhancement,
  familyStatGrants,
  soloUnitGrants,
} from '../rules/leaderGrants'
import { fieldedDatasheet } from '../rules/muster'

/** A unit's Toughness on its card and in its list, and what raised it. */
export interface ToughnessReading {
  printed: number
  built: number
  /**
   * Empty while `built` equals `printed`. `built` never falls below `printed`, so a change that
   * lowers Toughness does not show in a reading.
   */
  sources: string[]
}

export interface ToughnessOptions {
  /** What the characters of an attached unit confer counts. */
  leaders: boolean
  /** What a character's own rules give it alone counts. */
  ownRules: boolean
  /** Rules of army and detachment that hold in play count. */
  rulesOfPlay: boolean
}

export const LIST_TIME: ToughnessOptions = { leaders: true, ownRules: false, rulesOfPlay: false }

/** The first number of a printed characteristic; 0 without one. */
export const toughnessOf = (printed: string): number => Number(/\d+/.exec(printed)?.[0] ?? 0)

/** The highest Toughness of the unit's own profiles; those with a `ref` are shown for reference only. */
export const printedToughness = (datasheet: Datasheet | undefined): number =>
  Math.max(
    0,
    ...(datasheet?.statlines ?? [])
      .filter((profile) => !profile.ref)
      .map((profile) => toughnessOf(profile.T)),
  )

/**
 * A set value counts as soon as it is present, even if it is no higher than the printed one; a
 * numeric delta of 0 does not count.
 */
const touchesToughness = ({ statDelta, statSet }: StatMod): boolean =>
  Boolean(statDelta?.T) || statSet?.T !== undefined

// ---- The attached unit around a unit ----

const factionOf = (roster: Roster, unit: RosterUnit) => unit.alliedFactionId ?? roster.factionId

const itemOf = (
  roster: Roster,
  factionId: string,
  kind: EnhancementKind,
  name: string | undefined,
  detachment?: string,
) => {
  // `factionId` may be that of an ally, while the detachment names are always those of the roster.
  const faction = getFactionData(rosterEdition(roster), factionId)
  return findEnhancementFor(faction, roster.detachmentNames, name, kind, detachment)?.item
}

const loadoutOf = (datasheet: Datasheet | undefined, unit: RosterUnit) =>
  rosterShape(datasheet, unit.tierIndex, Boolean(unit.alliedFactionId))

/** A leader's datasheet with the abilities that its wargear and its Enhancement give it. */
export function donorOf(roster: Roster, unit: RosterUnit): Datasheet | undefined {
  const datasheet = unitData(roster, unit)
  const { composition, size } = loadoutOf(datasheet, unit)
  // Stays undefined when the datasheet yields no composition, as there is then nothing to read the
  // chosen wargear from.
  const equipped = composition ? grantedAbilityNames(composition, unit.comp, size) : undefined
  const { enhancementName, enhancementDetachment } = unit
  return donorWithEnhancement(
    donorAsEquipped(datasheet, equipped),
    itemOf(roster, factionOf(roster, unit), 'Enhancement', enhancementName, enhancementDetachment),
  )
}

/**
 * `bodyguardOnly` is not carried over, so grants must be filtered by it before they are turned
 * into mods.
 */
const conferredMod = (grant: LeaderStatGrant): StatMod => ({
  source: grant.source,
  statDelta: grant.statDelta,
  statSet: grant.statSet,
  weaponDelta: grant.weaponDelta,
  weaponScope: grant.weaponScope,
  unitWide: true,
})

/**
 * Units without the field drop out, and a name that two members share is listed once.
 */
const namesOf = (family: readonly RosterUnit[], field: 'enhancementName' | 'upgradeName') => [
  ...new Set(family.flatMap((unit) => unit[field] ?? [])),
]

function familyOf(
  roster: Roster,
  unit: RosterUnit,
  datasheet: Datasheet,
  { leaders, ownRules }: ToughnessOptions,
): FamilyContext {
  // The unit is found by object identity, so it must be the very object held in `roster.units`. A
  // copy matches no group and is treated as standing alone.
  const family = clusterByAttachment(roster, roster.units).find((group) => group.includes(unit)) ?? [unit]
  const others = family.filter((member) => member !== unit)
  // The order within the group matters: its last member is taken as the bodyguard and all before
  // it as donors. In a group of three, the first two confer and the third is led.
  const bodyguard = family[family.length - 1]
  let grants: LeaderStatGrant[] = []
  // An attached unit gets grants only through `leaders`, a lone one only through `ownRules`; in
  // the other cases the list of grants stays empty.
  if (leaders && others.length) {
    const donors = family.slice(0, -1).map((leader) => donorOf(roster, leader))
    grants = familyStatGrants(donors, bodyguard && unitData(roster, bodyguard))
    // A leader shares what the donors confer, except for grants meant for the bodyguard alone.
    if (unit !== bodyguard) grants = grants.filter((grant) => !grant.bodyguardOnly)
  } else if (ownRules && !others.length) {
    grants = soloUnitGrants(datasheet).stats
  }
  const conferred = grants.map(conferredMod)
  // A lone unit needs no names here: `toughnessSources` adds the unit's own Enhancement and
  // upgrade itself.
  if (!others.length) return { conferred }

  // Wargear and datasheets are taken from the other members only, whereas the names further down
  // cover the whole family, this unit included.
  const equipped = others.flatMap((member) => {
    const { composition, size } = loadoutOf(unitData(roster, member), member)
    return composition ? [...equippedWargearNames(composition, member.comp, size)] : []
  })
  // Each pair sits in an outer array because `flatMap` removes one level; the pairs must survive
  // as entries for the `Map`.
  const from = family.flatMap(({ enhancementName, enhancementDetachment }) =>
    enhancementName && enhancementDetachment ? [[enhancementName, enhancementDetachment] as const] : [],
  )
  return {
    enhancements: namesOf(family, 'enhancementName'),
    enhancementFrom: new Map(from),
    upgrades: namesOf(family, 'upgradeName'),
    wargear: new Set(equipped),
    units: others.flatMap((member) => unitData(roster, member) ?? []),
    conferred,
  }
}

// ---- The reading ----

/** Everything around the unit whose changes touch Toughness, by the names under which stat blocks note them. */
function toughnessSources(
  roster: Roster,
  unit: RosterUnit,
  datasheet: Datasheet,
  family: FamilyContext,
): Set<string> {
  const factionId = factionOf(roster, unit)
  const touches = (kind: EnhancementKind, name: string, detachment?: string) => {
    // The registry's mods go first. The faction's own record is consulted only when the registry
    // returns null or undefined, so an empty array from it ends the search.
    const mods =
      registryEnhancementMods(factionId, name) ?? itemOf(roster, factionId, kind, name, detachment)?.statMods
    return Boolean(mods?.some(touchesToughness))
  }
  const { enhancementName, enhancementDetachment, upgradeName } = unit
  // The unit's own entry comes last because a later entry wins in a `Map`: for a name that the
  // family has too, the unit's own detachment counts.
  const enhancements = new Map([
    ...(family.enhancements ?? []).map((name) => [name, family.enhancementFrom?.get(name)] as const),
    ...(enhancementName ? [[enhancementName, enhancementDetachment] as const] : []),
  ])
  const upgrades = [...(family.upgrades ?? []), ...(upgradeName ? [upgradeName] : [])]
  const choice = datasheet.keywordChoice
  // Which option was picked is not checked. The resulting names serve only to filter notes that
  // the stat blocks have already made.
  const options = (choice?.options ?? []).filter((option) => choice?.mods?.[option]?.some(touchesToughness))
  return new Set([
    ...(family.conferred ?? []).filter(touchesToughness).map((mod) => mod.source ?? ''),
    ...[...enhancements].filter(([name, from]) => touches('Enhancement', name, from)).map(([name]) => name),
    ...upgrades.filter((name) => touches('Upgrade', name)),
    ...options.map((option) => `${choice?.name}: ${option}`),
  ])
}

/** The Toughness that a unit has once its list is built. */
export function builtToughness(
  roster: Roster,
  unit: RosterUnit,
  options: ToughnessOptions = LIST_TIME,
): ToughnessReading {
  const datasheet = fieldedDatasheet(roster, unit)
  const printed = printedToughness(datasheet)
  const reading: ToughnessReading = { printed, built: printed, sources: [] }
  // Without a datasheet the reading is 0 printed, 0 built and no sources.
  if (!datasheet) return reading
  const family = familyOf(roster, unit, datasheet, options)
  const blocks = unitStatBlocks({
    data: datasheet,
    roster,
    rosterUnit: unit,
    family,
    listTime: !options.rulesOfPlay,
  })
  let notes: string[] = []
  // Only a strictly higher block takes over, so among equals the first one's notes stay. With 4
  // printed and blocks of 4, 5 and 5, `built` becomes 5 with the notes of the second block.
  for (const block of blocks) {
    const built = toughnessOf(block.stats.T)
    if (built <= reading.built) continue
    reading.built = built
    notes = block.notes
  }
  if (reading.built > printed) {
    const raising = toughnessSources(roster, unit, datasheet, family)
    // If the notes are A and B and only A touches Toughness, the source is A. If no note is
    // recognised, all notes of that block are given instead.
    const named = notes.filter((note) => raising.has(note))
    reading.sources = named.length ? named : notes
  }
  return reading
}
