import { type ComponentType, createContext, use } from 'react'
import type { CrusadeSnapshot } from '../crusadeSnapshot'
import type { HandScores } from '../handReports'
import type { Event, EventPlayer, Pairing } from '../records'
import type { Registration } from '../registrations'
import type { EventResult } from '../service/answers'

/** A player's list, as far as an event knows it. */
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
  /** Holds the lists that were entered while the organizers lock them. */
  syncSubmissions(registrations: readonly Registration[], events?: readonly string[]): void
}

/** What the events' pages ask of the game that is played there. */
export interface EventGame {
  sizes: readonly number[]
  dispositions: readonly string[]
  useLists: <T>(pick: (lists: OwnLists) => T) => T
  /** Says where the player's lists are that events don't offer here. */
  useListsElsewhere: () => string | undefined
  useCrusadeForces: () => readonly EventList[]
  /** What a campaign shows of a list, by its id; nothing for one that is no Crusade force. */
  useSnapshots: () => (listId: string) => Promise<EventResult<CrusadeSnapshot | undefined>>
  /** In English. */
  rankAt: (xp: number) => string
  /** What battle setup opens with next. */
  trackGame: (event: Event, game?: Pairing, opponent?: EventPlayer) => void
  /** Hears of an entrant's games, whose results the organizer may have set. */
  followRulings: (games: readonly Pairing[], entrant: string) => void
  /** Hears what the player has typed in for a game, which may have been tracked. */
  followReport: (game: Pairing, entrant: string, scores: HandScores) => void
  /** Those that the player keeps without an organizer. */
  OwnTournaments: ComponentType
}

export const EventGameContext = createContext<EventGame | null>(null)

export function useEventGame(): EventGame {
  const game = use(EventGameContext)
  if (!game) throw new Error('A page of events is used without its game')
  return game
}

export const useLists = <T>(pick: (lists: OwnLists) => T): T => useEventGame().useLists(pick)
