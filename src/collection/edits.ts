import { withFields } from '@/basics/fields'
import { cutText } from '@/i18n/cutText'
import { toWholeCount, unitBreakdown } from './counting'
import {
  type Collection,
  type CollectionEntry,
  type CollectionTarget,
  editionOf,
  entryFor,
  HH3,
  type HobbyProgress,
  LABEL_MAX,
  type UnitMakeup,
  wishFor,
} from './records'

// All edits of a collection, as pure functions. An edit that changes nothing returns the same object.

// ---- Cleaning values ----

/** Collapses white space, and cuts the text to the allowed length. */
export const cleanText = (value: unknown, longest: number): string =>
  typeof value === 'string' ? cutText(value.replace(/\s+/g, ' ').trim(), longest).trim() : ''

export const cleanLabel = (value: unknown): string | undefined => cleanText(value, LABEL_MAX) || undefined

export function cleanAlsoAs(unitId: string, value: unknown): string[] | undefined {
  if (!Array.isArray(value)) return undefined
  const ids = value.filter((id): id is string => typeof id === 'string' && id !== '' && id !== unitId)
  return ids.length ? [...new Set(ids)] : undefined
}

export function cleanMakeup(value: unknown): UnitMakeup | undefined {
  if (!value || typeof value !== 'object' || Array.isArray(value)) return undefined
  const rows = Object.entries(value).filter(([model, count]) => model && Number.isFinite(count))
  return rows.length
    ? Object.fromEntries(rows.map(([model, count]) => [model, toWholeCount(count)]))
    : undefined
}

/** Caps the painted and built counts at the number of models; undefined if there are no models or no progress. */
export function clampHobby(
  models: number,
  hobby: Partial<HobbyProgress> | undefined,
): HobbyProgress | undefined {
  if (!hobby || models <= 0) return undefined
  const painted = Math.min(models, toWholeCount(hobby.painted))
  return { built: Math.min(models - painted, toWholeCount(hobby.built)), painted }
}

// ---- Edits ----

/** Replaces the previous version of the entry, or adds it at the end. */
export function withEntry(collection: Collection, entry: CollectionEntry): Collection {
  const before = entryFor(collection, entry)
  const entries = before
    ? collection.entries.map((other) => (other === before ? entry : other))
    : [...collection.entries, entry]
  return { ...collection, entries, updatedAt: entry.updatedAt }
}

/**
 * If a lowered count is corrected within this time, the painting progress comes back; later, the models count as
 * different ones.
 */
const SLIP_MS = 3_600_000

/** The painting progress that fits a new count, and a backup of the old progress if the count cuts it down. */
function recountedHobby(models: number, before: Partial<CollectionEntry> = {}, now: string) {
  const cut = before.hobbyBefore
  const isFresh = cut && Date.parse(now) - Date.parse(cut.cutAt) < SLIP_MS
  const whole = isFresh ? cut : before.hobby
  const hobby = clampHobby(models, whole)
  const isWhole = hobby?.painted === whole?.painted && hobby?.built === whole?.built
  return { hobby, hobbyBefore: whole && !isWhole ? { ...whole, cutAt: now } : undefined }
}

/** The entry with a new count. Fields that describe the old count, such as `units`, are dropped. */
const recounted = (
  target: CollectionTarget,
  before: CollectionEntry | undefined,
  counts: Pick<CollectionEntry, 'models' | 'makeup'>,
  updatedAt: string,
): CollectionEntry =>
  withFields<CollectionEntry>({
    factionId: target.factionId,
    unitId: before?.unitId ?? target.unitId,
    name: target.name || before?.name || target.unitId,
    edition: editionOf(target) === HH3 ? HH3 : undefined,
    ...counts,
    ...recountedHobby(counts.models, before, updatedAt),
    want: before?.want,
    alsoAs: before?.alsoAs,
    label: before?.label,
    updatedAt,
  })

export function setModels(
  collection: Collection,
  target: CollectionTarget,
  count: number,
  updatedAt: string,
): Collection {
  const before = entryFor(collection, target)
  const models = toWholeCount(count)
  if (models === (before?.models ?? 0)) return collection
  return withEntry(collection, recounted(target, before, { models }, updatedAt))
}

