import { withFields } from '@/basics/fields'
import type { SideSetup } from '@/prefs/threatMemory'
import { familyKeywordGains } from '@/w40k/battle/rules/forces'
import { factionKeywordLine } from '@/w40k/data/codex'
import { findEnhancementFor } from '@/w40k/data/enhancements'
import type { Datasheet, EditionId } from '@/w40k/data/records'
import { getFactionData, getUnit, rosterEdition } from '@/w40k/data/registry'
import { sharedArmyToRoster } from '@/w40k/lists/armyAsList'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { compositionAndSizeOf } from '@/w40k/lists/loadout/unitSizes'
import { memoByRecord } from '@/w40k/lists/memo'
import type { Roster, RosterUnit } from '@/w40k/lists/records'
import { attachRoleOf, companionsOf, squadOf } from '@/w40k/lists/rules/attachment/attachment'
import { rosterDatasheet } from '@/w40k/lists/rules/chosenKeyword'
import { withoutUnfieldedKeywords } from '@/w40k/lists/rules/grants/carriedKeywords'
import { musteredKeywords } from '@/w40k/lists/rules/muster'
import { familyContextFor } from '@/w40k/lists/stats/familyContext'
import type { UnitStatsInput } from '@/w40k/lists/stats/unitMods'
import { unitData } from '@/w40k/lists/unitData'
import { NO_PICK } from './state'

// Sets up the units of a side as they are in their list.

export interface SideUnit {
  factionId: string
  /** The unit's datasheet, with the keywords that it has in its list. */
  unit: Datasheet
  /** The unit's entry in the side's list, with the choices made in the simulator. */
  entry: RosterUnit
  /** The input for calculating the unit's characteristics. */
  sheet: UnitStatsInput
  /** True if the unit is attached as Leader or Support, false for any other. */
  character: boolean
}

export interface SideSupporter {
  factionId: string
  unit: Datasheet
  enhancementName?: string
  enhancementDetachment?: string
}

/**
 * The units of one side of an attack with their list and loadout, but without the rules and stratagems that the player
 * has switched on. The same choices give the same object, so that results can be cached by it.
 */
export interface SideForce {
  edition: EditionId
  factionId: string
  /** The side's army list, with the choices made in the simulator. */
  roster: Roster
  /** The side's own unit, then those attached to it. */
  units: readonly [SideUnit, ...SideUnit[]]
  /** Other units of the list, each kind once; absent outside a list. */
  supporters?: readonly SideSupporter[]
}

/** The number of models in all units of the side. */
export const modelCountIn = ({ units }: SideForce): number =>
  units.reduce((sum, { unit, entry }) => sum + compositionAndSizeOf(unit, entry).size, 0)

export interface ThreatSide {
  force: SideForce
  /**
   * Names of the stratagems, rules and abilities that the player has switched on, or off if they are on by default. The
   * latest is last.
   */
  activeStratagems: readonly string[]
  disabledWeapons: readonly string[]
  enabledWeapons: readonly string[]
  customFx: readonly string[]
}

export interface ResolvedSide {
  unit: Datasheet
  label: string
  side: ThreatSide
}

type EnhancementPick = Pick<RosterUnit, 'enhancementName' | 'enhancementDetachment' | 'upgradeName'>

/**
 * The Enhancement or Upgrade that a unit carries: the one that the player picked in the simulator, or else the one in
 * its list.
 */
function unitPick(
  edition: EditionId,
  factionId: string,
  detachments: readonly string[] | undefined,
  { enhancementName: name, enhancementDetachment: from }: SideSetup,
  entry?: RosterUnit,
): EnhancementPick {
  if (name === undefined) {
    const { enhancementName, enhancementDetachment, upgradeName } = entry ?? {}
    return { enhancementName, enhancementDetachment, upgradeName }
  }
  const none = { enhancementName: undefined, enhancementDetachment: undefined, upgradeName: undefined }
  if (name === NO_PICK) return none
  const found = findEnhancementFor(getFactionData(edition, factionId), detachments, name, 'Enhancement', from)
  const holder = getFactionData(edition, factionId)?.detachments?.find((row) => row.name === from)
  const isUpgrade =
    !holder?.enhancements?.some((item) => item.name === name) &&
    (holder?.upgrades?.some((item) => item.name === name) || found?.kind === 'Upgrade')
  if (isUpgrade) return { ...none, upgradeName: name }
  return { ...none, enhancementName: name, enhancementDetachment: from }
}

