import { teamFormatFor } from './kinds'
import type { Event, Pairing } from './records'
import { pairingWinner } from './swiss'

export const isCutGame = ({ stage }: Pick<Pairing, 'stage'>): boolean => stage === 'cut'

/** The games of the event's bracket. Empty until it is drawn; open and team events never have one. */
export function bracketOf({ kind, pairing }: Pick<Event, 'kind' | 'pairing'>, pairings: readonly Pairing[]) {
  if (pairing === 'open' || teamFormatFor(kind) !== 'none') return []
  return pairing === 'elimination' ? pairings : pairings.filter(isCutGame)
}

/** Whether the player can still be paired: once the bracket is drawn, nobody can enter it or return to it. */
export function mayBePaired(
  event: Pick<Event, 'kind' | 'pairing'>,
  pairings: readonly Pairing[],
  player: string | undefined,
): boolean {
  const bracket = bracketOf(event, pairings)
  if (!bracket.length) return true
  const last = Math.max(...bracket.map(({ round }) => round))
  const games = bracket.filter(({ round }) => round === last)
  return games.some((game) => {
    const winner = pairingWinner(game)
    return winner ? winner === player && games.length > 1 : game.p1 === player || game.p2 === player
  })
}

/**
 * The winner of the final, which is the only game of the last round. `elimination`: all games are knockout games, not
 * only those of the cut with the best players.
 */
export function championOf(pairings: readonly Pairing[], elimination: boolean): string | null {
  const games = elimination ? pairings : pairings.filter(isCutGame)
  const last = Math.max(...games.map(({ round }) => round))
  const [final, other] = games.filter(({ round }) => round === last)
  return final && !other ? pairingWinner(final) : null
}
