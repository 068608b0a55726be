import type { PendingDelete, PulledRow, SyncedItem } from './records'
import { readArray } from './savedItems'
import { earliestTimeAfter, instantOf } from './times'

export const deletionOf = ({ id, updatedAt }: SyncedItem): PendingDelete => ({
  id,
  // Now, or just after the item's last change if this device's clock is slow.
  at: earliestTimeAfter(updatedAt, Date.now()),
  from: updatedAt,
})

// ---- The list of pending deletions ----

export function addPending(list: readonly PendingDelete[], entry: PendingDelete): PendingDelete[] {
  return [...list.filter(({ id }) => id !== entry.id), entry]
}

/** Returns the same array if nothing is dropped. */
export function dropPending(list: PendingDelete[], ids: readonly string[]): PendingDelete[] {
  const kept = list.filter(({ id }) => !ids.includes(id))
  return kept.length === list.length ? list : kept
}

function isPendingDelete(value: unknown): value is PendingDelete {
  if (!value || typeof value !== 'object') return false
  const { id, at, from } = value as Record<string, unknown>
  return typeof id === 'string' && typeof at === 'string' && (from === undefined || typeof from === 'string')
}

export const readPending = (text: string | null | undefined): PendingDelete[] =>
  readArray(text).filter(isPendingDelete)

export const serializePending = (pending: readonly PendingDelete[]): string | null =>
  pending.length ? JSON.stringify(pending) : null

// ---- Comparison with the cloud ----

type Version = Pick<SyncedItem, 'updatedAt' | 'locked'>

/**
 * Whether a deletion may remove the item. A locked item is removed only if it hasn't changed since `from`, the time of
 * the version that was deleted.
 */
export function deleteMayRemove(item: Version, from?: string): boolean {
  return item.locked !== true || (!!from && instantOf(from) >= instantOf(item.updatedAt))
}

/** Whether the deletion wins over the cloud's copy of the item. A newer copy, for example, is kept. */
export function pendingHolds(entry: PendingDelete, copy?: Version | null): boolean {
  const item = copy ?? {}
  return deleteMayRemove(item, entry.from) && instantOf(entry.at) >= instantOf(item.updatedAt)
}

export function heldBy(pending: readonly PendingDelete[], row: PulledRow): PendingDelete | undefined {
  if (row.deleted) return undefined
  return pending.find((entry) => entry.id === row.id && pendingHolds(entry, row.data as Version))
}

interface FlushPlan {
  /** Deletions that still have to be sent. */
  tombstone: PendingDelete[]
  /** Ids of items that exist again or were edited later: their deletion is dropped. */
  won: string[]
  /** Ids of items that the cloud no longer has. */
  gone: string[]
}

/** Decides what to do with each pending deletion after a pull; `items` are those left after the merge. */
export function pendingToFlush(
  rows: readonly PulledRow[],
  pending: readonly PendingDelete[],
  items: readonly { id: string }[],
): FlushPlan {
  const rowOf = new Map(rows.map((row) => [row.id, row]))
  const local = new Set(items.map(({ id }) => id))
  const plan: FlushPlan = { tombstone: [], won: [], gone: [] }
  for (const entry of pending) {
    const row = rowOf.get(entry.id)
    if (local.has(entry.id)) plan.won.push(entry.id)
    else if (!row || row.deleted) plan.gone.push(entry.id)
    else if (pendingHolds(entry, row.data as Version)) plan.tombstone.push(entry)
    else plan.won.push(entry.id)
  }
  return plan
}
