import { type ComponentType, createContext, use } from 'react'
import type { CrusadeSnapshot } from '../crusadeSnapshot'
import type { ReportedScores } from '../handReports'
import type { Event, EventPlayer, Pairing } from '../records'
import type { Registration } from '../registrations'
import type { EventServiceResult } from '../service/answers'

/** The parts of a player's list that events use. */
export interface EventList {
  id: string
  name: string
  factionId: string
  detachmentNames: string[]
  pointsLimit: number
  colour?: string
}

interface OwnLists {
  loaded: boolean
  rosters: readonly EventList[]
  activeRoster: EventList | null
  /**
   * Locks and unlocks the player's lists to match their event registrations. `events`: only for these events, by id.
   */
  syncSubmissions(registrations: readonly Registration[], events?: readonly string[]): void
}

/** What a game system provides for the pages of its events. */
export interface EventGameAdapter {
  sizes: readonly number[]
  dispositions: readonly string[]
  useLists: <T>(pick: (lists: OwnLists) => T) => T
  /** A text that tells players where their lists are, if none can be offered here. */
  useListsElsewhere: () => string | undefined
  useCrusadeForces: () => readonly EventList[]
  /** Returns what a campaign shows of a list, by the list's id; undefined if it isn't a Crusade force. */
  useSnapshots: () => (listId: string) => Promise<EventServiceResult<CrusadeSnapshot | undefined>>
  /** English name of the rank. */
  rankAt: (xp: number) => string
  /** Fills in battle setup for the next time it opens. */
  trackGame: (event: Event, game?: Pairing, opponent?: EventPlayer) => void
  /** Corrects the player's own log of battles if the organizer has set other results. */
  followRulings: (games: readonly Pairing[], entrant: string) => void
  /** Corrects the player's own log if the game was tracked and its scores have now been typed in differently. */
  followReport: (game: Pairing, entrant: string, scores: ReportedScores) => void
  /** Tournaments that the player keeps track of without an organizer. */
  OwnTournaments: ComponentType
}

export const EventGameAdapterContext = createContext<EventGameAdapter | null>(null)

export function useEventGameAdapter(): EventGameAdapter {
  const game = use(EventGameAdapterContext)
  if (!game) throw new Error('A page of events is used without its game')
  return game
}

export const useOwnLists = <T>(pick: (lists: OwnLists) => T): T => useEventGameAdapter().useLists(pick)
