import { groupBy } from '@/basics/grouping'
import { remember } from '@/basics/remember'
import type { PublicGameStat, SideResult } from '@/events/gameStats'
import type { BattleResult } from '../records'
import { byWinRate, mean, type StatsRow, type Tally, table, tallyOf } from './stats'

/** What wins in the games of all players. */

/** A side fields several armies, or plays a game of its own: only who asks for these games counts them for factions. */
export const MULTI_ARMY_SOURCES: ReadonlySet<string> = new Set(['doubles', 'teams', 'dominatus'])
export const OWN_GAME_SOURCES: ReadonlySet<string> = new Set(['combat-patrol'])

export interface FactionStats extends Tally {
  factionId: string
  avgScore: number
  avgAgainst: number
  /** The games behind these averages. */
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
  /** Whether it counts for factions. */
  plain: boolean
}

const resultFor = (result: SideResult, side: SideResult): BattleResult => {
  if (result === 'draw') return 'draw'
  return result === side ? 'win' : 'loss'
}

/** Without the opponent's faction, a game has one side. */
function sidesOf(game: PublicGameStat): SidePlayed[] {
  const plain = !MULTI_ARMY_SOURCES.has(game.source) && !OWN_GAME_SOURCES.has(game.source)
  const first: SidePlayed = {
    result: resultFor(game.result, 'a'),
    factionId: game.factionA,
    opponentId: game.factionB,
    detachments: game.detachmentsA,
    mission: game.missionA,
    score: game.scoreA,
    against: game.scoreB,
    plain,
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
    plain,
  }
  return [first, second]
}

const allSides = remember((games: readonly PublicGameStat[]) => games.flatMap(sidesOf))

const factionSides = (games: readonly PublicGameStat[], mission?: string) =>
  allSides(games).filter((side) => side.plain && (!mission || side.mission === mission))

const named = (name: string | undefined) => (name ? [{ key: name, name }] : [])

/** With a mission, only the sides that played it. */
export function aggregateFactionStats(games: readonly PublicGameStat[], mission?: string): FactionStats[] {
  const factions = groupBy(factionSides(games, mission), ({ factionId }) => factionId)
  return [...factions]
    .map(([factionId, sides]) => ({
      factionId,
      ...tallyOf(sides.map(({ result }) => result)),
      avgScore: mean(sides.map(({ score }) => score)),
      avgAgainst: mean(sides.map(({ against }) => against)),
      scoredGames: sides.length,
      matchups: table(sides, ({ opponentId }) => named(opponentId)),
      missions: table(sides, (side) => named(side.mission)),
      detachments: table(sides, ({ detachments }) => detachments.flatMap(named)),
    }))
    .sort(byWinRate)
}

export const aggregateDetachmentStats = (games: readonly PublicGameStat[], mission?: string): StatsRow[] =>
  table(factionSides(games, mission), ({ factionId, detachments }) =>
    detachments.map((name) => ({ key: `${factionId}|${name}`, factionId, name })),
  )

/** Here all games count. */
export const aggregateMissionStats = (games: readonly PublicGameStat[]): StatsRow[] =>
  table(allSides(games), ({ mission }) => named(mission))

/** The missions played, and by how many sides; the most played first. */
export const listMissions = (games: readonly PublicGameStat[]): { name: string; games: number }[] =>
  aggregateMissionStats(games)
    .map(({ name, games }) => ({ name, games }))
    .sort((a, b) => b.games - a.games || a.name.localeCompare(b.name))
