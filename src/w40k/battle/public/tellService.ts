import { postGameClaim, submitGameStats } from '@/events/service/gameStats'
import { reportLeagueGame, reportPairingResult } from '@/events/service/results'
import { createTurns } from '@/platform/turns'
import type { BattleRecord } from '../records'
import { publishList } from './archive'
import { entersPublicStats, gameKeyFor, opponentListToPublish, toStatsRow } from './publicGame'

/** What the service hears of a finished battle without a tap: the public statistics and the event. */

async function submitGame(battle: BattleRecord): Promise<void> {
  if (!entersPublicStats(battle)) return
  const listA = await publishList(battle.myList)
  const listB = await publishList(opponentListToPublish(battle))
  const row = { ...toStatsRow(battle), listA, listB }
  await (battle.roomCode ? postGameClaim(row) : submitGameStats([row]))
}

async function reportEventResult(battle: BattleRecord): Promise<void> {
  const { eventId, eventPairingId, eventOpponentId, myScore, opponentScore } = battle
  let report: Promise<{ error: string | null }> | undefined
  if (eventPairingId) report = reportPairingResult(eventPairingId, myScore, opponentScore, battle)
  else if (eventId && eventOpponentId)
    report = reportLeagueGame(eventId, eventOpponentId, myScore, opponentScore, gameKeyFor(battle), battle)
  const error = (await report)?.error
  if (error) console.warn('The event did not take the result; its organizer can enter it:', error)
}

const inTurn = createTurns()

/** Told again after its scores have changed, a battle counts as it is then. Nothing waits for this. */
export const tellService = (battle: BattleRecord): Promise<unknown> =>
  inTurn(() => Promise.all([reportEventResult(battle), submitGame(battle)]))
