import { onAppActivity } from '@/platform/appState'

/** What every synced item carries. */
export interface Versioned {
  id: string
  updatedAt?: string
}

/** A soft deletion that has not reached the backend yet. */
export interface PendingDelete {
  id: string
  at: string
  /** The item's `updatedAt` when it was deleted. */
  from?: string
}

/** A row as the pulls hand it to the merges; of a deleted one `data` may hold `from`. */
export interface PulledRow<T = unknown> {
  id: string
  data: T
  updated_at: string
  deleted: boolean
}

export type SyncResult = 'stale' | 'unread' | 'synced'

export interface SyncDriver<Pulled, ToPush> {
  /** Null exactly when the backend cannot be read. */
  pull(): Promise<Pulled | null>
  /** Whether the run still belongs to the identity it was started for. */
  current(): boolean
  merge(pulled: Pulled): ToPush
  push(toPush: ToPush): Promise<void>
}

export interface FlushPlan {
  tombstone: PendingDelete[]
  won: string[]
  gone: string[]
}

export type AnonDecision<T> =
  | { kind: 'none' }
  | { kind: 'adopt'; take: T[]; stay: T[] }
  | { kind: 'offer'; offer: { count: number; names: string[] } }

export const SYNC_RETRY_MS = [5000, 15_000, 60_000, 300_000] as const
export const RESYNC_AFTER_MS = 30_000
const OFFER_NAMES = 4

/** A missing time is the epoch; a text that is no time gives NaN, with which every comparison is false. */
export const instant = (time: string | null | undefined): number => (time ? Date.parse(time) : 0)

/** The time for a change of an item: later than the version it changes, even where the clock is behind. */
export function stampAfter(version: string | undefined, now = Date.now()): string {
  const before = instant(version)
  return new Date(before >= now ? before + 1 : now).toISOString()
}

/** The items that are newer than what the backend was last seen to hold under their ids. */
export function unsent<T extends Versioned>(
  items: readonly T[],
  seen: ReadonlyMap<string, string | undefined>,
): T[] {
  return items.filter(({ id, updatedAt }) => {
    if (!seen.has(id)) return true
    const known = seen.get(id)
    return updatedAt !== known && !(instant(updatedAt) <= instant(known))
  })
}

export async function firstSync<Pulled, ToPush>(driver: SyncDriver<Pulled, ToPush>): Promise<SyncResult> {
  const pulled = await driver.pull()
  if (!driver.current()) return 'stale'
  if (pulled === null) return 'unread'
  await driver.push(driver.merge(pulled))
  return 'synced'
}

export function syncRetryDelay(attempt: number): number {
  const index = Math.min(Math.max(Math.trunc(Number(attempt)) || 0, 0), SYNC_RETRY_MS.length - 1)
  return SYNC_RETRY_MS[index]!
}

/** Also where the clock has been set back since, or there would be no sync until it has caught up. */
export const resyncDue = (lastPull: number, now: number): boolean =>
  now - lastPull >= RESYNC_AFTER_MS || now < lastPull

/** Calls back each time the app comes to the foreground; returns the function that ends it. */
export function onForeground(callback: () => void): () => void {
  return onAppActivity((activity) => {
    if (activity === 'active') callback()
  })
}

export function addPending(list: readonly PendingDelete[], entry: PendingDelete): PendingDelete[] {
  return [...list.filter(({ id }) => id !== entry.id), entry]
}

/** The very same list when nothing is dropped. */
export function dropPending(list: PendingDelete[], ids: readonly string[]): PendingDelete[] {
  const kept = list.filter(({ id }) => !ids.includes(id))
  return kept.length === list.length ? list : kept
}

interface Lockable {
  locked?: unknown
  updatedAt?: string
}

/** A locked item is deleted only by somebody who had seen its present version. */
export function deleteMayRemove(item: Lockable, from?: string): boolean {
  return item.locked !== true || (!!from && instant(from) >= instant(item.updatedAt))
}

/** Whether the deletion outweighs the backend's copy; a tie goes to the deletion. */
export function pendingHolds(entry: PendingDelete, copy?: Lockable | null): boolean {
  const item = copy ?? {}
  return deleteMayRemove(item, entry.from) && instant(entry.at) >= instant(item.updatedAt)
}

export function heldBy(pending: readonly PendingDelete[], row: PulledRow): PendingDelete | undefined {
  if (row.deleted) return undefined
  return pending.find((entry) => entry.id === row.id && pendingHolds(entry, row.data as Lockable))
}

/** What becomes of each pending delete after a pull; `items` are the local ones before the merge. */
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
    else if (pendingHolds(entry, row.data as Lockable)) plan.tombstone.push(entry)
    else plan.won.push(entry.id)
  }
  return plan
}

/** After a soft delete was sent at once; before the first sync the row may still come back with a pull. */
export function afterTombstone(
  list: PendingDelete[],
  id: string,
  changedRow: boolean,
  synced: boolean,
): PendingDelete[] {
  return changedRow && synced ? dropPending(list, [id]) : list
}

function readArray(text: string | null | undefined): unknown[] {
  try {
    const value = JSON.parse(text || '[]')
    return Array.isArray(value) ? value : []
  } catch {
    return []
  }
}

function isPendingDelete(value: unknown): value is PendingDelete {
  if (!value || typeof value !== 'object') return false
  const { id, at, from } = value as Record<string, unknown>
  return typeof id === 'string' && typeof at === 'string' && (from === undefined || typeof from === 'string')
}

export const readPending = (text: string | null | undefined): PendingDelete[] =>
  readArray(text).filter(isPendingDelete)

export const declinedIds = (text: string | null | undefined): Set<string> =>
  new Set(readArray(text).filter((id): id is string => typeof id === 'string' && id !== ''))

export const storeDeclined = (ids: Iterable<string>): string => JSON.stringify([...new Set(ids)])

export const undeclined = <T extends { id: string }>(
  items: readonly T[],
  declined: ReadonlySet<string>,
): T[] => items.filter(({ id }) => !declined.has(id))

/** What to do with the items made signed out, when an account's items have been loaded. */
export function anonDecision<T extends { id: string; name?: unknown }>(
  accountItems: number,
  anonItems: readonly T[],
  declined: ReadonlySet<string>,
): AnonDecision<T> {
  const open = undeclined(anonItems, declined)
  if (open.length === 0) return { kind: 'none' }
  if (accountItems <= 0)
    return { kind: 'adopt', take: open, stay: anonItems.filter(({ id }) => declined.has(id)) }
  const names = open.slice(0, OFFER_NAMES).map(({ name }) => String(name ?? 'Untitled'))
  return { kind: 'offer', offer: { count: open.length, names } }
}

export function answerAnon<T extends { id: string }>(
  yes: boolean,
  anonItems: readonly T[],
  declined: ReadonlySet<string>,
  accountIds: ReadonlySet<string>,
): { add: T[]; stay: T[]; declined: Set<string> } {
  const open = undeclined(anonItems, declined)
  if (!yes)
    return { add: [], stay: [...anonItems], declined: new Set([...declined, ...open.map(({ id }) => id)]) }
  return {
    add: open.filter(({ id }) => !accountIds.has(id)),
    stay: anonItems.filter(({ id }) => declined.has(id)),
    declined: new Set(declined),
  }
}
