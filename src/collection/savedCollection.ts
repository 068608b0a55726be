import { exhaustiveRecord, withFields } from '@/basics/fields'
import { asRecord, asText } from '@/basics/readers'
import { itemJson, serializeItems } from '@/sync/savedItems'
import { isSameTime } from '@/sync/seen'
import { instantOf } from '@/sync/times'
import { type CountableUnit, fixedCopySize, toWholeCount } from './counting'
import { clampHobby, cleanAlsoAs, cleanLabel, cleanMakeup } from './edits'
import {
  COLLECTION_V,
  type Collection,
  type CollectionEntry,
  EMPTY_COLLECTION,
  entryKey,
  HH3,
  type HobbyProgress,
  shelfFaction,
} from './records'

/** Finds the datasheet of a 40k entry, if it still exists. */
export type FindDatasheet = (factionId: string, unitId: string) => CountableUnit | undefined

function readHobbyBefore(value: unknown): CollectionEntry['hobbyBefore'] {
  const stored = asRecord(value)
  const hobby = clampHobby(Infinity, stored)
  return hobby && { ...hobby, cutAt: asText(stored?.cutAt) ?? '' }
}

/** Reads a stored or received entry; undefined if it isn't one. Keeps fields that this version doesn't know. */
function readEntry(value: unknown): CollectionEntry | undefined {
  const stored = asRecord(value)
  const { factionId, unitId, name } = stored ?? {}
  if (!stored || typeof factionId !== 'string' || typeof unitId !== 'string') return undefined
  if (typeof stored.models !== 'number') return undefined
  const models = toWholeCount(stored.models)
  return exhaustiveRecord<CollectionEntry>({
    ...stored,
    factionId,
    unitId,
    // Keep an empty name, which means that the player has removed a shelf's name.
    name: typeof name === 'string' ? name : unitId,
    edition: stored.edition === HH3 ? HH3 : undefined,
    models,
    units: asRecord(stored.units) as CollectionEntry['units'],
    makeup: cleanMakeup(stored.makeup),
    hobby: clampHobby(models, asRecord(stored.hobby) as Partial<HobbyProgress> | undefined),
    hobbyBefore: readHobbyBefore(stored.hobbyBefore),
    want: toWholeCount(stored.want) || undefined,
    alsoAs: cleanAlsoAs(unitId, stored.alsoAs),
    label: cleanLabel(stored.label),
    updatedAt: asText(stored.updatedAt) ?? '',
  })
}

/** If the times are equal, the greater text counts as newer, so that all devices keep the same version. */
const isNewer = (entry: CollectionEntry, known: CollectionEntry): boolean =>
  isSameTime(entry.updatedAt, known.updatedAt)
    ? itemJson(entry) > itemJson(known)
    : instantOf(entry.updatedAt) > instantOf(known.updatedAt)

/** Merges two versions of a collection by keeping the newer version of each entry. */
export function mergeCollections(mine: Collection, theirs: Collection | null): Collection {
  const merged = new Map(mine.entries.map((entry) => [entryKey(entry), entry]))
  let latest = mine.updatedAt
  let news = false
  for (const entry of theirs?.entries ?? []) {
    const key = entryKey(entry)
    const known = merged.get(key)
    if (known && !isNewer(entry, known)) continue
    merged.set(key, entry)
    news = true
    if (instantOf(entry.updatedAt) > instantOf(latest)) latest = entry.updatedAt
  }
  if (!news) return mine
  const v = Math.max(mine.v ?? 0, theirs?.v ?? 0)
  return withFields<Collection>({
    ...mine,
    entries: [...merged.values()],
    updatedAt: latest,
    v: v || undefined,
  })
}

/** Reads a collection from a stored or received record; undefined if it isn't one. */
export function readCollection(value: unknown): Collection | undefined {
  const stored = asRecord(value)
  if (!Array.isArray(stored?.entries)) return undefined
  const entries = stored.entries.flatMap((entry) => readEntry(entry) ?? [])
  const head = exhaustiveRecord<Collection>({
    entries: [],
    updatedAt: asText(stored.updatedAt) ?? '',
    v: typeof stored.v === 'number' ? stored.v : undefined,
  })
  // Merging keeps only the newest entry for each unit on a shelf.
  return mergeCollections(head, { ...head, entries })
}

/** Reads the collection from a text. `isWhole` is false if some of the text could not be read. */
export function parseCollection(text: string | null): { collection: Collection; isWhole: boolean } {
  if (!text) return { collection: EMPTY_COLLECTION, isWhole: true }
  let stored: unknown
  try {
    stored = JSON.parse(text)
  } catch {
    return { collection: EMPTY_COLLECTION, isWhole: false }
  }
  const collection = readCollection(stored)
  if (!collection) return { collection: EMPTY_COLLECTION, isWhole: false }
  const all = (stored as { entries: unknown[] }).entries
  return { collection, isWhole: all.every((entry) => readEntry(entry)) }
}

/** Caches the text of each entry, so that a change serialises only the entries that it touches. */
export const serializeCollection = ({ entries, ...head }: Collection): string =>
  `{"entries":${serializeItems(entries)},${JSON.stringify(head).slice(1)}`

/** Whether the collection was stored before characters and their companions were counted as one. */
export const needsUpgrade = ({ v = 0 }: Collection): boolean => v < COLLECTION_V

export function upgradedCollection(collection: Collection, datasheet: FindDatasheet): Collection {
  if (!needsUpgrade(collection)) return collection
  const entries = collection.entries.map((entry) => {
    const { models, edition, factionId, unitId } = entry
    const copy = edition || !models ? undefined : fixedCopySize(datasheet(shelfFaction(factionId), unitId))
    return copy ? withFields(entry, { models: Math.ceil(models / copy), units: undefined }) : entry
  })
  return { ...collection, entries, v: COLLECTION_V }
}
