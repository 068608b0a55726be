import { account } from '@/account/identity'
import { backend } from '@/backend/client'
import { messageOf } from '@/backend/errors'
import { cutText } from '@/i18n/cutText'
import { shareNewLists } from '@/prefs/commonPrefs'
import { instant } from '@/sync/times'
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

type ShareState = Pick<RosterShareRow, 'list_updated_at' | 'points'> & { code_sha: string | null }

export const canShareWithFriends = (roster: Pick<Roster, 'edition'>): boolean =>
  roster.edition === SHAREABLE_EDITION

let available: Promise<boolean> | null = null

async function probe(): Promise<boolean> {
  try {
    return !(await backend.from('roster_shares').select('roster_id').limit(1)).error
  } catch {
    return false
  }
}

/** Whether the backend knows shared lists. Only a yes is remembered. */
export function friendListsAvailable(): Promise<boolean> {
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

const shareNeedsRefresh = (
  row: ShareState,
  roster: Roster,
  code: string = encodeRosterShare(roster),
): boolean =>
  instant(roster.updatedAt) > instant(row.list_updated_at) &&
  (sha256(code) !== row.code_sha || rosterPoints(roster) !== row.points)

// ---- Sharing a list ----

export type Result<T> = { data: T; error: null } | { data: null; error: string }

export interface Reply {
  data?: unknown
  error: { message: string; code?: string } | null
}

/** A request that never arrived fails as a refused one does. */
export async function answer(request: PromiseLike<Reply>): Promise<Reply> {
  try {
    return await request
  } catch (error) {
    return { error: { message: messageOf(error) } }
  }
}

export const failed = (error: unknown): { data: null; error: string } => ({
  data: null,
  error: error ? messageOf(error) : 'unknown error',
})

export type ShareResult = Result<true> & { deletedElsewhere?: true }

export async function shareListWithFriends(userId: string, roster: Roster): Promise<ShareResult> {
  if (!canShareWithFriends(roster)) return { data: null, error: 'not an 11th Edition list' }
  const { id, updatedAt } = roster
  // A list that has not been sent yet can be shared at once; one that is there stays as it is.
  const listed = await answer(
    backend
      .from('rosters')
      .upsert(
        { id, user_id: userId, data: roster, updated_at: updatedAt, deleted: false },
        { onConflict: 'id', ignoreDuplicates: true },
      ),
  )
  if (listed.error) return failed(listed.error)
  const { error } = await answer(
    backend.from('roster_shares').upsert(rosterShareRow(userId, roster), { onConflict: 'roster_id' }),
  )
  if (!error) return { data: true, error: null }
  if (error.code !== '42501') return failed(error)
  const { data } = await answer(backend.from('rosters').select('deleted').eq('id', id).maybeSingle())
  const deleted = (data as { deleted?: boolean } | null | undefined)?.deleted
  return { ...failed(error), ...(deleted && { deletedElsewhere: true as const }) }
}

/** Shares a list as it is made, for players who have asked for that. */
export function shareNewList(event: RosterEvent): void {
  const userId = account.getState().session?.user.id
  if (!userId || !shareNewLists.get()) return
  if (event.type === 'created' || event.type === 'imported') void shareListWithFriends(userId, event.roster)
  else if (event.type === 'duplicated') void shareListWithFriends(userId, event.to)
}

/** Brings what friends see up to lists that have just reached the backend. */
export async function refreshSharedLists(userId: string, rosters: readonly Roster[]): Promise<void> {
  if (!rosters.length) return
  try {
    if (!(await friendListsAvailable())) return
    const { data } = await backend
      .from('roster_shares')
      .select('roster_id, code_sha, points, list_updated_at')
      .eq('user_id', userId)
    const byId = new Map(rosters.map((roster) => [roster.id, roster]))
    for (const row of data ?? []) {
      const roster = byId.get(row.roster_id)
      if (!roster || !canShareWithFriends(roster)) continue
      const code = encodeRosterShare(roster)
      if (!shareNeedsRefresh(row, roster, code)) continue
      const { roster_id, user_id: _, ...fields } = rosterShareRow(userId, roster, code)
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
