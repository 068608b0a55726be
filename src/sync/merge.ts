import { instant, stampAfter } from './cloudSync'
import type { ItemKind } from './itemKind'
import { deleteMayRemove, heldBy } from './pendingDeletes'
import type { PendingDelete, PulledRow, SyncedItem } from './records'

type MergedKind<T extends SyncedItem> = Pick<ItemKind<T, string>, 'read' | 'stampAside'>

const dataOf = ({ data }: PulledRow): Record<string, unknown> => Object(data)
const textIn = (value: unknown) => (typeof value === 'string' ? value : undefined)

/** The time of the version that a row holds. */
export const versionOf = (row: PulledRow): string =>
  (row.deleted ? undefined : textIn(dataOf(row).updatedAt)) ?? row.updated_at

/** Changes that were made elsewhere, but not in the cloud, in the form in which the cloud tells them. */
export const changeRows = (
  changed: readonly SyncedItem[],
  deleted: readonly PendingDelete[] = [],
): PulledRow[] => [
  ...changed.map((data) => ({ id: data.id, data, updated_at: data.updatedAt ?? '', deleted: false })),
  ...deleted.map(({ id, at, from }) => ({ id, data: { from }, updated_at: at, deleted: true })),
]

/** What stays of an item when a row of it arrives: the newer version wins, and so does a deletion at its time. */
export function mergeItem<T extends SyncedItem>(
  { read, stampAside }: MergedKind<T>,
  mine: T | undefined,
  row: PulledRow,
): T | undefined {
  const theirs = dataOf(row)
  if (!row.deleted) {
    const taken = !mine || instant(textIn(theirs.updatedAt)) > instant(mine.updatedAt)
    return (taken && read(theirs.id === row.id ? theirs : { ...theirs, id: row.id })) || mine
  }
  if (!mine || !(instant(row.updated_at) >= instant(mine.updatedAt))) return mine
  if (deleteMayRemove(mine, textIn(theirs.from))) return undefined
  // Stamped anew, a locked item goes out again and outlives the deletion on the other devices too.
  const updatedAt = stampAfter(row.updated_at)
  return stampAside ? stampAside(mine, updatedAt) : { ...mine, updatedAt }
}

/** The items with what has been done elsewhere; the very same ones when all stay. */
export function mergeItems<T extends SyncedItem>(
  kind: MergedKind<T>,
  { items, pending }: { items: T[]; pending: readonly PendingDelete[] },
  rows: readonly PulledRow[],
): T[] {
  const merged = new Map(items.map((item) => [item.id, item]))
  for (const row of rows) {
    const mine = merged.get(row.id)
    if (!mine && heldBy(pending, row)) continue
    const left = mergeItem(kind, mine, row)
    if (left) merged.set(row.id, left)
    else merged.delete(row.id)
  }
  const result = [...merged.values()]
  const same = result.length === items.length && result.every((item, at) => item === items[at])
  return same ? items : result
}

/** The items that are newer than what the cloud was last seen to hold under their ids. */
export function unsent<T extends SyncedItem>(
  items: readonly T[],
  seen: ReadonlyMap<string, string | undefined>,
): T[] {
  return items.filter(({ id, updatedAt }) => {
    if (!seen.has(id)) return true
    const known = seen.get(id)
    return updatedAt !== known && !(instant(updatedAt) <= instant(known))
  })
}
