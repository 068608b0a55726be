import type { PulledRow, SyncedItem, VersionRow } from './records'
import { readArray, textOf } from './savedItems'
import { instant } from './times'

/** What the cloud holds of an item, as far as this device knows. */
export interface SeenVersion {
  /** The version that both were last known to hold. */
  version?: string
  /** The `markOf` of a version of this device that was sent, and may have arrived: no answer has come yet. */
  sent?: string
}

/**
 * Tells versions of an item apart that two devices made at one time: where an item's time is ahead of all clocks, the
 * next edit has the same time everywhere.
 */
export const markOf = (item: object): string => `${(item as SyncedItem).updatedAt}#${sumOf(item)}`

function sumOf(item: object): number {
  let sum = 0
  for (const character of textOf(item)) sum = (Math.imul(sum, 31) + character.charCodeAt(0)) | 0
  return sum
}

/** An id for a version that is kept apart: the same on every device and in every window, so that it is there once. */
export const idOfVersion = (item: SyncedItem): string =>
  `${item.id}-${(instant(item.updatedAt) || 0).toString(36)}${(sumOf(item) >>> 0).toString(36)}`

/** Whether a version is kept apart under this id. An earlier app names it by its time alone, with which the id begins. */
export const isIdOfVersion = (id: string, item: SyncedItem): boolean =>
  id.startsWith(`${item.id}-`) && idOfVersion(item).startsWith(id)

/** Whether an item is a version of the other one that was kept apart. */
export const isApartFrom = (item: SyncedItem, other: SyncedItem): boolean =>
  item.id.startsWith(`${other.id}-`)

/** By the ids of the items. */
export type Seen = ReadonlyMap<string, SeenVersion>

const isTime = (value: unknown) => value === undefined || typeof value === 'string'

function isEntry(value: unknown): value is [string, SeenVersion] {
  if (!Array.isArray(value) || typeof value[0] !== 'string') return false
  const { version, sent } = Object(value[1])
  return isTime(version) && isTime(sent)
}

export const readSeen = (text: string | null | undefined): Seen => new Map(readArray(text).filter(isEntry))

export const seenText = (seen: Seen): string => JSON.stringify([...seen])

/** With what else is known of the cloud; an older version than the known one is old news. */
export function withSeen(seen: Seen, more: readonly (readonly [id: string, SeenVersion])[]): Seen {
  const news = more.filter(([id, { version }]) => !(instant(seen.get(id)?.version) > instant(version)))
  return news.length ? new Map([...seen, ...news]) : seen
}

export const sameTime = (a: string | undefined, b: string | undefined): boolean =>
  a === b || instant(a) === instant(b)

/**
 * The items that are newer than what the cloud was last seen to hold under their ids, and those that it holds `outdated`
 * by now.
 */
export function unsent<T extends SyncedItem>(
  items: readonly T[],
  seen: Seen,
  outdated: ReadonlySet<string> = new Set(),
): T[] {
  return items.filter(({ id, updatedAt }) => {
    const known = seen.get(id)?.version
    if (known === undefined || outdated.has(id)) return true
    return updatedAt !== known && !(instant(updatedAt) <= instant(known))
  })
}

/** The whole row of a version, where the device holds just that one. */
export type HeldRow = (version: VersionRow) => PulledRow | undefined

/**
 * An item alone does not tell that the cloud holds it: another device may have made its own version at the same time.
 * Of a deletion only the items that are still here need to know more.
 */
export function heldRows(items: readonly SyncedItem[], seen: Seen): HeldRow {
  const here = new Map(items.map((item) => [item.id, item]))
  return (row) => {
    const item = here.get(row.id)
    if (row.deleted) return item ? undefined : { ...row, data: {} }
    const isSame =
      sameTime(item?.updatedAt, row.updated_at) && sameTime(seen.get(row.id)?.version, row.updated_at)
    return item && isSame ? { ...row, data: item } : undefined
  }
}
