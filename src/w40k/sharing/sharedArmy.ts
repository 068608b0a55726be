/*
 * Turns a roster into a plain record that another phone can read, and reads such records back from
 * text. On the way out, `rosterToShared` works out the points and `encodeArmy` trims the units
 * before writing JSON. On the way in, text is parsed, compared with the marker, checked field by
 * field and filled with defaults, and one invalid known field rejects the whole army. Room codes
 * travel in the same kind of JSON under the same app marker, so each decoder has to recognise its
 * own payload.
 */
import { exhaustiveRecord } from '@/basics/fields'
import {
  asRecord,
  asTexts,
  asWholeNumber,
  type FieldChecksOf,
  type UnknownRecord,
  type ValueCheck,
} from '@/basics/readers'
import { isBattleReady } from '@/w40k/data/missions'
import { commonUnitFields } from '@/w40k/lists/armyAsList'
import type { SharedArmy, SharedArmyUnit } from '@/w40k/lists/armyRecord'
import { forceCrusadePoints } from '@/w40k/lists/crusade/cards'
import { isKotc } from '@/w40k/lists/formats/kotc'
import { isPatrol } from '@/w40k/lists/formats/patrolLists'
import { PATROL_TYPE } from '@/w40k/lists/formats/patrols'
import { rosterPoints, unitPointsInRoster } from '@/w40k/lists/loadout/points'
import { asEdition, asUnitComp } from '@/w40k/lists/readers'
import type { Roster, RosterUnit } from '@/w40k/lists/records'

/**
 * Written into each army and compared strictly when one is read: another `app`, or a `v` of '1'
 * instead of 1, makes the reader return null.
 */
const MARKER = { app: 'quorvel', v: 1 } as const

// ---- Converting a list into a `SharedArmy` ----

export function rosterToShared(
  roster: Roster,
  displayName?: string | null,
  accent?: string | null,
): SharedArmy {
  // Points are computed here, while the full roster is at hand. They stay correct for the receiver
  // even when the QR text drops the loadout they were based on.
  const sharedUnit = (unit: RosterUnit) =>
    exhaustiveRecord<SharedArmyUnit>({
      name: unit.name,
      points: unitPointsInRoster(roster, unit),
      uid: unit.uid,
      unitId: unit.unitId,
      tierIndex: unit.tierIndex,
      ...commonUnitFields(unit),
    })
  const isCrusade = Boolean(roster.crusade || roster.crusadeArmyOf)
  // The three fields omitted from the type are not set by this conversion, though `ARMY_CHECKS`
  // still accepts them in a record that has them. An empty `displayName` or `accent` counts as
  // none.
  return exhaustiveRecord<Omit<SharedArmy, 'editedAt' | 'attachmentsUnknown' | 'keepOffArchive'>>({
    ...MARKER,
    displayName: displayName || undefined,
    accent: accent || undefined,
    name: roster.name,
    listId: roster.id,
    order: roster.unitOrder,
    faction: roster.factionId,
    factionName: roster.factionName,
    edition: roster.edition,
    points: rosterPoints(roster),
    limit: roster.pointsLimit,
    gameType: isKotc(roster) ? 'kotc' : isPatrol(roster) ? PATROL_TYPE : undefined,
    patrolId: isPatrol(roster) ? roster.patrolId : undefined,
    detachments: roster.detachmentNames,
    disposition: roster.disposition,
    battleReady: isBattleReady(roster.battleReady),
    crusade: isCrusade ? { points: forceCrusadePoints(roster.units) } : undefined,
    units: roster.units.map(sharedUnit),
  })
}

// ---- QR payloads ----

/** The army as text. Leaves out some details of its units, so that it fits into a QR code. */
export function encodeArmy(army: SharedArmy): string {
  // The four named fields are taken out and the rest is kept. The reader treats them as optional,
  // so the shortened units still pass its checks.
  const units = army.units.map(({ comp, wargear, enhancementDetachment, crusade, ...unit }) => unit)
  return JSON.stringify({ ...army, units })
}

