import { groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import type { PublicGameStat, SideResult } from '@/events/gameStats'
import type { BattleResult } from '../records'
import { byWinRate, mean, type StatsRow, statsRows, type Tally, tallyOf } from './stats'

// Statistics from the games of all players, by faction and by mission.

/** Kinds of games in which a side fields several armies, so they count for no faction. */
export const MULTI_ARMY_SOURCES: ReadonlySet<string> = new Set(['doubles', 'teams', 'dominatus'])
/** Kinds of games that faction statistics include only if that kind is selected. */
export const OWN_GAME_SOURCES: ReadonlySet<string> = new Set(['combat-patrol'])

export interface FactionStats extends Tally {
  factionId: string
  avgScore: number
  avgAgainst: number
  /** Number of games from which the average scores are calculated. */
  scoredGames: number
  matchups: StatsRow[]
  missions: StatsRow[]
  detachments: StatsRow[]
}

/** One side's view of a game. */
interface SidePlayed {
  result: BattleResult
  factionId: string
  opponentId?: string
  detachments: readonly string[]
  mission?: string
  score: number
  against: number
  /** Kind of event that the game belongs to, such as "league"; "personal" for most games outside events. */
  source: string
}

const resultFor = (result: SideResult, side: SideResult): BattleResult => {
  if (result === 'draw') return 'draw'
  return result === side ? 'win' : 'loss'
}

/** Both sides of a game, or only one if the opponent's faction is unknown. */
function sidesOf(game: PublicGameStat): SidePlayed[] {
  const first: SidePlayed = {
    result: resultFor(game.result, 'a'),
    factionId: game.factionA,
    opponentId: game.factionB,
    detachments: game.detachmentsA,
    mission: game.missionA,
    score: game.scoreA,
    against: game.scoreB,
    source: game.source,
  }
  if (!game.factionB) return [first]
  const second: SidePlayed = {
    result: resultFor(game.result, 'b'),
    factionId: game.factionB,
    opponentId: game.factionA,
    detachments: game.detachmentsB,
    mission: game.missionB,
    score: game.scoreB,
    against: game.scoreA,
    source: game.source,
  }
  return [first, second]
}

const allSides = memoize((games: readonly PublicGameStat[]) => games.flatMap(sidesOf))

interface Asked {
  /** The selected kind of games. */
  source?: string
  /** Counts only the sides that played this mission. */
  mission?: string
}

const factionSides = (games: readonly PublicGameStat[], { source, mission }: Asked) =>
  allSides(games).filter(
    (side) =>
      !MULTI_ARMY_SOURCES.has(side.source) &&
      (!OWN_GAME_SOURCES.has(side.source) || side.source === source) &&
      (!mission || side.mission === mission),
  )

const named = (name: string | undefined) => (name ? [{ key: name, name }] : [])

export function aggregateFactionStats(games: readonly PublicGameStat[], asked: Asked = {}): FactionStats[] {
  const factions = groupBy(factionSides(games, asked), ({ factionId }) => factionId)
  return [...factions]
    .map(([factionId, sides]) => ({
      factionId,
      ...tallyOf(sides.map(({ result }) => result)),
      avgScore: mean(sides.map(({ score }) => score)),
      avgAgainst: mean(sides.map(({ against }) => against)),
      scoredGames: sides.length,
      matchups: statsRows(sides, ({ opponentId }) => named(opponentId)),
      missions: statsRows(sides, (side) => named(side.mission)),
      detachments: statsRows(sides, ({ detachments }) => detachments.flatMap(named)),
    }))
    .sort(byWinRate)
}

export const aggregateDetachmentStats = (games: readonly PublicGameStat[], asked: Asked = {}): StatsRow[] =>
  statsRows(factionSides(games, asked), ({ factionId, detachments }) =>
    detachments.map((name) => ({ key: `${factionId}|${name}`, factionId, name })),
  )

/** Counts all games, of whatever kind. */
export const aggregateMissionStats = (games: readonly PublicGameStat[]): StatsRow[] =>
  statsRows(allSides(games), ({ mission }) => named(mission))

/** The missions, the most played first. `games` counts a game twice if both sides played the mission. */
export const listMissions = (games: readonly PublicGameStat[]): { name: string; games: number }[] =>
  aggregateMissionStats(games)
    .map(({ name, games }) => ({ name, games }))
    .sort((a, b) => b.games - a.games || a.name.localeCompare(b.name))
