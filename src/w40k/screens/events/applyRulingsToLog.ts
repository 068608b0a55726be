import { account, identityOf } from '@/account/identity'
import { resultFromScores } from '@/basics/gameResult'
import { isReportedFromBattle, type ReportedScores } from '@/events/handReports'
import type { Pairing } from '@/events/records'
import { isPlayed, resultForSeat } from '@/events/seatResult'
import { getEventBundle } from '@/events/service/reads'
import { whenLoaded } from '@/sync/whenLoaded'
import { battles } from '@/w40k/battle/BattlesProvider'
import { isRecentBattle } from '@/w40k/battle/public/claims'
import type { BattleRecord } from '@/w40k/battle/records'

type Scores = Pick<BattleRecord, 'myScore' | 'opponentScore' | 'result' | 'conceded'> & Settled
type Settled = Pick<BattleRecord, 'organizerRuled' | 'disputeDismissedAt'>

/** Ends a dispute between linked phones, even if the organizer's ruling confirms this phone's scores. */
const SETTLED: Settled = { organizerRuled: true, disputeDismissedAt: undefined }

/**
 * The player's logged battles for an event game. Once one of them has been reported, only that one counts. League
 * battles count only if reported.
 */
function recordsOf(log: readonly BattleRecord[], game: Pairing, entrant: string): BattleRecord[] {
  const isNamed = (entrant === game.p1 ? game.p1Report : game.p2Report)?.battleId !== undefined
  return log.filter(
    ({ id, eventPairingId, eventOpponentId }) =>
      isReportedFromBattle(game, entrant, id) || (!isNamed && !eventOpponentId && eventPairingId === game.id),
  )
}

/** The entrant's logged battles that differ from the organizer's rulings, each with the scores of the ruling. */
export function rulingCorrections(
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
    const scores: Scores = { myScore, opponentScore, result: resultForSeat(seat, game.result) }
    return recordsOf(log, game, entrant).flatMap((battle) => {
      const ruled: Scores = { ...scores, ...(battle.roomCode && SETTLED) }
      const fields = Object.keys(ruled) as (keyof Scores)[]
      if (fields.every((field) => battle[field] === ruled[field])) return []
      // Drop the concession if the result changes, since it only explains the old one.
      return [[battle, battle.result === ruled.result ? ruled : { ...ruled, conceded: undefined }]]
    })
  })
}

/** Corrections to the player's logged battles, if they differ from the scores typed in for the game. */
export const typedScoreCorrections = (
  log: readonly BattleRecord[],
  game: Pairing,
  entrant: string,
  { mine, theirs }: ReportedScores,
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

/** Corrects the player's battle log to match the organizer's rulings. */
export const applyRulingsToLog = (games: readonly Pairing[], entrant: string): Promise<void> =>
  correctLog((log) => rulingCorrections(log, games, entrant))

/** Corrects the log by the rulings of the battle's event, for a player who opens the battle but not the event. */
export async function applyRulingsForBattle(battle: BattleRecord): Promise<void> {
  if (!battle.eventId || !isRecentBattle(battle)) return
  const identity = identityOf(account.getState())
  const { data } = await getEventBundle(battle.eventId)
  const me = data?.players.find(({ userId }) => userId === identity)
  if (data && me) await applyRulingsToLog(data.pairings, me.id)
}

/** Corrects the player's battle log to match the scores typed in at the event. */
export const applyTypedScoresToLog = (
  game: Pairing,
  entrant: string,
  scores: ReportedScores,
): Promise<void> => correctLog((log) => typedScoreCorrections(log, game, entrant, scores))
