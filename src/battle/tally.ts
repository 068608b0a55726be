import type { GameResult } from '@/basics/gameResult'

// Totals over the results of many games.

export interface GameTally {
  played: number
  wins: number
  draws: number
  losses: number
}

export function tallyOf(games: readonly { result?: GameResult }[] = []): GameTally {
  const count = (result: GameResult) => games.filter((game) => game.result === result).length
  return { played: games.length, wins: count('win'), draws: count('draw'), losses: count('loss') }
}

/** Wins, draws and losses, as "3-1-2". */
export const tallyText = ({ wins, draws, losses }: GameTally): string => `${wins}-${draws}-${losses}`

/** Share of all games that were won, in percent, rounded half up. */
export const winRate = ({ wins, played }: GameTally): number => Math.round((100 * wins) / Math.max(1, played))
