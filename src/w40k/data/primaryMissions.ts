import type { Disposition, PrimaryMission } from './missions'
import records from './primaryMissions.json'

/** A mission of the deck, and the pairing of dispositions that plays it. */
interface DeckMission extends PrimaryMission {
  name: string
  disposition: Disposition
  opponent: Disposition
}

const DECK = records as DeckMission[]
const byName = new Map(DECK.map((mission) => [mission.name, mission]))

export const deckMission = (name: string | undefined): PrimaryMission | undefined => byName.get(name ?? '')

/** What a player of one disposition plays against an opponent of another. */
export const primaryMissionFor = (mine: string | undefined, theirs: string | undefined): string | undefined =>
  DECK.find(({ disposition, opponent }) => disposition === mine && opponent === theirs)?.name
