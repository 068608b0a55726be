import type { Pairing } from './records'
import { pairingWinner } from './swiss'

/** The entry that has won the one game of the last round; the cut decides, or the whole event without one. */
export function championOf(pairings: readonly Pairing[], elimination: boolean): string | null {
  const games = elimination ? pairings : pairings.filter(({ stage }) => stage === 'cut')
  const last = Math.max(...games.map(({ round }) => round))
  const [final, other] = games.filter(({ round }) => round === last)
  return final && !other ? pairingWinner(final) : null
}
