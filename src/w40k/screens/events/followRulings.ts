import type { Pairing } from '@/events/records'
import { isPlayed, resultAt } from '@/events/seatResult'
import { whenLoaded } from '@/sync/whenLoaded'
import { battles } from '@/w40k/battle/BattlesProvider'
import type { BattleRecord } from '@/w40k/battle/records'

type Scores = Pick<BattleRecord, 'myScore' | 'opponentScore' | 'result' | 'conceded'>

/** Logged battles of an entrant that say something else than the organizer, with what counts. */
export function overruled(
  log: readonly BattleRecord[],
  games: readonly Pairing[],
  entrant: string,
): [battle: BattleRecord, ruled: Scores][] {
  return games.filter(isPlayed).flatMap((game) => {
    const { p1, p2, p1Score, p2Score, organizerRuled } = game
    if (!organizerRuled || p1Score === undefined || p2Score === undefined) return []
    if (entrant !== p1 && entrant !== p2) return []
    const seat = entrant === p1 ? 'p1' : 'p2'
    const [myScore, opponentScore] = seat === 'p1' ? [p1Score, p2Score] : [p2Score, p1Score]
    const ruled: Scores = { myScore, opponentScore, result: resultAt(seat, game.result) }
    const fields = Object.keys(ruled) as (keyof Scores)[]
    return (
      log
        .filter(({ id, eventPairingId }) => eventPairingId === game.id || id === game.battleId)
        .filter((battle) => fields.some((field) => battle[field] !== ruled[field]))
        // A concession explains the result that it gave, and no other.
        .map((battle) => [battle, battle.result === ruled.result ? ruled : { ...ruled, conceded: undefined }])
    )
  })
}

/** What the organizer has ruled counts in the player's log, too. */
export async function followRulings(games: readonly Pairing[], entrant: string): Promise<void> {
  await whenLoaded(battles.data)
  for (const [{ id }, ruled] of overruled(battles.data.getState().battles, games, entrant))
    battles.updateBattle(id, ruled)
}
