import { notReached } from '@/events/service/answers'
import { postGameClaim, submitGameStats } from '@/events/service/gameStats'
import { reportLeagueGame, reportPairingResult } from '@/events/service/results'
import { createTurns } from '@/platform/turns'
import type { BattleRecord } from '../records'
import { publishList } from './archive'
import { entersPublicStats, gameKeyFor, opponentListToPublish, toStatsRow } from './publicGame'

/** What the service hears of a finished battle without a tap: the public statistics and the event. */

async function submitGame(battle: BattleRecord): Promise<boolean> {
  if (!entersPublicStats(battle)) return true
  const listA = await publishList(battle.myList)
  const listB = await publishList(opponentListToPublish(battle))
  const row = { ...toStatsRow(battle), listA, listB }
  return battle.roomCode ? postGameClaim(row) : submitGameStats([row])
}

/** A game that nobody paired is reported once: later its player may have typed it in, and it would count twice. */
async function reportEventResult(battle: BattleRecord, again: boolean): Promise<boolean> {
  const { eventId, eventPairingId, eventOpponentId, myScore, opponentScore } = battle
  let report: Promise<{ error: string | null }> | undefined
  if (eventPairingId) report = reportPairingResult(eventPairingId, myScore, opponentScore, battle)
  else if (eventId && eventOpponentId && !again)
    report = reportLeagueGame(eventId, eventOpponentId, myScore, opponentScore, gameKeyFor(battle), battle)
  const error = (await report)?.error
  if (error) console.warn('The event did not take the result; its organizer can enter it:', error)
  return !eventPairingId || error !== notReached()
}

const inTurn = createTurns()

/**
 * Told again after its scores have changed, a battle counts as it is then. Nothing waits for this. Answers whether the
 * service has heard of it; `again` says that it may have not.
 */
export const tellService = (battle: BattleRecord, again = false): Promise<boolean> =>
  inTurn(async () => {
    const heard = await Promise.all([reportEventResult(battle, again), submitGame(battle)])
    return heard.every(Boolean)
  })
