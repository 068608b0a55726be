/*
 * Packs a force into one line of text and turns such a line back into a force. Writing shortens
 * the field names, drops empty fields, and then compresses the JSON and encodes it as base64
 * behind a fixed prefix. Reading takes two steps: `decodeHH3Share` unpacks the text and checks its
 * rough form, and `hh3ShareToImport` checks the rest against the data and collects messages about
 * what had to go. The short keys are a contract between both halves, so a key changed in one must
 * change in the other, and codes already sent stop being read correctly.
 */
import { deflateSync, strToU8 } from 'fflate'
import { fromBase64, toBase64 } from '@/basics/base64'
import { exhaustiveRecord, unlessEmpty } from '@/basics/fields'
import { inflateText } from '@/basics/inflate'
import {
  asRecord,
  asText,
  asWholeNumber,
  isRecord,
  isTexts,
  type UncheckedFields,
  type UnknownRecord,
} from '@/basics/readers'
import { repairedMap } from '@/basics/repaired'
import { tr } from '@/i18n/tr'
import type { HH3Data } from '../data/records'
import { newForceId, USUAL_POINTS_LIMIT } from '../lists/force'
import { migrateNames } from '../lists/nameChanges'
import { defByKind, detachmentDef, unitById } from '../lists/pack'
import {
  type HH3Detachment,
  type HH3Fill,
  type HH3FillConfig,
  type HH3Roster,
  type HH3SwornOaths,
  PRIMARY_DETACHMENT_KEY,
  WARLORD_DETACHMENT_KEY,
} from '../lists/records'
import { readForce } from '../lists/savedForces'
import { rescueSlots } from '../lists/slotRescue'

// A whole force as one line of text, for a QR code or a message. Leaves out what belongs to this copy only, such as its
// id, times and notes.

export const HH3_SHARE_MAGIC = 'QVH1'
/** The longest code that is drawn as a QR code. */
export const HH3_SHARE_MAX = 2331
/**
 * Limit for the unpacked JSON, passed to `inflateText`. A short code can unpack to a very long
 * text, so the length of the code itself is no bound.
 */
const MOST_BYTES = 524_288

/** An imported force, and the problems found while reading it. */
export interface ImportedForce {
  roster: HH3Roster
  issues: readonly string[]
}

/* ---- Writing ---- */

const swornCode = ({ oaths, oathLegion, oathChoices }: HH3SwornOaths) => ({
  o: unlessEmpty(oaths),
  ol: oathLegion || undefined,
  oc: unlessEmpty(oathChoices),
})

/**
 * A configuration whose maps are all empty counts as none: `{ choices: {} }` is not written. If
 * one map has an entry, the whole configuration is written as it stands.
 */
const configCode = (config: HH3FillConfig | undefined) =>
  config && Object.values(config).some(unlessEmpty) ? config : undefined

/**
 * The unit is named by faction and unit id together, and reading needs both. Notes are not taken
 * over from the fill.
 */
const fillCode = ({
  slotKey,
  role,
  prime,
  factionId,
  unitId,
  config,
  advantage,
  advantageRole,
}: HH3Fill) => ({
  s: slotKey,
  r: role,
  p: prime ? 1 : undefined,
  f: factionId,
  u: unitId,
  c: configCode(config),
  a: advantage || undefined,
  ar: advantageRole || undefined,
})

/**
 * The key is written because another detachment's `t` may point to it; with new keys on import,
 * the link between an ally and its dependent detachment would be lost.
 */
const detachmentCode = (detachment: HH3Detachment) => ({
  k: detachment.key,
  i: detachment.defId,
  l: detachment.legion || undefined,
  t: detachment.linkedTo || undefined,
  sf: detachment.subFaction || undefined,
  s2: detachment.secondSubFaction || undefined,
  ...swornCode(detachment),
  f: detachment.fills.map(fillCode),
})

