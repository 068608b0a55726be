import { memoize } from '@/basics/memoize'
import type { BattleRecord, BattleResult } from '../records'

// Statistics from the player's own log: how often they win, with what, against whom and in which role.

/** Rows with fewer games aren't ranked by their win rate. */
export const MIN_RANKED_GAMES = 5

export interface Tally {
  games: number
  wins: number
  draws: number
  losses: number
  /** Share of games won, from 0 to 1; a draw counts as half a win. */
  winRate: number
}

export interface StatsRow extends Tally {
  key: string
  /** Undefined for a row that isn't about a faction, such as a mission. */
  factionId?: string
  name: string
}

export function tallyOf(results: readonly BattleResult[]): Tally {
  const games = results.length
  const wins = results.filter((result) => result === 'win').length
  const draws = results.filter((result) => result === 'draw').length
  return { games, wins, draws, losses: games - wins - draws, winRate: games ? (wins + draws / 2) / games : 0 }
}

const rank = ({ games, winRate }: Pick<Tally, 'games' | 'winRate'>) =>
  games >= MIN_RANKED_GAMES ? winRate : -1

/** Sorts the best win rate first. Rows with few games come last, the most played first. */
export const byWinRate = <Row extends Pick<Tally, 'games' | 'winRate'>>(a: Row, b: Row): number =>
  rank(b) - rank(a) || b.games - a.games || b.winRate - a.winRate

type RowHead = Omit<StatsRow, keyof Tally>

/** Groups the battles into rows, such as one for each faction. `headsOf` returns the rows in which a battle counts. */
export function statsRows<Game extends { result: BattleResult }>(
  battles: readonly Game[],
  headsOf: (battle: Game) => RowHead[],
): StatsRow[] {
  const rows = new Map<string, { head: RowHead; results: BattleResult[] }>()
  for (const battle of battles) {
    for (const head of headsOf(battle)) {
      const row = rows.get(head.key)
      if (row) row.results.push(battle.result)
      else rows.set(head.key, { head, results: [battle.result] })
    }
  }
  return [...rows.values()].map(({ head, results }) => ({ ...head, ...tallyOf(results) })).sort(byWinRate)
}

const factionHead = (id: string): RowHead[] => (id ? [{ key: id, factionId: id, name: id }] : [])

function streaks(battles: readonly BattleRecord[]) {
  const oldestFirst = [...battles].sort((a, b) => (a.createdAt < b.createdAt ? -1 : 1))
  let currentStreak = 0
  let bestStreak = 0
  for (const { result } of oldestFirst) {
    currentStreak = result === 'win' ? currentStreak + 1 : 0
    bestStreak = Math.max(bestStreak, currentStreak)
  }
  return { currentStreak, bestStreak }
}

export const mean = (values: readonly number[]) =>
  values.length ? values.reduce((total, value) => total + value, 0) / values.length : 0

export const computeBattleLogStats = memoize((battles: readonly BattleRecord[]) => {
  const among = (isAmong: (battle: BattleRecord) => boolean) =>
    tallyOf(battles.filter(isAmong).map(({ result }) => result))
  return {
    overall: {
      ...among(() => true),
      avgFor: mean(battles.map(({ myScore }) => myScore)),
      avgAgainst: mean(battles.map(({ opponentScore }) => opponentScore)),
      ...streaks(battles),
    },
    asDefender: among(({ defender }) => defender === 'me'),
    asAttacker: among(({ defender }) => defender === 'opponent'),
    goingFirst: among(({ firstTurn }) => firstTurn === 'me'),
    goingSecond: among(({ firstTurn }) => firstTurn === 'opponent'),
    byFaction: statsRows(battles, ({ myFactionId }) => factionHead(myFactionId)),
    vsFaction: statsRows(battles, ({ opponentFactionId }) => factionHead(opponentFactionId)),
    byDetachment: statsRows(battles, ({ myFactionId, myDetachments = [] }) =>
      myDetachments.map((name) => ({ key: `${myFactionId}|${name}`, factionId: myFactionId, name })),
    ),
    byMission: statsRows(battles, ({ primaryMission }) =>
      primaryMission ? [{ key: primaryMission, name: primaryMission }] : [],
    ),
  }
})
