import {
  asRecord,
  asText,
  type Fields,
  isMapOf,
  isNumber,
  isPairOf,
  isText,
  isTexts,
  optional,
  rowOf,
} from '@/basics/readers'
import { entriesOf, LONG_AGO, may, must, oneOf, type RulesOf, repaired } from '@/basics/repaired'
import type { ItemKind } from '@/sync/itemKind'
import { HH3_ALLEGIANCES, HH3_RITE_PACKAGES } from '../data/records'
import { USUAL_POINTS_LIMIT } from './force'
import type {
  HH3Detachment,
  HH3Fill,
  HH3FillConfig,
  HH3Partner,
  HH3Roster,
  HH3SubFactions,
  HH3SwornOaths,
} from './records'

// Checks every force that comes from the device's store or from another phone. Returns the same object if nothing had
// to be repaired.

const isCounts = isMapOf((count): count is number => isNumber(count))

const CONFIG: RulesOf<HH3FillConfig> = {
  modelCounts: may(isCounts),
  choices: may(isMapOf(isCounts)),
  upgrades: may(isMapOf((on): on is true => on === true)),
  subCounts: may(isCounts),
}

const FILL: RulesOf<HH3Fill, 'slotKey' | 'factionId' | 'unitId' | 'config'> = {
  role: must(isText, ''),
  prime: must((value) => typeof value === 'boolean', false),
  notes: may(isText),
  advantage: may(isText),
  advantageRole: may(isText),
}

function readFill(record: Fields): Fields | undefined {
  if (!asText(record.factionId) || !asText(record.unitId)) return
  const fill = repaired(record, FILL)
  if (fill.config === undefined) return fill
  const config = repaired(asRecord(fill.config) ?? {}, CONFIG)
  return config === fill.config ? fill : { ...fill, config }
}

const OATHS: RulesOf<HH3SwornOaths> = {
  oaths: may(isTexts),
  oathLegion: may(isText),
  oathChoices: may(isMapOf((choice): choice is string => isText(choice))),
}

const SUB_FACTIONS: RulesOf<HH3SubFactions> = { subFaction: may(isText), secondSubFaction: may(isText) }

const DETACHMENT: RulesOf<HH3Detachment, 'key' | 'defId' | 'fills'> = {
  ...OATHS,
  ...SUB_FACTIONS,
  legion: may(isText),
  linkedTo: may(isText),
  ritePackage: may(oneOf(...HH3_RITE_PACKAGES)),
}

function readDetachment(record: Fields): Fields | undefined {
  if (!asText(record.defId)) return
  const detachment = repaired(record, DETACHMENT)
  const fills = entriesOf(detachment.fills, 'slotKey', readFill)
  return fills === detachment.fills ? detachment : { ...detachment, fills }
}

export const isPartner = rowOf<HH3Partner>({ name: isText, legion: optional(isText) })

const FORCE: RulesOf<HH3Roster, 'id' | 'detachments'> = {
  ...OATHS,
  ...SUB_FACTIONS,
  name: must(isText, ''),
  edition: must(oneOf('hh3'), 'hh3'),
  legion: may(isText),
  allegiance: must(oneOf(...HH3_ALLEGIANCES), 'traitor'),
  pointsLimit: must(isNumber, USUAL_POINTS_LIMIT),
  designation: may(isText),
  ritePackage: may(oneOf(...HH3_RITE_PACKAGES)),
  partners: may(isPairOf(isPartner)),
  locked: may(oneOf(true)),
  createdAt: must(isText, LONG_AGO),
  updatedAt: must(isText, LONG_AGO),
  editedAt: may(isText),
}

export function readForce(value: unknown): HH3Roster | undefined {
  const record = asRecord(value)
  if (!record || !asText(record.id)) return
  const force = repaired(record, FORCE)
  const detachments = entriesOf(force.detachments, 'key', readDetachment)
  return (detachments === force.detachments ? force : { ...force, detachments }) as unknown as HH3Roster
}

/** Forces belong to the device, whoever is signed in. */
export const FORCE_ITEM_KIND: ItemKind<HH3Roster, 'active'> = {
  name: 'quorvel.hh3rosters',
  read: readForce,
  keys: () => ({ items: 'quorvel.hh3rosters.v1', extras: { active: 'quorvel.hh3rosters.active.v1' } }),
}
