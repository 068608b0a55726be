import { account, identityOf } from '@/account/identity'
import { resultFromScores } from '@/basics/gameResult'
import { type HandScores, isReportedAs } from '@/events/handReports'
import type { Pairing } from '@/events/records'
import { isPlayed, resultAt } from '@/events/seatResult'
import { getEventBundle } from '@/events/service/reads'
import { whenLoaded } from '@/sync/whenLoaded'
import { battles } from '@/w40k/battle/BattlesProvider'
import { isRecent } from '@/w40k/battle/public/claims'
import type { BattleRecord } from '@/w40k/battle/records'

type Scores = Pick<BattleRecord, 'myScore' | 'opponentScore' | 'result' | 'conceded'> & Settled
type Settled = Pick<BattleRecord, 'organizerRuled' | 'disputeDismissedAt'>

/** Linked phones that disagree needn't settle it any more, also where the organizer agrees with this one. */
const SETTLED: Settled = { organizerRuled: true, disputeDismissedAt: undefined }

/**
 * The player's records of an event's game. Once one is reported, another that was begun for it is the next game's; in a
 * league the service alone knows of which game a battle is.
 */
function recordsOf(log: readonly BattleRecord[], game: Pairing, entrant: string): BattleRecord[] {
  const isNamed = (entrant === game.p1 ? game.p1Report : game.p2Report)?.battleId !== undefined
  return log.filter(
    ({ id, eventPairingId, eventOpponentId }) =>
      isReportedAs(game, entrant, id) || (!isNamed && !eventOpponentId && eventPairingId === game.id),
  )
}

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
    const scores: Scores = { myScore, opponentScore, result: resultAt(seat, game.result) }
    return recordsOf(log, game, entrant).flatMap((battle) => {
      const ruled: Scores = { ...scores, ...(battle.roomCode && SETTLED) }
      const fields = Object.keys(ruled) as (keyof Scores)[]
      if (fields.every((field) => battle[field] === ruled[field])) return []
      // A concession explains the result that it gave, and no other.
      return [[battle, battle.result === ruled.result ? ruled : { ...ruled, conceded: undefined }]]
    })
  })
}

/** The same for the scores that the player has typed in for a game. Whoever conceded has still lost. */
export const retyped = (
  log: readonly BattleRecord[],
  game: Pairing,
  entrant: string,
  { mine, theirs }: HandScores,
): [battle: BattleRecord, typed: Partial<Scores>][] =>
  recordsOf(log, game, entrant)
    .filter(({ myScore, opponentScore }) => myScore !== mine || opponentScore !== theirs)
    .map((battle) => {
      const result = resultFromScores(mine, theirs, battle.conceded)
      return [battle, { myScore: mine, opponentScore: theirs, result }]
    })

async function correctLog(corrections: (log: readonly BattleRecord[]) => [BattleRecord, Partial<Scores>][]) {
  await whenLoaded(battles.data)
  for (const [{ id }, scores] of corrections(battles.data.getState().battles))
    battles.updateBattle(id, scores)
}

/** What the organizer has ruled counts in the player's log, too. */
export const followRulings = (games: readonly Pairing[], entrant: string): Promise<void> =>
  correctLog((log) => overruled(log, games, entrant))

/** Also for who opens the battle, and not its event. */
export async function followEventOf(battle: BattleRecord): Promise<void> {
  if (!battle.eventId || !isRecent(battle)) return
  const identity = identityOf(account.getState())
  const { data } = await getEventBundle(battle.eventId)
  const me = data?.players.find(({ userId }) => userId === identity)
  if (data && me) await followRulings(data.pairings, me.id)
}

/** So does what the player has typed in at the event. */
export const followReport = (game: Pairing, entrant: string, scores: HandScores): Promise<void> =>
  correctLog((log) => retyped(log, game, entrant, scores))
