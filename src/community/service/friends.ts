/*
 * Reads and changes the friendships between players, and looks players up by handle. One
 * `friendships` row stands for both sides, so the list first works out who the other player is,
 * loads those names in one go and then splits the rows by status and direction. Requests and
 * answers go through backend procedures, while ending a friendship deletes its row directly.
 * Handles are normalized before they are sent, and failures come back as the `error` of a result.
 */
import { backend } from '@/backend/client'
import { tr } from '@/i18n/tr'
import { isValidHandle, normalizeHandle } from '../handles'
import type { FriendEntry, Friendship, FriendsOverview, PlayerHit, PublicProfile } from '../records'
import { type CommunityResult, dataOrThrow, recordsOf, resultOrError } from './answers'
import { callProcedureForRow, nameForSorting, playerNames, SHORTEST_SEARCH } from './lookups'

export const listFriends = (userId: string) =>
  resultOrError(async (): Promise<FriendsOverview> => {
    const query = backend.from('friendships').select('*').or(`requester.eq.${userId},addressee.eq.${userId}`)
    const all = recordsOf<Friendship>(await dataOrThrow(query))
    const otherOf = ({ requester, addressee }: Friendship) => (requester === userId ? addressee : requester)
    // `otherOf` picks the addressee if the user sent the request and the requester otherwise, so
    // the lookup asks for the other players and not for the user.
    const names = await playerNames(all.map(otherOf))
    const named = all.map((friendship) => ({ ...friendship, ...names.get(otherOf(friendship)) }))
    const waiting = named.filter(({ status }) => status === 'pending')
    const friends = all
      .filter(({ status }) => status === 'accepted')
      .map((friendship): FriendEntry => {
        const { id: friendshipId, answeredAt, createdAt } = friendship
        const other = otherOf(friendship)
        // An accepted row without an answer date counts from its creation. A player whose name
        // couldn't be loaded stays in the list, since spreading undefined adds no fields.
        return { friendshipId, userId: other, since: answeredAt ?? createdAt, ...names.get(other) }
      })
    return {
      friends: friends.sort((a, b) => nameForSorting(a).localeCompare(nameForSorting(b))),
      incoming: waiting.filter(({ addressee }) => addressee === userId),
      outgoing: waiting.filter(({ requester }) => requester === userId),
    }
  })

/** Sends a friend request. It is "accepted" at once if the other player had already sent one. */
export async function requestFriend(typed: string): Promise<CommunityResult<Friendship>> {
  const handle = normalizeHandle(typed)
  if (!isValidHandle(handle))
    return { data: null, error: tr('A handle is 3 to 24 letters, digits or underscores.') }
  return callProcedureForRow('request_friend', { p_handle: handle }, { handle })
}

export const answerFriend = (id: string, accept: boolean) =>
  callProcedureForRow<Friendship>('answer_friend', { p_id: id, p_accept: accept })

/** Ends a friendship or withdraws a request. Succeeds even if it is already gone. */
export const removeFriend = (id: string) =>
  resultOrError(async () => {
    await dataOrThrow(backend.from('friendships').delete().eq('id', id))
    return true as const
  })

/** Players whose handle begins with a text. */
export const searchPlayers = (text: string, limit = 20) =>
  resultOrError(async () => {
    const handle = normalizeHandle(text)
    if (handle.length < SHORTEST_SEARCH) return []
    return recordsOf<PlayerHit>(
      await dataOrThrow(backend.rpc('find_players', { p_handle: handle, p_limit: limit })),
    )
  })

/** Null if nobody has the handle, or if its player is hidden from this reader. */
export const getPublicProfile = (handle: string) =>
  resultOrError(async (): Promise<PublicProfile | null> => {
    const answer = backend.rpc('public_profile', { p_handle: normalizeHandle(handle) })
    // Wrapping and flattening accepts a single row as well as a list of rows: null becomes [[]]
    // and then [], which leaves `profile` undefined.
    const [profile] = recordsOf<PublicProfile>([(await dataOrThrow<object[] | null>(answer)) ?? []].flat())
    if (!profile) return null
    return {
      ...profile,
      friends: profile.friends ?? 0,
      clubs: (profile.clubs ?? []).sort((a, b) => a.name.localeCompare(b.name)),
      homes: profile.homes ?? [],
    }
  })
