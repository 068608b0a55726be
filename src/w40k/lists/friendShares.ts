/*
 * Publishes a player's lists to the `roster_shares` table for friends and keeps the published rows
 * current. A list can be shared at once, but new ones go into a queue kept on this device, because
 * the backend may not hold them yet. Once lists have been pushed, the refresh step first shares
 * the queued ones among them, then updates rows whose list has changed since. Failures come back
 * as values with an error text, or are left for a later push, so callers needn't catch them.
 */
import { account } from '@/account/identity'
import { backend } from '@/backend/client'
import { messageOf } from '@/backend/errors'
import { cutText } from '@/i18n/cutText'
import { shareNewLists } from '@/prefs/commonPrefs'
import { pref } from '@/prefs/pref'
import { readObject } from '@/prefs/readers'
import { instantOf } from '@/sync/times'
import { PRESENT_EDITION } from '@/w40k/data/editionIds'
import { rosterEdition } from '@/w40k/data/registry'
import { sha256 } from './archive'
import type { RosterEvent } from './events'
import { unitCount } from './listItems'
import { rosterPoints } from './loadout/points'
import type { Roster } from './records'
import { encodeRosterShare } from './shareCode'

/** Friends see lists of this edition only. */
export const SHAREABLE_EDITION = PRESENT_EDITION
const NAME_MAX = 200

/**
 * The field names are the table's column names, since the object is sent as it is.
 * `list_updated_at` is the time of the list's own last change, not of the sharing, and later
 * updates are compared against it.
 */
export interface RosterShareRow {
  roster_id: string
  user_id: string
  name: string
  faction_id: string
  edition: string
  points: number
  units: number
  code: string
  list_updated_at: string
}

/**
 * The part of a stored row that tells whether it is out of date. Reading the hash avoids fetching
 * the whole code. A null hash equals no computed one, so such a row counts as different.
 */
type ShareState = Pick<RosterShareRow, 'list_updated_at' | 'points'> & { code_sha: string | null }

export const canShareWithFriends = (roster: Pick<Roster, 'edition'>): boolean =>
  roster.edition === SHAREABLE_EDITION

let available: Promise<boolean> | null = null

async function probe(): Promise<boolean> {
  try {
    // A refused request comes back with `error` set, while a lost connection may throw; both count
    // as a no.
    return !(await backend.from('roster_shares').select('roster_id').limit(1)).error
  } catch {
    return false
  }
}

/** Whether the backend supports shared lists. Only a yes is cached. */
export function friendListsAvailable(): Promise<boolean> {
  // The promise itself is stored, so callers that arrive during the probe wait for the same
  // request. After a no it is dropped, and the next call asks again.
  available ??= probe().then((yes) => {
    if (!yes) available = null
    return yes
  })
  return available
}

export const rosterShareRow = (
  userId: string,
  roster: Roster,
  code: string = encodeRosterShare(roster),
): RosterShareRow => ({
  roster_id: roster.id,
  user_id: userId,
  name: cutText(roster.name, NAME_MAX),
  faction_id: roster.factionId,
  edition: rosterEdition(roster),
  points: rosterPoints(roster),
  units: unitCount(roster),
  code,
  list_updated_at: roster.updatedAt,
})

/**
 * Needs both a later time and a real difference. A list that was only stamped again, with the same
 * code and points, causes no write, and a device with an older copy doesn't replace a newer row.
 * Points are compared separately, so a new total counts even if the code is the same.
 */
const shareNeedsRefresh = (
  row: ShareState,
  roster: Roster,
  code: string = encodeRosterShare(roster),
): boolean =>
  instantOf(roster.updatedAt) > instantOf(row.list_updated_at) &&
  (sha256(code) !== row.code_sha || rosterPoints(roster) !== row.points)

// ---- Sharing a list ----

export type ServiceResult<T> = { data: T; error: null } | { data: null; error: string }

export interface RawServiceReply {
  data?: unknown
  error: { message: string; code?: string } | null
}

/** Turns a network failure into an error reply, like that of a refused request. */
export async function answer(request: PromiseLike<RawServiceReply>): Promise<RawServiceReply> {
  try {
    return await request
  } catch (error) {
    return { error: { message: messageOf(error) } }
  }
}

