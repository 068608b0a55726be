import type { PulledRow, SyncedItem, VersionRow } from './records'
import { itemJson, readArray } from './savedItems'
import { instantOf } from './times'

/** The version of an item that the cloud holds, as far as this device knows. */
export interface SeenVersion {
  /** The last version that both the device and the cloud were known to hold. */
  version?: string
  /** The `fingerprintOf` of a version that this device has sent without getting an answer yet; it may have arrived. */
  sent?: string
}

/** Identifies a version by its time and content, since two devices can make different versions with the same time. */
export const fingerprintOf = (item: object): string => `${(item as SyncedItem).updatedAt}#${checksumOf(item)}`

function checksumOf(item: object): number {
  let sum = 0
  for (const character of itemJson(item)) sum = (Math.imul(sum, 31) + character.charCodeAt(0)) | 0
  return sum
}

/**
 * The id for a version kept as a separate copy: the same on every device and in every window, so that only one copy is
 * made.
 */
export const conflictCopyId = (item: SyncedItem): string =>
  `${item.id}-${(instantOf(item.updatedAt) || 0).toString(36)}${(checksumOf(item) >>> 0).toString(36)}`

/**
 * Whether `id` belongs to the separate copy that was made of this version after a conflict. Also accepts the shorter
 * ids of older app versions, which are the beginning of today's.
 */
export const isConflictCopyId = (id: string, item: SyncedItem): boolean =>
  id.startsWith(`${item.id}-`) && conflictCopyId(item).startsWith(id)

/** Whether an item is a separately kept version of the other one. */
export const isConflictCopyOf = (item: SyncedItem, other: SyncedItem): boolean =>
  item.id.startsWith(`${other.id}-`)

/** Keyed by item id. */
export type SeenVersions = ReadonlyMap<string, SeenVersion>

const isTime = (value: unknown) => value === undefined || typeof value === 'string'

function isEntry(value: unknown): value is [string, SeenVersion] {
  if (!Array.isArray(value) || typeof value[0] !== 'string') return false
  const { version, sent } = Object(value[1])
  return isTime(version) && isTime(sent)
}

export const readSeenVersions = (text: string | null | undefined): SeenVersions =>
  new Map(readArray(text).filter(isEntry))

export const serializeSeenVersions = (seen: SeenVersions): string => JSON.stringify([...seen])

/** Records which version of each item the cloud holds. An entry older than the recorded one is ignored. */
export function withSeenVersions(
  seen: SeenVersions,
  more: readonly (readonly [id: string, SeenVersion])[],
): SeenVersions {
  const news = more.filter(([id, { version }]) => !(instantOf(seen.get(id)?.version) > instantOf(version)))
  return news.length ? new Map([...seen, ...news]) : seen
}

export const isSameTime = (a: string | undefined, b: string | undefined): boolean =>
  a === b || instantOf(a) === instantOf(b)

/** The items changed since the last sync, and the `outdated` ones, whose newest version the cloud may have lost. */
export function unsentItems<T extends SyncedItem>(
  items: readonly T[],
  seen: SeenVersions,
  outdated: ReadonlySet<string> = new Set(),
): T[] {
  return items.filter(({ id, updatedAt }) => {
    const known = seen.get(id)?.version
    if (known === undefined || outdated.has(id)) return true
    return updatedAt !== known && !(instantOf(updatedAt) <= instantOf(known))
  })
}

/** The full row for a version, if the device already holds exactly that version. */
export type LocalRowFinder = (version: VersionRow) => PulledRow | undefined

/**
 * Finds the rows that needn't be downloaded: deletions of items that this device doesn't have, and versions that it
 * holds and has already seen in the cloud. Comparing times alone isn't enough, since two devices can make different
 * versions at the same time.
 */
export function createLocalRowFinder(items: readonly SyncedItem[], seen: SeenVersions): LocalRowFinder {
  const here = new Map(items.map((item) => [item.id, item]))
  return (row) => {
    const item = here.get(row.id)
    if (row.deleted) return item ? undefined : { ...row, data: {} }
    const isSame =
      isSameTime(item?.updatedAt, row.updated_at) && isSameTime(seen.get(row.id)?.version, row.updated_at)
    return item && isSame ? { ...row, data: item } : undefined
  }
}
