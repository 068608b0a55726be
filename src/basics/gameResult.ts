// How a game ended, as one of its players sees it.

export const GAME_RESULTS = ['win', 'draw', 'loss'] as const
export type GameResult = (typeof GAME_RESULTS)[number]

export const asGameResult = (value: unknown): GameResult | undefined =>
  GAME_RESULTS.find((result) => result === value)

/** The counter that each result increases, in tables and records. */
export const COUNT_FIELD_OF_RESULT = { win: 'wins', draw: 'draws', loss: 'losses' } as const satisfies Record<
  GameResult,
  string
>

/** A player who concedes has lost, whatever the scores say. */
export function resultFromScores(mine: number, theirs: number, conceded?: 'me' | 'opponent'): GameResult {
  if (conceded) return conceded === 'me' ? 'loss' : 'win'
  if (mine === theirs) return 'draw'
  return mine > theirs ? 'win' : 'loss'
}
