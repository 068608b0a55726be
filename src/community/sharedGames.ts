import { exhaustiveRecord } from '@/basics/fields'
import { asGameResult, type GameResult, resultFromScores } from '@/basics/gameResult'
import { memoize } from '@/basics/memoize'
import { asRecord, isCount, within } from '@/basics/readers'
import { cutText } from '@/i18n/cutText'
import { type Coordinates, haversineKm } from './places'
import type { FeedItem } from './records'

// A shared game: the short card that the feed carries, and where a tap on it leads.

/** A side of a shared game: "me" is the player who shared it. */
export type GameSide = 'me' | 'opponent'

export interface SharedGamePayload {
  /** The battle's id in its author's log. */
  gameKey?: string
  date?: string
  result: GameResult
  myScore: number
  opponentScore: number
  myFactionId?: string
  myName?: string
  rosterName?: string
  myDetachments?: string[]
  opponentName?: string
  opponentFactionId?: string
  opponentDetachments?: string[]
  pointsLimit?: number
  primaryMission?: string
  doubles: boolean
  /** A place that was typed in. A venue that the service knows is named by the feed item itself. */
  venueName?: string
  conceded?: GameSide
}

// ---- Reading values that other players have sent ----

const HIGHEST_SCORE = 9999
const HIGHEST_LIMIT = 100_000
const MOST_DETACHMENTS = 6

export const readText = (value: unknown, longest: number): string | undefined =>
  (typeof value === 'string' && cutText(value.trim(), longest)) || undefined

export const readDate = (value: unknown): string | undefined =>
  typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value) ? value : undefined

export const readScore = (value: unknown): number => within(value, 0, HIGHEST_SCORE)

export const readFactionId = (value: unknown): string | undefined =>
  typeof value === 'string' && /^[a-z0-9-]{1,64}$/.test(value) ? value : undefined

export const readPointsLimit = (value: unknown): number | undefined =>
  isCount(value, HIGHEST_LIMIT) ? value : undefined

export const readSide = (value: unknown): GameSide | undefined =>
  value === 'me' || value === 'opponent' ? value : undefined

export function readDetachments(value: unknown): string[] | undefined {
  if (!Array.isArray(value)) return undefined
  const names = value.flatMap((name) => readText(name, 120) ?? []).slice(0, MOST_DETACHMENTS)
  return names.length ? names : undefined
}

export function readGamePayload(value: unknown): SharedGamePayload {
  const payload = asRecord(value) ?? {}
  const myScore = readScore(payload.myScore)
  const opponentScore = readScore(payload.opponentScore)
  const conceded = readSide(payload.conceded)
  return exhaustiveRecord<SharedGamePayload>({
    gameKey: readText(payload.gameKey, 64),
    date: readDate(payload.date),
    result: asGameResult(payload.result) ?? resultFromScores(myScore, opponentScore, conceded),
    myScore,
    opponentScore,
    myFactionId: readFactionId(payload.myFactionId),
    myName: readText(payload.myName, 80),
    rosterName: readText(payload.rosterName, 120),
    myDetachments: readDetachments(payload.myDetachments),
    opponentName: readText(payload.opponentName, 80),
    opponentFactionId: readFactionId(payload.opponentFactionId),
    opponentDetachments: readDetachments(payload.opponentDetachments),
    pointsLimit: readPointsLimit(payload.pointsLimit),
    primaryMission: readText(payload.primaryMission, 120),
    doubles: payload.doubles === true,
    venueName: readText(payload.venueName, 120),
    conceded,
  })
}

/** The card of a shared game; cached, so that each is read only once. */
export const gamePayloadOf = memoize((item: FeedItem): SharedGamePayload => readGamePayload(item.payload))

/**
 * Name of the venue where a shared game was played, or the place that the player typed in. Undefined if the user may
 * not see the venue.
 */
export const venueNameOf = (item: FeedItem): string | undefined =>
  item.venueName ?? (item.kind === 'game' && !item.venueId ? gamePayloadOf(item).venueName : undefined)

