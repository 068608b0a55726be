import { backend } from '@/backend/client'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { ensureDatasheets } from '@/w40k/data/downloads'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import {
  answer,
  cancelPendingShare,
  canShareWithFriends,
  failed,
  pendingShares,
  type RawServiceReply,
  type ServiceResult,
  SHAREABLE_EDITION,
  shareListWithFriends,
} from '@/w40k/lists/friendShares'
import type { Roster } from '@/w40k/lists/records'
import { armyFromCode, type CodedArmy } from './import/codedArmy'

/** The friend's shared list that an army was taken from. */
export interface FriendListSource {
  kind: 'friend'
  ownerId: string
  ownerName: string
  rosterId: string
  codeSha: string
  armyListId: string
  leftOut?: number
}

// A list that the player shares with friends.

export interface MySharedList {
  rosterId: string
  name: string
  factionId: string
  edition: string
  points: number
  units: number
  updatedAt: string
}

export interface FriendSharedList extends MySharedList {
  ownerId: string
  codeSha: string
}

async function done(request: PromiseLike<RawServiceReply>): Promise<ServiceResult<true>> {
  const { error } = await answer(request)
  return error ? failed(error) : { data: true, error: null }
}

// ---- What the player shares ----

export const listsEligibleToShare = (rosters: readonly Roster[], shared: ReadonlySet<string>): Roster[] =>
  rosters.filter((roster) => canShareWithFriends(roster) && roster.units.length > 0 && !shared.has(roster.id))

/** Shares the lists one after another. If one fails, the others are still shared. */
export async function shareAllListsWithFriends(
  userId: string,
  rosters: readonly Roster[],
  alreadyShared: ReadonlySet<string>,
): Promise<{ shared: number; skipped: number; failed: number }> {
  const counts = { shared: 0, skipped: 0, failed: 0 }
  const lists = listsEligibleToShare(rosters, alreadyShared)
  const ready = await ensureDatasheets(SHAREABLE_EDITION).then(
    () => true,
    () => false,
  )
  if (!ready) return { ...counts, failed: lists.length }
  for (const roster of lists) {
    const { data, deletedElsewhere } = await shareListWithFriends(userId, roster)
    counts[data ? 'shared' : deletedElsewhere ? 'skipped' : 'failed']++
  }
  return counts
}

export function stopSharingList(rosterId: string): Promise<ServiceResult<true>> {
  cancelPendingShare(rosterId)
  return done(backend.from('roster_shares').delete().eq('roster_id', rosterId))
}

export function stopSharingAllLists(userId: string): Promise<ServiceResult<true>> {
  pendingShares.set({})
  return done(backend.from('roster_shares').delete().eq('user_id', userId))
}

interface SharedRow {
  roster_id: string
  name: string
  faction_id: string
  edition: string
  points: number
  units: number
  updated_at: string
}

const sharedList = (row: SharedRow): MySharedList => ({
  rosterId: row.roster_id,
  name: row.name,
  factionId: row.faction_id,
  edition: row.edition,
  points: row.points,
  units: row.units,
  updatedAt: row.updated_at,
})

/** The player's shared lists, the latest first. */
export async function listMySharedLists(userId: string): Promise<ServiceResult<MySharedList[]>> {
  const { data, error } = await answer(
    backend
      .from('roster_shares')
      .select('roster_id, name, faction_id, edition, points, units, updated_at')
      .eq('user_id', userId)
      .order('updated_at', { ascending: false }),
  )
  return error ? failed(error) : { data: ((data ?? []) as SharedRow[]).map(sharedList), error: null }
}

// ---- What friends share ----

type FriendRow = SharedRow & { owner_id: string; code_sha: string }

/** Lists shared by one friend or, without `friendId`, by all friends. */
export async function listFriendLists(friendId?: string): Promise<ServiceResult<FriendSharedList[]>> {
  const { data, error } = await answer(
    backend.rpc('friend_shared_lists', friendId ? { p_friend: friendId } : {}),
  )
  if (error) return failed(error)
  const rows = (data ?? []) as FriendRow[]
  return {
    data: rows.map((row) => ({ ...sharedList(row), ownerId: row.owner_id, codeSha: row.code_sha })),
    error: null,
  }
}

export type FriendListResult =
  | { kind: 'army'; army: SharedArmy; source: FriendListSource }
  | { kind: 'gone' }
  | { kind: 'problem' | 'error'; message: string }

/** A friend's list as an army to play against. */
export async function fetchFriendList(rosterId: string, ownerName = ''): Promise<FriendListResult> {
  try {
    const { data, error } = await backend.rpc('friend_shared_list', { p_roster: rosterId })
    if (error) throw error
    const row: (FriendRow & { code?: string }) | undefined | null = Array.isArray(data) ? data[0] : data
    if (!row?.code) return { kind: 'gone' }
    await ensureDatasheets(SHAREABLE_EDITION)
    const read = armyFromCode(row.code, ownerName)
    if (read?.kind !== 'army') return { kind: 'problem', message: friendListProblem(read) }
    return {
      kind: 'army',
      army: { ...read.army, keepOffArchive: true },
      source: {
        kind: 'friend',
        ownerId: row.owner_id,
        ownerName,
        rosterId: row.roster_id,
        codeSha: row.code_sha,
        armyListId: read.army.listId ?? '',
        ...(read.leftOut && { leftOut: read.leftOut }),
      },
    }
  } catch {
    return {
      kind: 'error',
      message: tr('Couldn’t open that list. Check your connection and try again.'),
    }
  }
}

export const friendListProblem = (read: Pick<CodedArmy, 'kind'> | undefined): string =>
  read?.kind === 'other-edition'
    ? tr('That list was made for 10th Edition. Battles here are tracked in 11th Edition.')
    : tr("This version of Quorvel doesn't include any unit from this list.")

/** The lists that can be used in a battle. */
export const pickableLists = (lists: readonly FriendSharedList[]): FriendSharedList[] =>
  lists.filter(({ edition, units }) => edition === SHAREABLE_EDITION && units > 0)

/**
 * Whether a friend's list has changed or gone since its copy was added to a battle. `lists`: the friend's current
 * lists.
 */
export function friendListChange(
  source: FriendListSource | undefined,
  lists: readonly FriendSharedList[] | null | undefined,
  armyListId: string | undefined,
): 'none' | 'same' | 'changed' | 'gone' {
  if (!source || !armyListId || source.armyListId !== armyListId || !lists) return 'none'
  const now = lists.find(
    ({ rosterId, ownerId }) => rosterId === source.rosterId && ownerId === source.ownerId,
  )
  if (!now) return 'gone'
  return now.codeSha === source.codeSha ? 'same' : 'changed'
}

// ---- How friends and dates are shown ----

const NAME_MAX = 40

export function friendNameFor(profile: {
  displayName?: string | null
  username?: string | null
}): string | undefined {
  const name = profile.displayName?.trim() || (profile.username && `@${profile.username}`)
  return name ? cutText(name, NAME_MAX) : undefined
}