/** The name of the Enhancement or Upgrade that the side's own unit carries. */
export function pickShown(side: ThreatSide | undefined): string | undefined {
  const entry = side?.force.units[0].entry
  return entry?.enhancementName || entry?.upgradeName || undefined
}

/** The unit's datasheet, with the keywords that it has in this list. */
function musteredUnit(roster: Roster, entry: RosterUnit): Datasheet | undefined {
  const printed = unitData(roster, entry)
  if (!printed) return undefined
  const unit = withoutUnfieldedKeywords(printed, entry.comp, entry.tierIndex)
  const gains = familyKeywordGains(roster, entry)
  const { keywords, gained, lost } = musteredKeywords(
    roster,
    entry,
    rosterDatasheet(roster, entry) ?? printed,
    gains,
  )
  // An Enhancement can replace the faction keyword of a character that leads a legion's daemons.
  const ofCard = factionKeywordLine(unit, entry.attachedToUid && entry.enhancementName)
  if (!gained.length && !lost.length && !ofCard.granted.length) return unit
  return { ...unit, keywords, cardFactionKeywords: ofCard.keywords }
}

const factionOf = (roster: Roster, entry: RosterUnit) => entry.alliedFactionId ?? roster.factionId

/** The entry with the size, loadout and Enhancement that the player chose in the simulator. */
const asSetUp = (entry: RosterUnit, { comp, tierIndex }: SideSetup, pick: EnhancementPick): RosterUnit =>
  withFields(entry, {
    comp: comp ?? entry.comp,
    tierIndex: tierIndex ?? entry.tierIndex,
    enhancementName: pick.enhancementName,
    enhancementDetachment: pick.enhancementDetachment,
    upgradeName: pick.upgradeName,
  })

function sideUnit(roster: Roster, entry: RosterUnit, unit: Datasheet, character = false): SideUnit {
  const sheet = { data: unit, roster, rosterUnit: entry, family: familyContextFor(roster, entry) }
  return { factionId: factionOf(roster, entry), unit, entry, sheet, character }
}

function supportersOf(roster: Roster, family: ReadonlySet<string>): SideSupporter[] {
  const met = new Set<string>()
  return roster.units.flatMap((entry) => {
    const { uid, unitId, enhancementName, enhancementDetachment } = entry
    const factionId = factionOf(roster, entry)
    const key = JSON.stringify([factionId, unitId, enhancementName, enhancementDetachment])
    if (family.has(uid) || met.has(key)) return []
    met.add(key)
    const unit = unitData(roster, entry)
    return unit ? [{ factionId, unit, enhancementName, enhancementDetachment }] : []
  })
}

/** How many forces are cached for one list or datasheet: a player compares a few. */
const MAX_CACHED_FORCES = 12

const known = memoByRecord((_from: Roster | Datasheet) => new Map<string, SideForce | undefined>())

/**
 * Returns the cached units of a side, for a list or datasheet and the player's choices in `setup`. Calls `make` if
 * nothing is cached yet.
 */
function forceOf(
  from: Roster | Datasheet,
  setup: SideSetup,
  make: () => SideForce | undefined,
): SideForce | undefined {
  const { unitUid, factionId, tierIndex, comp, detachmentNames, enhancementName, enhancementDetachment } =
    setup
  const key = JSON.stringify([
    [unitUid, factionId, tierIndex, comp],
    [detachmentNames, enhancementName, enhancementDetachment],
  ])
  const forces = known(from)
  if (!forces.has(key)) {
    if (forces.size >= MAX_CACHED_FORCES) forces.clear()
    forces.set(key, make())
  }
  return forces.get(key)
}