/** Where the game was played, and for which club and event. */
export const gamePlaceText = (item: FeedItem): string =>
  [venueNameOf(item), item.clubName, item.eventName].filter(Boolean).join(' · ')

// ---- The feed ----

/** One key for all cards that an author has posted about a game, since only the newest is shown. */
const keyOf = ({ id, authorId, kind, payload }: FeedItem): string =>
  kind === 'game' && typeof payload.gameKey === 'string' ? `${authorId}:${payload.gameKey}` : id

/** Newest first, with each game only once per author. */
export function arrangeFeed(items: readonly FeedItem[]): FeedItem[] {
  const sorted = [...items].sort(
    (a, b) => Number(b.createdAt > a.createdAt) - Number(b.createdAt < a.createdAt),
  )
  const seen = new Set<string>()
  return sorted.filter((item) => {
    const key = keyOf(item)
    return !seen.has(key) && seen.add(key)
  })
}

/** Whether the game was played near a place. Friends' games appear in the feed wherever they were played. */
export function wasPlayedNear(item: FeedItem, center: Coordinates, radiusKm: number): boolean {
  const { venueLat: lat, venueLng: lng } = item
  return lat !== undefined && lng !== undefined && haversineKm(center, { lat, lng }) <= radiusKm
}

// ---- Where a tap leads ----

/** What a tap on a card opens: a battle in this phone's log, or the shared game. */
export type FeedGameTarget = { kind: 'own'; battleId: string } | { kind: 'shared'; itemId: string }

export function feedGameTarget(
  item: FeedItem,
  viewerId: string | null | undefined,
  isLogged: (battleId: string) => boolean,
): FeedGameTarget | undefined {
  if (item.kind !== 'game') return undefined
  const { gameKey } = gamePayloadOf(item)
  return viewerId && viewerId === item.authorId && gameKey && isLogged(gameKey)
    ? { kind: 'own', battleId: gameKey }
    : { kind: 'shared', itemId: item.id }
}

export function phoneRouteFor(target: FeedGameTarget | undefined) {
  if (!target) return undefined
  return target.kind === 'own'
    ? ({ pathname: '/battle/[id]', params: { id: target.battleId } } as const)
    : ({ pathname: '/community/game/[id]', params: { id: target.itemId } } as const)
}

// ---- A game that is being opened ----

const MOST_OPENED = 20
const opened = new Map<string, FeedItem>()
const openedKey = (id: string, viewerId: string | null | undefined) => `${viewerId ?? ''}|${id}`

/** Keeps a tapped game, so that its page can show it at once. */
export function rememberOpenedGame(item: FeedItem, viewerId: string | null | undefined): void {
  if (item.kind !== 'game') return
  const key = openedKey(item.id, viewerId)
  opened.delete(key)
  opened.set(key, item)
  const [oldest] = opened.keys()
  if (opened.size > MOST_OPENED) opened.delete(oldest!)
}

export const openedGame = (id: string, viewerId: string | null | undefined): FeedItem | undefined =>
  opened.get(openedKey(id, viewerId))

/** `definitive`: the service was asked for this very game, so if `item` is missing, the game is gone. */
export type SharedGameLookup =
  { ok: true; item?: FeedItem; definitive: boolean } | { ok: false; error: string; noBackend?: boolean }

export type SharedGameState =
  | { status: 'ready'; item: FeedItem }
  | { status: 'missing' | 'nobackend'; item?: undefined }
  | { status: 'error'; item?: undefined; error: string }

/** A known game is still shown if the look-up fails, but not if the service says that it is gone. */
export function settleSharedGame(held: FeedItem | undefined, lookup: SharedGameLookup): SharedGameState {
  if (lookup.ok && lookup.item?.kind === 'game') return { status: 'ready', item: lookup.item }
  if (held && !(lookup.ok && lookup.definitive)) return { status: 'ready', item: held }
  if (lookup.ok) return { status: 'missing' }
  return lookup.noBackend ? { status: 'nobackend' } : { status: 'error', error: lookup.error }
}
