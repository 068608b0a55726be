import { backend } from '@/backend/client'
import { isBackendMissing, messageOf } from '@/backend/errors'
import { readAllPages } from '@/backend/readAllPages'
import { tr } from '@/i18n/tr'
import { createSignal } from '@/platform/signal'
import type { Coordinates } from '../places'
import type { Audience, FeedItem, MyShare, NearbyPlace } from '../records'
import {
  type SharedGameLookup,
  type SharedGamePayload,
  type SharedGameState,
  settleSharedGame,
} from '../sharedGames'
import {
  type CommunityResult,
  dataOrThrow,
  errorTextOf,
  isId,
  recordsOf,
  resultOrError,
  throwRefusal,
} from './answers'
import { callProcedureForRow } from './lookups'

export interface FeedOptions {
  center?: Coordinates
  radiusKm?: number
  since?: string
  limit?: number
  authorId?: string
}

export const fetchFeed = ({ center, radiusKm, since, limit = 60, authorId }: FeedOptions = {}) =>
  resultOrError(async () => {
    const answer = backend.rpc('community_feed', {
      p_lat: center?.lat ?? null,
      p_lng: center?.lng ?? null,
      p_radius_km: radiusKm ?? null,
      p_since: since ?? null,
      p_limit: limit,
      p_author: authorId ?? null,
    })
    return recordsOf<FeedItem>(await dataOrThrow(answer))
  })

/** Venues, clubs and events around a place, the nearest first. */
export const fetchNearby = ({ lat, lng }: Coordinates, radiusKm: number) =>
  resultOrError(async () => {
    const answer = backend.rpc('nearby', { p_lat: lat, p_lng: lng, p_radius_km: radiusKm })
    return recordsOf<NearbyPlace>(await dataOrThrow(answer))
  })

// ---- Games that the user shares ----

export interface GameShare {
  gameKey: string
  visibility: Audience
  payload: Partial<SharedGamePayload>
  venueId?: string
  clubId?: string
  eventId?: string
}

const idOrNull = (id: string | undefined) => (isId(id) ? id : null)

/** Emitted when the player has shared a game, changed its card or removed it. */
export const sharedGamesChanged = createSignal()

function told<T>(result: CommunityResult<T>): CommunityResult<T> {
  if (result.error === null) sharedGamesChanged.emit()
  return result
}

/** Shares a game, or changes the card of one that is shared. */
export const shareGame = async ({ gameKey, visibility, payload, venueId, clubId, eventId }: GameShare) =>
  told(
    await callProcedureForRow<FeedItem>('share_game', {
      p_game_key: gameKey,
      p_visibility: visibility,
      p_payload: payload,
      p_venue: idOrNull(venueId),
      p_club: idOrNull(clubId),
      p_event: idOrNull(eventId),
    }),
  )

/** Succeeds if the card is gone, no matter who removed it. */
export const unshareGame = async (id: string) =>
  told(
    await resultOrError(async () => {
      const rows = await dataOrThrow<object[]>(backend.from('feed_items').delete().eq('id', id).select('id'))
      if (rows.length) return true as const
      const { data } = await backend.auth.getSession()
      const left = data.session && (await dataOrThrow<object[]>(backend.rpc('community_game', { p_id: id })))
      return left?.length === 0 ? true : throwRefusal(tr('Sign in again to take this game off the feed.'))
    }),
  )

interface ShareRow {
  id: string
  game_key: string | null
  visibility: Audience
  club_id: string | null
}

/** The games that the user has shared in the feed, by `gameKey`. */
export const listMyShares = (userId: string) =>
  resultOrError(async () => {
    const page = (from: number, to: number) =>
      backend
        .from('feed_items')
        .select('id, game_key, visibility, club_id')
        .match({ author_id: userId, kind: 'game' })
        .order('id')
        .range(from, to)
    const rows = await dataOrThrow<ShareRow[]>(readAllPages<ShareRow>(page))
    return new Map(
      rows.flatMap(({ id, game_key, visibility, club_id }): [string, MyShare][] =>
        game_key ? [[game_key, { id, visibility, ...(club_id && { clubId: club_id }) }]] : [],
      ),
    )
  })

// ---- A shared game ----

/** Procedures that the service has turned out not to have. */
const missing = new Set<string>()

/** The answer of a procedure; null if the service has no procedure of that name. */
async function optional<T>(procedure: string, id: string): Promise<{ data: T } | null> {
  if (missing.has(procedure)) return null
  const { data, error } = await backend.rpc(procedure, { p_id: id })
  if (!error) return { data }
  if (!isBackendMissing(messageOf(error))) throw error
  missing.add(procedure)
  return null
}

/** `scanFeed`: look through the feed if the service can't be asked for a single game. */
export async function getSharedGame(id: string, { scanFeed = false } = {}): Promise<SharedGameLookup> {
  if (!isId(id)) return { ok: true, definitive: true }
  try {
    const found = await optional<object[] | null>('community_game', id)
    if (found) return { ok: true, item: recordsOf<FeedItem>(found.data)[0], definitive: true }
  } catch (error) {
    return { ok: false, error: errorTextOf(error) }
  }
  if (!scanFeed) return { ok: true, definitive: false }
  const { data, error } = await fetchFeed({ limit: 200 })
  if (error !== null) return { ok: false, error, noBackend: isBackendMissing(error) }
  return { ok: true, item: data.find((item) => item.id === id && item.kind === 'game'), definitive: false }
}

export const resolveSharedGame = async (id: string, known?: FeedItem): Promise<SharedGameState> =>
  settleSharedGame(known, await getSharedGame(id, { scanFeed: !known }))

/** The record of a shared battle, without what others may not see. The caller has to check its format. */
export async function getSharedGameRecord(id: string): Promise<CommunityResult<unknown>> {
  return resultOrError(
    async () => (isId(id) ? (await optional<unknown>('community_game_record', id))?.data : null) ?? null,
  )
}
