import type { ItemKind } from './itemKind'
import { mergeItem, versionOf } from './merge'
import { heldBy } from './pendingDeletes'
import type { PendingDelete, PulledRow, SyncedItem } from './records'
import { itemJson } from './savedItems'
import { fingerprintOf, isSameTime, type SeenVersion, type SeenVersions } from './seen'
import { earliestTimeAfter, instantOf } from './times'

interface DeviceState<T> {
  items: readonly T[]
  pending: readonly PendingDelete[]
  seen: SeenVersions
}

/** An item's content without its times, to recognise the same change when two devices have made it independently. */
const contentOf = (item: object): string => itemJson({ ...item, updatedAt: undefined, editedAt: undefined })

/**
 * Whether a row holds another device's change, rather than an old version or this device's own push whose answer was
 * lost.
 */
function isNews(row: PulledRow, { version, sent }: SeenVersion): boolean {
  return (
    !(instantOf(versionOf(row)) <= instantOf(version)) && !(sent && sent === fingerprintOf(Object(row.data)))
  )
}

/** Whether this is the item's first version. All others are based on it, so it can't get lost. */
const isFirst = ({ createdAt, updatedAt }: SyncedItem): boolean =>
  createdAt !== undefined && createdAt === updatedAt

/** The versions in the cloud, as known after reading these rows; returns `before` if nothing is new. */
export function seenVersionsFromRows(rows: readonly PulledRow[], before: SeenVersions): SeenVersions {
  const seen = new Map(
    rows.map((row) => {
      const known = before.get(row.id)
      const later = known?.version && instantOf(known.version) >= instantOf(versionOf(row))
      return [row.id, later ? known : { version: versionOf(row) }]
    }),
  )
  const same = seen.size === before.size && [...seen].every(([id, version]) => version === before.get(id))
  return same ? before : seen
}

/** If two devices have changed the same item, merging keeps only one version. Returns the lost ones. */
export function lostVersions<T extends SyncedItem>(
  kind: Pick<ItemKind<T, string>, 'read' | 'stampAside'>,
  { items, pending, seen }: DeviceState<T>,
  rows: readonly PulledRow[],
): T[] {
  const here = new Map(items.map((item) => [item.id, item]))
  const lost = rows.flatMap((row) => {
    const known = seen.get(row.id)
    if (!known || !isNews(row, known)) return []
    const mine = here.get(row.id)
    const theirs = row.deleted ? undefined : kind.read(row.data)
    if (!mine) return theirs && heldBy(pending, row) ? [theirs] : []
    if (isSameTime(mine.updatedAt, known.version)) return []
    if (theirs && contentOf(theirs) === contentOf(mine)) return []
    const left = mergeItem(kind, mine, row, true)
    if (!theirs) return left ? [] : [mine]
    return [left === mine ? theirs : mine]
  })
  return lost.filter((item) => !isFirst(item))
}

/**
 * Adds to each item what only the losing version of a conflict has, such as a battle's notes. `updatedAt` rises by only
 * 1 ms, so that any later edit still wins.
 */
export function withPartsOfLostVersions<T extends SyncedItem>(
  { withRest }: Pick<ItemKind<T, string>, 'withRest'>,
  items: T[],
  lost: readonly T[],
): T[] {
  if (!withRest || !lost.length) return items
  const gone = new Map(lost.map((item) => [item.id, item]))
  return items.map((item) => {
    const other = gone.get(item.id)
    const whole = other ? withRest(item, other) : item
    return whole === item ? item : { ...whole, updatedAt: earliestTimeAfter(item.updatedAt) }
  })
}

/** Lets a protected version (`isHeld`), such as a submitted list, win over a newer unprotected one. */
export function preferProtectedVersions<T extends SyncedItem>(
  { isHeld = () => false }: Pick<ItemKind<T, string>, 'isHeld'>,
  items: T[],
  lost: readonly T[],
): { items: T[]; lost: readonly T[] } {
  const held = new Map(lost.filter(isHeld).map((item) => [item.id, item]))
  const yielding = new Map(
    items.filter((item) => held.has(item.id) && !isHeld(item)).map((item) => [item.id, item]),
  )
  if (!yielding.size) return { items, lost }
  return {
    items: items.map((item) =>
      yielding.has(item.id) ? { ...held.get(item.id)!, updatedAt: earliestTimeAfter(item.updatedAt) } : item,
    ),
    lost: lost.map((item) => yielding.get(item.id) ?? item),
  }
}