/**
 * A missing error still yields a text, because `error: null` is how a success is recognised.
 */
export const failed = (error: unknown): { data: null; error: string } => ({
  data: null,
  error: error ? messageOf(error) : 'unknown error',
})

export type ShareResult = ServiceResult<true> & { deletedElsewhere?: true }

/** Lists to share once the backend has them: list id → owner's id. */
export const pendingShares = pref({ key: 'listsToShare', first: {}, read: readObject, synced: false })

/**
 * Keyed by list id, so queueing a list twice leaves one entry, with the latest owner.
 */
const queueShare = (userId: string, rosterId: string) =>
  pendingShares.set((owners) => ({ ...owners, [rosterId]: userId }))

export const cancelPendingShare = (rosterId: string): void =>
  pendingShares.set(({ [rosterId]: _, ...others }) => others)

export async function shareListWithFriends(userId: string, roster: Roster): Promise<ShareResult> {
  if (!canShareWithFriends(roster)) return { data: null, error: 'not an 11th Edition list' }
  // With the conflict on `roster_id`, sharing a list again overwrites its row instead of failing
  // on a duplicate.
  const { error } = await answer(
    backend.from('roster_shares').upsert(rosterShareRow(userId, roster), { onConflict: 'roster_id' }),
  )
  if (!error) return { data: true, error: null }
  // Only this code leads to the look-up below, which finds out whether the backend has the list at
  // all. Other errors are returned directly.
  if (error.code !== '42501') return failed(error)
  const stored = await answer(backend.from('rosters').select('deleted').eq('id', roster.id).maybeSingle())
  // Null data without an error means that the query worked and found no such list, so the share is
  // queued. When the query itself fails, `error` is set and the first failure is reported instead.
  if (stored.data === null && !stored.error) {
    queueShare(userId, roster.id)
    return { data: true, error: null }
  }
  const deleted = (stored.data as { deleted?: boolean } | null | undefined)?.deleted
  return { ...failed(error), ...(deleted && { deletedElsewhere: true as const }) }
}

/** Shares a newly made list, if the player has chosen to share new lists. */
export function shareNewList(event: RosterEvent): void {
  // Nothing is sent here, as the list was made only a moment ago. A duplicate is found in
  // `event.to`, because that event carries more than one list.
  const userId = account.getState().session?.user.id
  if (!userId || !shareNewLists.get()) return
  const isNew = event.type === 'created' || event.type === 'imported'
  const made = isNew ? event.roster : event.type === 'duplicated' ? event.to : undefined
  if (made && canShareWithFriends(made)) queueShare(userId, made.id)
}

/** Updates what friends see of lists that have just reached the backend. */
export async function refreshSharedLists(userId: string, rosters: readonly Roster[]): Promise<void> {
  if (!rosters.length) return
  try {
    if (!(await friendListsAvailable())) return
    const owners = pendingShares.get()
    // The queue may hold lists of another account used on this device, so only entries queued by
    // this user are taken.
    for (const roster of rosters.filter(({ id }) => owners[id] === userId)) {
      const { data, deletedElsewhere } = await shareListWithFriends(userId, roster)
      // After any other failure the entry stays queued for a later push.
      if (data || deletedElsewhere) cancelPendingShare(roster.id)
    }
    const { data } = await backend
      .from('roster_shares')
      .select('roster_id, code_sha, points, list_updated_at')
      .eq('user_id', userId)
    const byId = new Map(rosters.map((roster) => [roster.id, roster]))
    for (const row of data ?? []) {
      const roster = byId.get(row.roster_id)
      if (!roster || !canShareWithFriends(roster)) continue
      // Encoded once, then used both for the comparison and for the new row.
      const code = encodeRosterShare(roster)
      if (!shareNeedsRefresh(row, roster, code)) continue
      const { roster_id, user_id: _, ...fields } = rosterShareRow(userId, roster, code)
      // The time is checked again in the update itself: if another device has stored a newer
      // version since the rows were read, nothing matches and that version stays.
      await backend
        .from('roster_shares')
        .update(fields)
        .eq('roster_id', roster_id)
        .lt('list_updated_at', roster.updatedAt)
    }
  } catch {
    // The next push of the list tries again.
  }
}