export function encodeHH3Share(force: HH3Roster): string {
  // Undefined fields aren't written.
  const record = {
    n: force.name,
    l: force.legion || undefined,
    a: force.allegiance === 'loyalist' ? 'l' : 't',
    p: force.pointsLimit,
    dg: force.designation || undefined,
    sf: force.subFaction || undefined,
    s2: force.secondSubFaction || undefined,
    rp: force.ritePackage === 'hereticus' ? 'hereticus' : undefined,
    ...swornCode(force),
    d: force.detachments.map(detachmentCode),
  }
  // The prefix stays outside the compressed part, so a reader can tell a foreign text before
  // unpacking anything.
  return HH3_SHARE_MAGIC + toBase64(deflateSync(strToU8(JSON.stringify(record)), { level: 9 }))
}

/* ---- Reading ---- */

/** A decoded force. Only its name and the form of its detachments have been checked. */
export interface SharedForce extends UnknownRecord {
  n: string
  d: (UnknownRecord & { i: string; f: unknown[] })[]
}

/**
 * Checks just what the import relies on without a further look: `i` to find the definition and `f`
 * to go through the fills.
 */
const isDetachment = (value: unknown) => {
  const record = asRecord(value)
  return typeof record?.i === 'string' && Array.isArray(record.f)
}

/** Decodes a shared force; undefined for any other text. Ignores spaces and line breaks within the code. */
export function decodeHH3Share(value: unknown): SharedForce | undefined {
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text.startsWith(HH3_SHARE_MAGIC)) return
  try {
    const json = inflateText(fromBase64(text.slice(HH3_SHARE_MAGIC.length)), MOST_BYTES)
    // If there is no unpacked text, parsing `'null'` gives a value that is no record, and the code
    // is rejected by the check below.
    const record = asRecord(JSON.parse(json ?? 'null'))
    // One malformed detachment rejects the whole code, whereas a malformed fill inside a sound
    // detachment is dealt with later, on its own.
    const sound = typeof record?.n === 'string' && Array.isArray(record.d) && record.d.every(isDetachment)
    return sound ? (record as SharedForce) : undefined
  } catch {
    // Broken base64, compressed data or JSON may throw; to the caller this is the same as a text
    // that is no code.
    return undefined
  }
}

/**
 * Compares with undefined because 0 is a valid count, as for a model of which the unit has none.
 */
const isCount = (value: unknown) => asWholeNumber(value) !== undefined

/** The valid parts of a configuration. */
function readConfig(value: unknown): UncheckedFields<HH3FillConfig> | undefined {
  const config = asRecord(value)
  if (!config) return
  const { modelCounts, choices, upgrades, subCounts } = config
  // Choices are nested, a map of counts for each group, so they are repaired twice: first groups
  // that aren't maps are dropped, then single counts that aren't whole numbers.
  const picks = Object.entries(repairedMap(choices, isRecord)).map(([key, counts]) => [
    key,
    repairedMap(counts, isCount),
  ])
  // A map that is missing stays missing, but one that is present and unusable becomes empty:
  // `modelCounts: 7` gives `{}`.
  return exhaustiveRecord<UncheckedFields<HH3FillConfig>>({
    modelCounts: modelCounts && repairedMap(modelCounts, isCount),
    choices: choices && Object.fromEntries(picks),
    upgrades: upgrades && repairedMap(upgrades, (on) => on === true),
    subCounts: subCounts && repairedMap(subCounts, isCount),
  })
}

const readSworn = ({ o, ol, oc }: UnknownRecord): UncheckedFields<HH3SwornOaths> => ({
  oaths: isTexts(o) && o.length ? o : undefined,
  oathLegion: asText(ol),
  oathChoices: unlessEmpty(repairedMap(oc, (choice) => typeof choice === 'string')),
})

