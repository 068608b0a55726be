/*
 * Turns a stored or received value of unknown shape into a force, working from the outside in: the
 * force's own fields, then its detachments, then the fills of each and their configs. Tables of
 * field rules describe the plain fields, while the reader functions handle identity fields and
 * nested lists, which need more than a check of one field. Each level passes its input object on
 * when nothing below it changed, so a sound force keeps its identity all the way up.
 */
import {
  asRecord,
  asText,
  isMapOf,
  isNumber,
  isPairOf,
  isText,
  isTexts,
  optional,
  rowOf,
  type UnknownRecord,
} from '@/basics/readers'
import {
  type FieldRulesOf,
  isOneOf,
  LONG_AGO,
  optionalField,
  repairedEntries,
  repairedRecord,
  requiredField,
} from '@/basics/repaired'
import type { ItemKind } from '@/sync/itemKind'
import { HH3_ALLEGIANCES, HH3_RITE_PACKAGES } from '../data/records'
import { USUAL_POINTS_LIMIT } from './force'
import type {
  HH3Detachment,
  HH3DoublesPartner,
  HH3Fill,
  HH3FillConfig,
  HH3Roster,
  HH3SubFactions,
  HH3SwornOaths,
} from './records'

// Checks every force that comes from the device's store or from another phone. Returns the same object if nothing had
// to be repaired.

const isCounts = isMapOf((count): count is number => isNumber(count))

/**
 * An upgrade can only be stored as `true`. Code that lists a unit's upgrades goes by the keys
 * alone, so a name stored with `false` would still count as picked.
 */
const CONFIG: FieldRulesOf<HH3FillConfig> = {
  modelCounts: optionalField(isCounts),
  choices: optionalField(isMapOf(isCounts)),
  upgrades: optionalField(isMapOf((on): on is true => on === true)),
  subCounts: optionalField(isCounts),
}

/**
 * The four keys named in the type have no rule here: `readFill` checks the two ids and the config,
 * and `slotKey` is handed to `repairedEntries`.
 */
const FILL: FieldRulesOf<HH3Fill, 'slotKey' | 'factionId' | 'unitId' | 'config'> = {
  role: requiredField(isText, ''),
  prime: requiredField((value) => typeof value === 'boolean', false),
  notes: optionalField(isText),
  advantage: optionalField(isText),
  advantageRole: optionalField(isText),
}

function readFill(record: UnknownRecord): UnknownRecord | undefined {
  // Without both ids the unit can't be looked up and no default could stand in, so an empty or
  // missing id gives no fill.
  if (!asText(record.factionId) || !asText(record.unitId)) return
  const fill = repairedRecord(record, FILL)
  if (fill.config === undefined) return fill
  // A config that isn't a record, such as the number 5, is replaced by an empty one, so the fill
  // keeps its unit but loses its options.
  const config = repairedRecord(asRecord(fill.config) ?? {}, CONFIG)
  return config === fill.config ? fill : { ...fill, config }
}

const OATHS: FieldRulesOf<HH3SwornOaths> = {
  oaths: optionalField(isTexts),
  oathLegion: optionalField(isText),
  oathChoices: optionalField(isMapOf((choice): choice is string => isText(choice))),
}

const SUB_FACTIONS: FieldRulesOf<HH3SubFactions> = {
  subFaction: optionalField(isText),
  secondSubFaction: optionalField(isText),
}

const DETACHMENT: FieldRulesOf<HH3Detachment, 'key' | 'defId' | 'fills'> = {
  ...OATHS,
  ...SUB_FACTIONS,
  legion: optionalField(isText),
  linkedTo: optionalField(isText),
  ritePackage: optionalField(isOneOf(...HH3_RITE_PACKAGES)),
}

function readDetachment(record: UnknownRecord): UnknownRecord | undefined {
  if (!asText(record.defId)) return
  const detachment = repairedRecord(record, DETACHMENT)
  const fills = repairedEntries(detachment.fills, 'slotKey', readFill)
  // Copies the detachment only if its list of fills changed; comparing by identity is enough
  // because unchanged lists come back as they were.
  return fills === detachment.fills ? detachment : { ...detachment, fills }
}

export const isHH3DoublesPartner = rowOf<HH3DoublesPartner>({ name: isText, legion: optional(isText) })

/**
 * `partners` must be a full pair, since the rule conditions read `partners[1].legion` without
 * checking that the second entry exists.
 */
const FORCE: FieldRulesOf<HH3Roster, 'id' | 'detachments'> = {
  ...OATHS,
  ...SUB_FACTIONS,
  name: requiredField(isText, ''),
  edition: requiredField(isOneOf('hh3'), 'hh3'),
  legion: optionalField(isText),
  allegiance: requiredField(isOneOf(...HH3_ALLEGIANCES), 'traitor'),
  pointsLimit: requiredField(isNumber, USUAL_POINTS_LIMIT),
  designation: optionalField(isText),
  ritePackage: optionalField(isOneOf(...HH3_RITE_PACKAGES)),
  partners: optionalField(isPairOf(isHH3DoublesPartner)),
  locked: optionalField(isOneOf(true)),
  createdAt: requiredField(isText, LONG_AGO),
  updatedAt: requiredField(isText, LONG_AGO),
  editedAt: optionalField(isText),
}

export function readForce(value: unknown): HH3Roster | undefined {
  const record = asRecord(value)
  // The id is the one field of a force that can't be defaulted, so a value without it is rejected
  // whole.
  if (!record || !asText(record.id)) return
  const force = repairedRecord(record, FORCE)
  const detachments = repairedEntries(force.detachments, 'key', readDetachment)
  return (detachments === force.detachments ? force : { ...force, detachments }) as unknown as HH3Roster
}

/** Forces belong to the device, whoever is signed in. */
export const FORCE_ITEM_KIND: ItemKind<HH3Roster, 'active'> = {
  name: 'quorvel.hh3rosters',
  read: readForce,
  keys: () => ({ items: 'quorvel.hh3rosters.v1', extras: { active: 'quorvel.hh3rosters.active.v1' } }),
}
