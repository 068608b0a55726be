import type { ItemKind } from './itemKind'
import { deleteMayRemove, heldBy } from './pendingDeletes'
import type { PendingDelete, PulledRow, SyncedItem } from './records'
import { itemJson } from './savedItems'
import { isConflictCopyId, type SeenVersions } from './seen'
import { earliestTimeAfter, instantOf } from './times'

type MergedKind<T extends SyncedItem> = Pick<ItemKind<T, string>, 'read' | 'stampAside' | 'outlives'>

const dataOf = ({ data }: PulledRow): Record<string, unknown> => Object(data)
const textIn = (value: unknown) => (typeof value === 'string' ? value : undefined)

/** The record in a row, with the row's id, and with the row's time if the record has none. */
function recordIn(row: PulledRow): Record<string, unknown> {
  const data = dataOf(row)
  const updatedAt = textIn(data.updatedAt) || row.updated_at
  const isWhole = data.id === row.id && (data.updatedAt === updatedAt || !updatedAt)
  return isWhole ? data : { ...data, id: row.id, updatedAt }
}

/** The time of the version that a row holds. */
export function versionOf(row: PulledRow): string {
  const version = row.deleted ? undefined : textIn(dataOf(row).updatedAt)
  return version === undefined || instantOf(version) < instantOf(row.updated_at) ? row.updated_at : version
}

/**
 * Ids of the items that are older in the cloud than on this device. The cloud may even have lost the newer version, if
 * the server was restored from a backup.
 */
export function outdatedInCloud(
  rows: readonly PulledRow[],
  items: readonly SyncedItem[],
): ReadonlySet<string> {
  const versions = new Map(items.map(({ id, updatedAt }) => [id, instantOf(updatedAt)]))
  return new Set(rows.filter((row) => versions.get(row.id)! > instantOf(versionOf(row))).map(({ id }) => id))
}

/** Converts changes that didn't come from the cloud, such as another window's, into cloud rows. */
export const changesAsRows = (
  changed: readonly SyncedItem[],
  deleted: readonly PendingDelete[] = [],
): PulledRow[] => [
  ...changed.map((data) => ({ id: data.id, data, updated_at: data.updatedAt ?? '', deleted: false })),
  ...deleted.map(({ id, at, from }) => ({ id, data: { from }, updated_at: at, deleted: true })),
]

/**
 * Leaves out rows older than the last known version. Otherwise a deleted item would come back if another window had
 * read it before the deletion.
 */
export const withoutOldRows = (rows: readonly PulledRow[], seen: SeenVersions): PulledRow[] =>
  rows.filter((row) => !(instantOf(seen.get(row.id)?.version) > instantOf(versionOf(row))))

/**
 * What remains of an item after merging a row: the newer version wins, and a deletion also wins a tie. `yields` says
 * whether a different version with the same time replaces the item.
 */
export function mergeItem<T extends SyncedItem>(
  { read, stampAside, outlives }: MergedKind<T>,
  mine: T | undefined,
  row: PulledRow,
  yields = false,
): T | undefined {
  const theirs = dataOf(row)
  if (!row.deleted) {
    // A row whose data isn't a record contains no item.
    if (theirs !== row.data || Array.isArray(theirs)) return mine
    const [here, there] = [instantOf(mine?.updatedAt), instantOf(textIn(theirs.updatedAt))]
    const taken = !mine || there > here || (yields && there === here && itemJson(mine) !== itemJson(theirs))
    return (taken && read(recordIn(row))) || mine
  }
  if (!mine || !(instantOf(row.updated_at) >= instantOf(mine.updatedAt))) return mine
  const from = textIn(theirs.from)
  if (deleteMayRemove(mine, from) && !outlives?.(mine, from)) return undefined
  // This item survives its deletion elsewhere. A time just after the deletion's lets the item win on every device, but
  // still lose to any later edit.
  const updatedAt = earliestTimeAfter(row.updated_at)
  return stampAside ? stampAside(mine, updatedAt) : { ...mine, updatedAt }
}

/**
 * Merges changes made elsewhere into the items; returns the same array if nothing changes. An item in `lost` is
 * replaced even by a version with the same time.
 */
export function mergeItems<T extends SyncedItem>(
  kind: MergedKind<T>,
  { items, pending, lost = [] }: { items: T[]; pending: readonly PendingDelete[]; lost?: readonly T[] },
  rows: readonly PulledRow[],
): T[] {
  const merged = new Map(items.map((item) => [item.id, item]))
  const rules: MergedKind<T> = {
    ...kind,
    outlives(item, version) {
      if (!kind.outlives?.(item, version)) return false
      // Let the deletion win if another device has already saved this version as a copy.
      return !rows.some(({ id, deleted }) => !deleted && isConflictCopyId(id, item))
    },
  }
  for (const row of rows) {
    const mine = merged.get(row.id)
    const deletion = mine ? undefined : heldBy(pending, row)
    const unseen = deletion && lost.find(({ id }) => id === row.id)
    if (deletion && !(unseen && kind.outlives?.(unseen, deletion.from))) continue
    const left = mergeItem(rules, mine, row, mine && lost.includes(mine))
    if (left) merged.set(row.id, left)
    else merged.delete(row.id)
  }
  const result = [...merged.values()]
  const same = result.length === items.length && result.every((item, at) => item === items[at])
  return same ? items : result
}
