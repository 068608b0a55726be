import type { GameResult } from '@/basics/gameResult'
import type { Pairing, SeatResult } from './records'

export type PlayedPairing<T> = T & { p2: string; result: SeatResult }

/** Whether a game was played. Byes don't count. */
export const isPlayed = <T extends Pick<Pairing, 'p2' | 'result'>>(game: T): game is PlayedPairing<T> =>
  game.p2 !== null && game.result !== undefined

/** The result that follows from the scores. `lead` is the smallest lead that wins. */
export function seatResultFromScores(first: number, second: number, lead = 1): SeatResult {
  if (first - second >= lead) return 'p1'
  return second - first >= lead ? 'p2' : 'draw'
}

/** The result from the view of the player in that seat. */
export function resultForSeat(seat: 'p1' | 'p2', result: SeatResult): GameResult {
  if (result === 'draw') return 'draw'
  return result === seat ? 'win' : 'loss'
}
