import { memoize } from '@/basics/memoize'
import type {
  FeedItem,
  FriendEvent,
  FriendsOverview,
  HomeBase,
  MyClub,
  PublicProfile,
} from '@/community/records'
import { gamePayloadOf, type SharedGamePayload } from '@/community/sharedGames'
import { eventKindDetails } from '@/events/kinds'

// Compares the user with the player whose page they are viewing: friendship, clubs and home bases in common, games
// against each other.

export type Relationship = 'none' | 'asked' | 'asking' | 'friend'

/** "asked": the user has sent the player a friend request. "asking": the player has sent one to the user. */
export function relationshipTo(
  playerId: string,
  { friends, outgoing, incoming }: FriendsOverview,
): Relationship {
  if (friends.some(({ userId }) => userId === playerId)) return 'friend'
  if (outgoing.some(({ addressee }) => addressee === playerId)) return 'asked'
  return incoming.some(({ requester }) => requester === playerId) ? 'asking' : 'none'
}

// ---- Clubs and home bases in common ----

export function homeKey({ venueId, clubId }: HomeBase): string | undefined {
  if (venueId) return `venue:${venueId}`
  return clubId && `club:${clubId}`
}

/** The clubs of the player's page in which the reader is a member too. */
export function clubsInCommon(clubs: PublicProfile['clubs'], mine: readonly MyClub[]): Set<string> {
  const joined = new Set(mine.filter(({ status }) => status === 'active').map(({ club }) => club.id))
  return new Set(clubs.map(({ id }) => id).filter((id) => joined.has(id)))
}

export function homesInCommon(homes: readonly HomeBase[], mine: readonly HomeBase[]): Set<string> {
  const keys = new Set(mine.map(homeKey))
  return new Set(homes.map(homeKey).filter((key) => key !== undefined && keys.has(key)) as string[])
}

// ---- Games against each other ----

/** A game in the user's own battle log. */
export interface LoggedGame {
  myFactionId?: string
  opponentFactionId?: string
  myScore: number
  opponentScore: number
  doubles?: boolean
  date: string
}

const DAY_MS = 86_400_000

/** `NaN` if either isn't a date. */
const daysApart = (a = '', b = ''): number =>
  Math.abs(Date.parse(a.slice(0, 10)) - Date.parse(b.slice(0, 10))) / DAY_MS

/**
 * Whether a game in the user's log and a game that another player has shared are the same battle, seen from its two
 * sides.
 */
export const sameGame = (mine: LoggedGame, theirs: SharedGamePayload): boolean =>
  !!mine.myFactionId &&
  !!mine.opponentFactionId &&
  theirs.myFactionId === mine.opponentFactionId &&
  theirs.opponentFactionId === mine.myFactionId &&
  theirs.myScore === mine.opponentScore &&
  theirs.opponentScore === mine.myScore &&
  theirs.doubles === (mine.doubles ?? false) &&
  daysApart(mine.date, theirs.date) <= 1

const pairOf = (faction: string | undefined, other: string | undefined) => `${faction}|${other}`

const byFactions = memoize((battles: readonly LoggedGame[]) => {
  const index = new Map<string, LoggedGame[]>()
  for (const battle of battles) {
    const pair = pairOf(battle.myFactionId, battle.opponentFactionId)
    const same = index.get(pair)
    if (same) same.push(battle)
    else index.set(pair, [battle])
  }
  return index
})

/** Ids of the feed items in which another player has shared a game against the user. */
export function gamesAgainstMe(items: readonly FeedItem[], battles: readonly LoggedGame[]): Set<string> {
  const index = byFactions(battles)
  const isMine = (item: FeedItem) => {
    if (item.kind !== 'game') return false
    const card = gamePayloadOf(item)
    const candidates = index.get(pairOf(card.opponentFactionId, card.myFactionId)) ?? []
    return candidates.some((battle) => sameGame(battle, card))
  }
  return new Set(items.filter(isMine).map(({ id }) => id))
}

// ---- Events ----

export function splitEventsByKind(all: readonly FriendEvent[]) {
  const isCampaign = ({ kind }: FriendEvent) => eventKindDetails(kind)?.campaign === true
  return { events: all.filter((event) => !isCampaign(event)), campaigns: all.filter(isCampaign) }
}
