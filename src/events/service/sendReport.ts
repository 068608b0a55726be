import {
  gameToReport,
  handReportRefusal,
  type ReportEffect,
  type ReportedScores,
  reportEffect,
} from '../handReports'
import type { Pairing } from '../records'
import { reportLeagueGame, reportPairingResult } from './results'

export interface GameReportByHand {
  eventId: string
  /** Id of the reporting player's entry in the event. `opponent` is the id of the other player's entry. */
  player: string
  opponent: string
  scores: ReportedScores
  pairings: readonly Pairing[]
  /** The game to correct. If missing, the report goes to the game that it fits, or creates a new one. */
  target?: Pairing
  /** Identifies a new game, so that it counts once even if it is sent twice. */
  key: string
}

/** Reports a game that was not tracked. Sends nothing if the organizer has already ruled on the game. */
export async function reportGameByHand(
  report: GameReportByHand,
): Promise<{ error: string | null; effect: ReportEffect }> {
  const { eventId, player, opponent, scores, pairings, key } = report
  const game = report.target ?? gameToReport(pairings, player, opponent)
  const effect = reportEffect(game, player, scores)
  if (effect === 'ruled') return { error: handReportRefusal('the organizer has ruled'), effect }
  const { mine, theirs } = scores
  const { error } = game
    ? await reportPairingResult(game.id, mine, theirs)
    : await reportLeagueGame(eventId, opponent, mine, theirs, key)
  return { error: error === null ? null : handReportRefusal(error), effect }
}