/** Makes a new force from a shared one, and leaves out what the data lacks. */
export function hh3ShareToImport(data: HH3Data, shared: SharedForce): ImportedForce {
  // Filled by `readFill` while the detachments are being read, so it is complete only once the
  // force below has been built.
  const lost: string[] = []
  const readFill = (value: unknown): UncheckedFields<HH3Fill>[] => {
    const record = asRecord(value)
    const [factionId, unitId] = [asText(record?.f), asText(record?.u)]
    // A fill without both ids can't be named in a message, so it is dropped silently. One whose
    // ids are readable but unknown to the data is reported.
    if (!record || !factionId || !unitId) return []
    if (!unitById(data, factionId, unitId)) {
      lost.push(tr('{unitId} is not in this version of the datasheets and was left out.', { unitId }))
      return []
    }
    return [
      exhaustiveRecord<UncheckedFields<HH3Fill>>({
        slotKey: record.s,
        role: record.r,
        prime: !!record.p,
        factionId,
        unitId,
        config: readConfig(record.c),
        notes: undefined,
        advantage: asText(record.a),
        advantageRole: asText(record.ar),
      }),
    ]
  }
  const readDetachment = (record: SharedForce['d'][number]) =>
    exhaustiveRecord<UncheckedFields<HH3Detachment>>({
      key: record.k,
      defId: record.i,
      legion: asText(record.l),
      linkedTo: asText(record.t),
      ritePackage: undefined,
      subFaction: asText(record.sf),
      secondSubFaction: asText(record.s2),
      ...readSworn(record),
      fills: record.f.flatMap(readFill),
    })

  // Fills of an unknown detachment are never read, so its units go with it and cause no messages
  // of their own.
  const known = shared.d.filter(({ i }) => detachmentDef(data, i))
  const unknown = shared.d.filter((record) => !known.includes(record))
  const now = new Date().toISOString()
  // Id and times are new, so importing the same code twice gives two separate forces. A points
  // limit that is missing, unreadable or 0 becomes the usual one, and any allegiance but `l` is
  // read as traitor.
  const force = readForce(
    exhaustiveRecord<UncheckedFields<HH3Roster>>({
      id: newForceId(),
      name: shared.n || tr('Imported force'),
      edition: 'hh3',
      allegiance: shared.a === 'l' ? 'loyalist' : 'traitor',
      pointsLimit: asWholeNumber(shared.p) || USUAL_POINTS_LIMIT,
      createdAt: now,
      updatedAt: now,
      editedAt: undefined,
      locked: undefined,
      partners: undefined,
      legion: asText(shared.l),
      designation: asText(shared.dg),
      subFaction: asText(shared.sf),
      secondSubFaction: asText(shared.s2),
      ritePackage: shared.rp,
      ...readSworn(shared),
      detachments: known.map(readDetachment),
    }),
  )!
  // The fixed detachments are added first, so that the slot rescue and the name changes work on a
  // force that already has them.
  const roster = migrateNames(data, rescueSlots(data, withFixedDetachments(data, force)))
  const leftOut = unknown.map(({ i: defId }) =>
    tr('A detachment this version of the datasheets does not have ({defId}) was left out.', { defId }),
  )
  return { roster, issues: [...leftOut, ...lost] }
}

/** Adds the primary and the warlord detachment if they are missing. */
function withFixedDetachments(data: HH3Data, force: HH3Roster): HH3Roster {
  const missing = ([PRIMARY_DETACHMENT_KEY, WARLORD_DETACHMENT_KEY] as const).flatMap(
    (key): HH3Detachment[] => {
      // A detachment that is present is left alone. If the data has no definition of the kind for
      // this legion, none is added, so the result may still lack one.
      const def = force.detachments.some((detachment) => detachment.key === key)
        ? undefined
        : defByKind(data, key, force.legion)
      return def ? [{ key, defId: def.id, fills: [] }] : []
    },
  )
  return missing.length ? { ...force, detachments: [...missing, ...force.detachments] } : force
}
