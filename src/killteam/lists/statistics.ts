import { withLocalDecimals } from '@/i18n/tr'
import type { KTGameRecord, KTRoster } from './records'

// Totals over all games of all rosters.

export interface PlayedGame {
  game: KTGameRecord
  /** The name of the roster. */
  roster: string
  rosterId: string
}

/** All games, newest first. */
export const playedGames = (rosters: readonly KTRoster[]): PlayedGame[] =>
  rosters
    .flatMap(({ id, name, games = [] }) => games.map((game) => ({ game, roster: name, rosterId: id })))
    .sort((a, b) => (a.game.at < b.game.at ? 1 : a.game.at > b.game.at ? -1 : 0))

/** The mean of a side's points with one decimal place, rounded half up. */
export function meanPoints(games: readonly PlayedGame[], side: 'us' | 'them'): string {
  const sum = games.reduce((total, { game }) => total + game[side], 0)
  return withLocalDecimals((Math.floor((sum * 10) / Math.max(1, games.length) + 0.5) / 10).toFixed(1))
}

export interface GameGroup {
  label: string
  games: PlayedGame[]
}

/** Groups games by their label, the largest group first. Games without a label are left out. */
export function groupGames(
  games: readonly PlayedGame[],
  labelOf: (game: PlayedGame) => string | undefined,
): GameGroup[] {
  const groups = new Map<string, PlayedGame[]>()
  for (const game of games) {
    const label = labelOf(game)
    if (label) groups.set(label, [...(groups.get(label) ?? []), game])
  }
  return [...groups]
    .map(([label, members]) => ({ label, games: members }))
    .sort((a, b) => b.games.length - a.games.length || a.label.localeCompare(b.label))
}
