import { memoize } from '@/basics/memoize'
import { wordsWithoutPunctuation } from '@/basics/names'
import type { BySide, Side } from '@/battle/sides'
import { findEnhancementFor } from '@/w40k/data/enhancements'
import type { EditionId, Faction } from '@/w40k/data/records'
import { findUnit, getFactionData, rosterEdition } from '@/w40k/data/registry'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { isWargearAbility, wargearOptionAbilityNames, wargearRuleKey } from '@/w40k/lists/loadout/kitRules'
import type { Roster } from '@/w40k/lists/records'
import { markKey } from '@/w40k/lists/unitMarks'
import type { BattleSession, CpClaim, UnitRef } from '../../records'
import { type ListUnit, sharedUnitUid, type UnitList } from '../marks'
import { CP_ABILITIES, CP_ITEMS, type CpAbility, type CpTable } from './cpAbilities'

// Which units of an army give command points: by themselves, or when their player claims them.

/** A unit that gives command points by itself. */
export interface CpSource {
  unit: string
  ability: string
  amount: number
  timing: 'command-phase' | 'round-start'
  /** The unit's name in the army list; `uid` and `list` are the ids of the unit and of that list. */
  name: string
  uid: string
  list?: string
}

/** The one Warlord that the two armies of a doubles team have; `warlord` is null if neither army has any. */
export interface DoublesWarlord {
  warlord: UnitRef | null
}

/** The two armies of a side and the Warlord chosen for them. */
type TeamFields = Pick<
  BattleSession,
  'doubles' | 'myPartnerArmy' | 'opponentArmy' | 'opponentPartnerArmy' | 'teamWarlord'
>

interface Army extends UnitList {
  edition?: EditionId
  factionId: string
  detachments: readonly string[]
}

const cpAbilityKey = markKey

const ofRoster = (roster: Roster): Army => ({
  edition: rosterEdition(roster),
  factionId: roster.factionId,
  detachments: roster.detachmentNames,
  units: roster.units,
  list: roster.id,
})

const ofShared = (army: SharedArmy): Army => ({
  edition: army.edition,
  factionId: army.faction,
  detachments: army.detachments,
  units: army.units,
  list: army.listId,
})

/** An army's units with their ids: its own faction's before its allies'. */
export function alliesLast(units: readonly ListUnit[] = []): { unit: ListUnit; uid: string }[] {
  const known = units.map((unit, index) => ({ unit, uid: sharedUnitUid(unit, index) }))
  return [
    ...known.filter(({ unit }) => !unit.alliedFactionId),
    ...known.filter(({ unit }) => unit.alliedFactionId),
  ]
}

const rowsOf = (
  table: CpTable,
  edition: EditionId | undefined,
  factionId: string,
  name: string | undefined,
): readonly CpAbility[] =>
  (edition && name && table.get(edition)?.get(factionId)?.get(cpAbilityKey(name))) || []

// ---- What the datasheets and cards say ----

/** An ability, Enhancement or Upgrade that gives command points, with the text of its rule. */
interface Grant extends CpAbility {
  text: string
  /** The wargear that the unit must carry to have the ability. */
  battlegear?: string
}

/** Datasheets by name, since other versions of the game data may use other ids. */
export const datasheetsByName = memoize(
  ({ units }: Faction) =>
    new Map(units.map((datasheet) => [wordsWithoutPunctuation(datasheet.name), datasheet])),
)

const isCalled = (ability: string, name: string) => wargearRuleKey(ability) === wargearRuleKey(name)

/** Abilities on the unit's datasheet that give command points. */
function abilityGrants(
  edition: EditionId | undefined,
  factionId: string,
  { name, unitId }: Pick<ListUnit, 'name' | 'unitId'>,
): Grant[] {
  const rows = rowsOf(CP_ABILITIES, edition, factionId, name)
  const faction = edition && rows.length ? getFactionData(edition, factionId) : undefined
  if (!faction) return []
  const sheet =
    (unitId && findUnit(faction, unitId)) || datasheetsByName(faction).get(wordsWithoutPunctuation(name))
  return rows.flatMap((row) => {
    const printed = sheet?.abilities.find((ability) => isCalled(ability.name, row.ability))
    if (!sheet || !printed) return []
    const { name: ability, description: text } = printed
    const isWargear =
      sheet.composition && isWargearAbility(printed, wargearOptionAbilityNames(sheet.composition))
    return [{ ...row, ability, text, ...(isWargear && { battlegear: ability }) }]
  })
}

/** Command points from the unit's Enhancement and Upgrade. */
const itemGrants = ({ edition, factionId, detachments }: Army, unit: ListUnit): Grant[] =>
  [unit.enhancementName, unit.upgradeName].flatMap((name, at) => {
    const rows = rowsOf(CP_ITEMS, edition, factionId, name)
    const faction = edition && rows.length ? getFactionData(edition, factionId) : undefined
    const card = findEnhancementFor(faction, detachments, name, at ? 'Upgrade' : 'Enhancement')?.item
    return card ? rows.map((row) => ({ ...row, unit: unit.name, text: card.text ?? '' })) : []
  })