function listForce(list: Roster, setup: SideSetup): SideForce | undefined {
  const chosen = list.units.find((unit) => unit.uid === setup.unitUid)
  if (!chosen) return undefined
  const own = squadOf(list, chosen)
  const edition = rosterEdition(list)
  const factionId = factionOf(list, own)
  const detachmentNames = setup.detachmentNames ?? list.detachmentNames
  const main = asSetUp(own, setup, unitPick(edition, list.factionId, detachmentNames, setup, own))
  const units = list.units.map((unit) => (unit === own ? main : unit))
  const roster = { ...list, detachmentNames, units }
  const unit = musteredUnit(roster, main)
  if (!unit) return undefined
  const attached = companionsOf(roster, main)
  const members = attached.flatMap((entry): SideUnit[] => {
    const datasheet = musteredUnit(roster, entry)
    const character = attachRoleOf(roster, entry) !== 'Joined'
    return datasheet ? [sideUnit(roster, entry, datasheet, character)] : []
  })
  return {
    edition,
    factionId,
    roster,
    units: [sideUnit(roster, main, unit), ...members],
    supporters: supportersOf(roster, new Set([main.uid, ...attached.map(({ uid }) => uid)])),
  }
}

function sheetForce(edition: EditionId, sheet: Datasheet, factionId: string, setup: SideSetup): SideForce {
  const { detachmentNames = [] } = setup
  const blank: RosterUnit = {
    uid: 'threat-range',
    unitId: sheet.id,
    name: sheet.name,
    tierIndex: 0,
    points: 0,
  }
  const entry = asSetUp(blank, setup, unitPick(edition, factionId, detachmentNames, setup))
  const roster: Roster = {
    id: 'threat-range',
    name: '',
    edition,
    factionId,
    factionName: '',
    detachmentNames,
    dpLimit: 0,
    pointsLimit: 0,
    units: [entry],
    createdAt: '',
    updatedAt: '',
  }
  const unit = musteredUnit(roster, entry) ?? sheet
  return { edition, factionId, roster, units: [sideUnit(roster, entry, unit)] }
}

function resolvedForce(
  setup: SideSetup,
  rosters: readonly Roster[],
  edition: EditionId,
): SideForce | undefined {
  if (setup.source === 'roster') {
    const list = rosters.find((roster) => roster.id === setup.rosterId)
    return list && forceOf(list, setup, () => listForce(list, setup))
  }
  const { factionId, unitId } = setup
  const sheet = factionId && unitId ? getUnit(edition, factionId, unitId) : undefined
  return sheet && forceOf(sheet, setup, () => sheetForce(edition, sheet, factionId!, setup))
}

function labelOf(setup: SideSetup, { roster, units: [own, ...members] }: SideForce): string {
  const { name } = own.unit
  if (members.length) return [name, ...members.map(({ entry }) => entry.name)].join(' + ')
  return setup.source === 'roster' ? `${name} (${roster.name})` : name
}

/** Turns the player's setup into the form that the simulator needs; null while its unit is missing. */
export function resolveSide(
  setup: SideSetup,
  rosters: readonly Roster[],
  edition: EditionId,
): ResolvedSide | null {
  const force = resolvedForce(setup, rosters, edition)
  if (!force) return null
  const { activeStrats: activeStratagems, disabledWeapons, enabledWeapons, customFx } = setup
  const side = { force, activeStratagems, disabledWeapons, enabledWeapons, customFx }
  return { unit: force.units[0].unit, label: labelOf(setup, force), side }
}

export const BATTLE_OPPONENT_ROSTER_ID = 'battle-opponent'

/** The list of a battle's opponent as the simulator reads it. */
export const opponentRoster = memoByRecord((army: SharedArmy): Roster | undefined =>
  army.units.length ? { ...sharedArmyToRoster(army), id: BATTLE_OPPONENT_ROSTER_ID } : undefined,
)