const isText: ValueCheck = (value) => typeof value === 'string'
const isNumber: ValueCheck = (value) => typeof value === 'number'
const isFlag: ValueCheck = (value) => typeof value === 'boolean'
const isTexts: ValueCheck = (value) => asTexts(value) !== undefined
const isCard: ValueCheck = (value) => asRecord(value) !== undefined
const isWargear: ValueCheck = (value) =>
  Array.isArray(value) &&
  value.every((item) => isText(asRecord(item)?.name) && asWholeNumber(asRecord(item)?.points) !== undefined)

/**
 * The marker, `faction` and `units` are missing here because `readSharedArmy` checks them itself.
 * It also checks `name` there, since `passes` would let a missing name through.
 */
const ARMY_CHECKS: FieldChecksOf<Omit<SharedArmy, 'app' | 'v' | 'faction' | 'units'>> = {
  displayName: isText,
  accent: isText,
  name: isText,
  listId: isText,
  editedAt: isText,
  order: isTexts,
  factionName: isText,
  // An empty edition is accepted as well as a known one; other values reject the army.
  edition: (value) => value === '' || asEdition(value) !== undefined,
  points: isNumber,
  limit: isNumber,
  gameType: isText,
  patrolId: isText,
  detachments: isTexts,
  disposition: isText,
  battleReady: isFlag,
  // A Crusade record without numeric `points` fails: `{}` gives undefined, which is not a number.
  crusade: (value) => isNumber(asRecord(value)?.points),
  attachmentsUnknown: isFlag,
  keepOffArchive: isFlag,
}

const UNIT_CHECKS: FieldChecksOf<SharedArmyUnit> = {
  name: isText,
  points: isNumber,
  uid: isText,
  unitId: isText,
  alliedFactionId: isText,
  tierIndex: (value) => asWholeNumber(value) !== undefined,
  enhancementName: isText,
  enhancementDetachment: isText,
  upgradeName: isText,
  warlord: isFlag,
  attachedToUid: isText,
  comp: (value) => asUnitComp(value) !== undefined,
  wargear: isWargear,
  keywordChoice: isText,
  characterUpgrade: isFlag,
  crusade: isCard,
}

/** Fields may be missing or unknown, but a known one must have the right type. */
const passes = (record: UnknownRecord, checks: Readonly<Record<string, ValueCheck>>): boolean =>
  Object.entries(checks).every(([field, is]) => record[field] == null || is(record[field]))

/**
 * Broken JSON and JSON that is not a record both end as undefined, so the decoders need no error
 * handling of their own.
 */
function parsed(text: string): UnknownRecord | undefined {
  try {
    return asRecord(JSON.parse(text))
  } catch {
    return undefined
  }
}

/** Defaults for an army of which little more than the name is known. */
const UNNAMED = { factionName: '', points: 0, limit: 0, detachments: [] }

/**
 * Drops null fields before the record is spread over defaults. Otherwise `detachments: null` would
 * pass the checks and then overwrite the default empty list.
 */
const stated = (record: UnknownRecord): UnknownRecord =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value != null))

/** Reads an army from another phone. Null if any part of it is invalid. */
export function readSharedArmy(value: unknown): SharedArmy | null {
  const army = asRecord(value)
  if (army?.app !== MARKER.app || army.v !== MARKER.v) return null
  if (!isText(army.faction) || !isText(army.name) || !Array.isArray(army.units)) return null
  // An invalid unit adds nothing to the result instead of failing at once. The length comparison
  // below notices the gap: three units with one null leave two, and 2 < 3 rejects the army.
  const units = army.units.flatMap((unit: unknown) => {
    const record = asRecord(unit)
    return record && isText(record.name) && passes(record, UNIT_CHECKS)
      ? { points: 0, ...stated(record) }
      : []
  })
  if (units.length < army.units.length || !passes(army, ARMY_CHECKS)) return null
  // The order of the spreads matters: stated fields override the defaults, and the checked units
  // with their default points replace the raw ones.
  return { ...UNNAMED, ...stated(army), units } as unknown as SharedArmy
}

export const decodeArmy = (text: string): SharedArmy | null => readSharedArmy(parsed(text))

export const encodeRoom = (code: string): string => JSON.stringify({ app: MARKER.app, room: code })

/**
 * Compares the app but not the version, because `encodeRoom` writes none. An army payload gives
 * null here since it has no `room` text.
 */
export function decodeRoom(text: string): string | null {
  const payload = parsed(text)
  return payload?.app === MARKER.app && typeof payload.room === 'string' ? payload.room : null
}