const sameCounts = (one: object = {}, other: object = {}): boolean => {
  const [a, b] = [one, other].map((counts) => new Map(Object.entries(counts)))
  return [...a!.keys(), ...b!.keys()].every((key) => (a!.get(key) ?? 0) === (b!.get(key) ?? 0))
}

/** Sets the number of each model, and with it the entry's total. */
export function setMakeup(
  collection: Collection,
  target: CollectionTarget,
  makeup: UnitMakeup,
  updatedAt: string,
): Collection {
  const before = entryFor(collection, target)
  const clean = cleanMakeup(makeup)
  const models = Object.values(clean ?? {}).reduce((sum, count) => sum + count, 0)
  const kept = models > 0 ? clean : undefined
  const same = Boolean(kept) === Boolean(before?.makeup) && sameCounts(kept, before?.makeup)
  if (models === (before?.models ?? 0) && same) return collection
  return withEntry(collection, recounted(target, before, { models, makeup: kept }, updatedAt))
}

/** Sets the number of units of one size. Units of other sizes stay. */
export function setUnitsOfSize(
  collection: Collection,
  target: CollectionTarget,
  { sizes, size, count }: { sizes: readonly number[]; size: number; count: number },
  updatedAt: string,
): Collection {
  const before = entryFor(collection, target)
  const { bySize, loose } = unitBreakdown(before?.models ?? 0, sizes, before?.units)
  const rows = bySize.map((row) => (row.size === size ? { size, units: toWholeCount(count) } : row))
  const models = rows.reduce((sum, row) => sum + row.size * row.units, loose)
  const changed = setModels(collection, target, models, updatedAt)
  if (changed === collection) return collection
  const units = rows.filter((row) => row.units > 0).map((row) => [row.size, row.units])
  return withEntry(changed, { ...entryFor(changed, target)!, units: Object.fromEntries(units) })
}

export function setWant(
  collection: Collection,
  target: CollectionTarget,
  count: number,
  updatedAt: string,
): Collection {
  const before = wishFor(collection, target)
  const want = toWholeCount(count)
  if (want === (before?.want ?? 0)) return collection
  const base = before ?? recounted(target, undefined, { models: 0 }, updatedAt)
  const changed = withEntry(collection, withFields(base, { want: want || undefined, updatedAt }))
  // Also clear wishes that are stored under other ids of the datasheet.
  return want ? changed : setWant(changed, target, 0, updatedAt)
}

/** Adds the wished models to the shelf, and clears the wish. */
export function fulfilWish(collection: Collection, target: CollectionTarget, updatedAt: string): Collection {
  const entry = entryFor(collection, target)
  if (!entry?.want) return collection
  return setWant(setModels(collection, target, entry.models + entry.want, updatedAt), target, 0, updatedAt)
}

/** Sets how many of a unit's models are built and painted. Undefined ends the tracking. */
export function setHobby(
  collection: Collection,
  target: CollectionTarget,
  hobby: HobbyProgress | undefined,
  updatedAt: string,
): Collection {
  const entry = entryFor(collection, target)
  if (!entry?.models) return collection
  const next = clampHobby(entry.models, hobby)
  const { hobby: before } = entry
  if (next?.built === before?.built && next?.painted === before?.painted) return collection
  return withEntry(collection, withFields(entry, { hobby: next, hobbyBefore: undefined, updatedAt }))
}

export function setAlsoAs(
  collection: Collection,
  target: CollectionTarget,
  ids: readonly string[],
  updatedAt: string,
): Collection {
  const entry = entryFor(collection, target)
  const alsoAs = cleanAlsoAs(target.unitId, ids)
  if (!entry || (alsoAs ?? []).join() === (entry.alsoAs ?? []).join()) return collection
  return withEntry(collection, withFields(entry, { alsoAs, updatedAt }))
}

export function setLabel(
  collection: Collection,
  target: CollectionTarget,
  text: string,
  updatedAt: string,
): Collection {
  const entry = entryFor(collection, target)
  const label = cleanLabel(text)
  if (!entry || label === entry.label) return collection
  return withEntry(collection, withFields(entry, { label, updatedAt }))
}

/** Removes the models from the shelf, but keeps the entry's `want`, `alsoAs` and `label`. */
export function removeEntry(collection: Collection, target: CollectionTarget, updatedAt: string): Collection {
  return setModels(collection, { ...target, name: entryFor(collection, target)?.name }, 0, updatedAt)
}
