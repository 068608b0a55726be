/*
 * Reduces a player's own roster or a shared army to one plain record of its contents, and names
 * that record by a hash of its text form. Both sources pass through archivedUnit and archivedList,
 * which put units, detachments and wargear in a fixed order, so the order in which a player added
 * them doesn't reach the hash. canonicalForm then writes the record as text and listId hashes it.
 * isSameList compares a roster with an archived list through the same text, after setting the
 * prices on both sides to 0.
 */
import { sha256 as digest } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { withFields } from '@/basics/fields'
import { isBattleReady } from '@/w40k/data/missions'
import type { EditionId } from '@/w40k/data/records'
import type { SharedArmy } from './armyRecord'
import { unitPointsInRoster } from './loadout/points'
import type { Roster, RosterUnit, UnitComp } from './records'

// Snapshots of lists. Their id is a hash of the contents, so the same list has the same id on every phone.

export interface ArchivedList {
  edition?: EditionId
  faction: string
  factionName: string
  detachments: string[]
  disposition?: string
  points: number
  /**
   * canonicalForm leaves this out, as it does factionName and battleReady, so lists that differ
   * only in these fields share an id.
   */
  pointsLimit?: number
  battleReady?: true
  units: ArchivedUnit[]
  id: string
}

export interface ArchivedUnit {
  name: string
  points: number
  unitId?: string
  alliedFactionId?: string
  tierIndex?: number
  models?: number
  enhancementName?: string
  upgradeName?: string
  warlord?: true
  wargear?: string[]
}

type ListWithoutId = Omit<ArchivedList, 'id'>

export const sha256 = (text: string): string => bytesToHex(digest(utf8ToBytes(text)))

interface UnitSource {
  name?: string
  unitId?: string
  alliedFactionId?: string
  tierIndex?: number
  comp?: UnitComp
  enhancementName?: string
  upgradeName?: string
  warlord?: boolean
  wargear?: readonly { name: string }[]
}

/**
 * A count stored as text adds nothing here; without this check it would turn the sum of models
 * into joined text.
 */
const numberOr0 = (value: unknown): number => (typeof value === 'number' ? value : 0)

function archivedUnit(unit: UnitSource, points: number): ArchivedUnit {
  // An empty name becomes [], which flatMap drops. The set keeps a name once, even if both the
  // wargear and the comp mention it.
  const wargear = new Set((unit.wargear ?? []).flatMap((item) => item.name || []))
  for (const picks of Object.values(unit.comp?.weapons ?? {})) {
    // Only the key is kept, not the number: picks of { a: 2, b: 0 } add a and leave out b.
    for (const key of Object.keys(picks)) if (picks[key]! > 0) wargear.add(key)
  }
  // Without a comp this stays undefined, so models is absent rather than 0, and canonicalForm
  // writes the two differently.
  const counts = unit.comp?.counts && Object.values(unit.comp.counts)
  // Keep the order of these fields: units are sorted by their JSON text.
  return withFields<ArchivedUnit>(
    { name: unit.name || unit.unitId || '', points },
    {
      unitId: unit.unitId,
      alliedFactionId: unit.alliedFactionId,
      tierIndex: unit.tierIndex,
      models: counts?.reduce((sum, n) => sum + numberOr0(n), 0),
      enhancementName: unit.enhancementName,
      upgradeName: unit.upgradeName,
      warlord: unit.warlord === true || undefined,
      wargear: wargear.size ? [...wargear].sort() : undefined,
    },
  )
}

/** Sorts alike on every phone, whatever its language, because the order affects the list's id. */
const { compare } = new Intl.Collator('en')

/**
 * Units with the same id go by price, so 90 points come before 100, and the JSON text decides
 * between equal prices.
 */
function sortedUnits(units: readonly ArchivedUnit[]): ArchivedUnit[] {
  const keyed = units.map((unit) => ({ unit, id: unit.unitId || unit.name, text: JSON.stringify(unit) }))
  keyed.sort((a, b) => compare(a.id, b.id) || a.unit.points - b.unit.points || compare(a.text, b.text))
  return keyed.map(({ unit }) => unit)
}

interface ListSource
  extends Pick<
    ArchivedList,
    'edition' | 'faction' | 'factionName' | 'detachments' | 'disposition' | 'points'
  > {
  limit: number
  battleReady?: boolean
  units: ArchivedUnit[]
}

/**
 * Detachments are copied before sorting, because sort works in place and the array belongs to the
 * caller.
 */
const archivedList = (list: ListSource): ListWithoutId =>
  withFields<ListWithoutId>({
    edition: list.edition,
    faction: list.faction,
    factionName: list.factionName,
    detachments: [...list.detachments].sort(),
    disposition: list.disposition || undefined,
    points: list.points,
    pointsLimit: list.limit,
    battleReady: list.battleReady === true || undefined,
    units: sortedUnits(list.units),
  })

/**
 * The roster is spread first so that the fields named after it win. isSameList passes its own
 * priceOf, which skips the pricing of units.
 */
const toArchivedList = (
  roster: Roster,
  points: number,
  priceOf: (unit: RosterUnit) => number = (unit) => unitPointsInRoster(roster, unit),
): ListWithoutId =>
  archivedList({
    ...roster,
    faction: roster.factionId,
    detachments: roster.detachmentNames,
    points,
    limit: roster.pointsLimit,
    battleReady: isBattleReady(roster.battleReady),
    units: roster.units.map((unit) => archivedUnit(unit, priceOf(unit))),
  })

const withListId = (list: ListWithoutId): ArchivedList => ({ ...list, id: listId(list) })

export const archiveRoster = (roster: Roster, points: number): ArchivedList =>
  withListId(toArchivedList(roster, points))

/**
 * An army that arrives without detachments or unit prices gets an empty list and prices of 0.
 */
export const archiveShared = (army: SharedArmy): ArchivedList =>
  withListId(
    archivedList({
      ...army,
      detachments: army.detachments ?? [],
      units: army.units.map((unit) => archivedUnit(unit, unit.points ?? 0)),
    }),
  )

/** The text that is hashed into the list's id. Ids are stored and shared, so not a byte of it may change. */
export const canonicalForm = (list: ListWithoutId): string =>
  [
    'quorvel-list-v1',
    list.edition ?? '',
    list.faction,
    list.detachments.join('|'),
    list.disposition ?? '',
    list.points,
    list.units
      .map((unit) =>
        [
          unit.unitId ?? '',
          unit.name,
          unit.alliedFactionId ?? '',
          unit.tierIndex ?? '',
          unit.models ?? '',
          unit.points,
          unit.enhancementName ?? '',
          unit.upgradeName ?? '',
          unit.warlord ? 'W' : '',
          (unit.wargear ?? []).join('|'),
        ].join('~'),
      )
      .join(';'),
  ].join('\n')

export const listId = (list: ListWithoutId): string => sha256(canonicalForm(list))

/**
 * Units are sorted again because price was part of their order. Take two units with one id, at 90
 * points with wargear b and at 100 with wargear a: the archive puts b first, but at price 0 the
 * text puts a first.
 */
const formWithoutPrices = (list: ListWithoutId): string =>
  canonicalForm({
    ...list,
    points: 0,
    units: sortedUnits(list.units.map((unit) => ({ ...unit, points: 0 }))),
  })

/** Whether the archived list and this list are the same, apart from prices. */
export const isSameList = (roster: Roster, list: ArchivedList): boolean =>
  formWithoutPrices(toArchivedList(roster, 0, () => 0)) === formWithoutPrices(list)