// ---- Warlords ----

const pairWarlords = (halves: readonly (UnitList | undefined)[]) =>
  halves.flatMap((half) =>
    (half?.units ?? []).flatMap((unit, index) =>
      unit.warlord ? [{ name: unit.name, uid: sharedUnitUid(unit, index), list: half?.list }] : [],
    ),
  )

const isSameUnit = (a: UnitRef, b: UnitRef) => a.uid === b.uid && (a.list ?? '') === (b.list ?? '')

/** The chosen Warlord if it is still in its list; otherwise the first unit that is marked as Warlord. */
export function teamWarlordOf(
  halves: readonly (UnitList | undefined)[],
  chosen: UnitRef | undefined,
): UnitRef | null {
  const isThere = halves.some((half) =>
    half?.units?.some(
      (unit, index) => chosen && isSameUnit({ uid: sharedUnitUid(unit, index), list: half.list }, chosen),
    ),
  )
  const [marked] = pairWarlords(halves)
  const { uid, list } = (isThere ? chosen : marked) ?? {}
  return uid === undefined ? null : { uid, list }
}

/** The two armies of a side. */
const halvesOf = (battle: TeamFields, side: Side, roster?: Roster): (Army | undefined)[] => {
  const own =
    side === 'me' ? roster && ofRoster(roster) : battle.opponentArmy && ofShared(battle.opponentArmy)
  const partner = side === 'me' ? battle.myPartnerArmy : battle.opponentPartnerArmy
  return [own, battle.doubles && partner ? ofShared(partner) : undefined]
}

export const sideTeamScan = (battle: TeamFields, side: Side, roster?: Roster): DoublesWarlord | undefined =>
  battle.doubles
    ? { warlord: teamWarlordOf(halvesOf(battle, side, roster), battle.teamWarlord?.[side]) }
    : undefined

// ---- Scanning an army ----

type Test = (ability: CpAbility, isWarlord: boolean, hasWarlord: boolean) => boolean

const isAutomatic: Test = ({ timing, warlord }, isWarlord) => timing !== undefined && (!warlord || isWarlord)

/** If no unit is marked as Warlord, the player has to claim the points of Warlord abilities. */
const isClaimable: Test = ({ timing, warlord }, _, hasWarlord) =>
  timing === undefined || (warlord === true && !hasWarlord)

function scan(army: Army, test: Test, team?: DoublesWarlord) {
  const { edition, factionId, units, list } = army
  const hasWarlord = team ? team.warlord !== null : Boolean(units?.some(({ warlord }) => warlord))
  return alliesLast(units).flatMap(({ unit, uid }) => {
    const isWarlord = team
      ? team.warlord !== null && isSameUnit({ uid, list }, team.warlord)
      : unit.warlord === true
    return [...abilityGrants(edition, unit.alliedFactionId ?? factionId, unit), ...itemGrants(army, unit)]
      .filter((row) => test(row, isWarlord, hasWarlord))
      .map((row) => ({ row, name: unit.name, uid, list }))
  })
}

const sourcesOf = (army: Army, team?: DoublesWarlord): CpSource[] =>
  scan(army, isAutomatic, team).flatMap(({ row: { unit, ability, amount, timing }, ...place }) =>
    timing ? [{ unit, ability, amount, timing, ...place }] : [],
  )

const claimsOf = (army: Army, team?: DoublesWarlord): CpClaim[] =>
  scan(army, isClaimable, team).map(
    ({ row: { unit, ability, amount, text, windows, battlegear }, ...place }) => ({
      unit,
      ability,
      amount,
      text,
      ...(windows?.length && { windows: [...windows] }),
      ...(battlegear && { battlegear }),
      ...place,
    }),
  )

export const rosterTriggeredCp = (roster: Roster, team?: DoublesWarlord) => claimsOf(ofRoster(roster), team)
export const sharedArmyTriggeredCp = (army: SharedArmy, team?: DoublesWarlord) =>
  claimsOf(ofShared(army), team)

export function battleCommandPhaseSources(battle: TeamFields, roster?: Roster): BySide<CpSource[]> {
  const of = (side: Side) => {
    const team = sideTeamScan(battle, side, roster)
    return halvesOf(battle, side, roster).flatMap((army) => (army ? sourcesOf(army, team) : []))
  }
  return { me: of('me'), opponent: of('opponent') }
}

/** The command points that a datasheet lets the player claim. */
export const unitTriggeredCp = (
  edition: EditionId,
  factionId: string,
  unitName: string,
  hasWarlord = true,
): Pick<Grant, 'unit' | 'ability' | 'amount' | 'text'>[] =>
  abilityGrants(edition, factionId, { name: unitName })
    .filter((row) => isClaimable(row, false, hasWarlord))
    .map(({ unit, ability, amount, text }) => ({ unit, ability, amount, text }))

export const sumCp = (sources: readonly Pick<CpSource, 'amount'>[]): number =>
  sources.reduce((sum, { amount }) => sum + amount, 0)
