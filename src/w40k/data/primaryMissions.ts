import type { Disposition, PrimaryMission } from './missions'
import records from './primaryMissions.json'

/** A mission of the deck, with the pairing of dispositions that it is for. */
interface DeckMission extends PrimaryMission {
  name: string
  disposition: Disposition
  opponent: Disposition
}

const DECK = records as DeckMission[]
const byName = new Map(DECK.map((mission) => [mission.name, mission]))

export const deckMissionByName = (name: string | undefined): PrimaryMission | undefined =>
  byName.get(name ?? '')

/** The primary mission of a player with one disposition against an opponent with another. */
export const primaryMissionFor = (mine: string | undefined, theirs: string | undefined): string | undefined =>
  DECK.find(({ disposition, opponent }) => disposition === mine && opponent === theirs)?.name
