import { serviceUnreachableText } from '@/events/service/answers'
import { postGameClaim, submitGameStats } from '@/events/service/gameStats'
import { reportLeagueGame, reportPairingResult } from '@/events/service/results'
import { createSerialQueue } from '@/platform/serialQueue'
import type { BattleRecord } from '../records'
import { publishList } from './archive'
import { entersPublicStats, gameKeyFor, opponentListToPublish, toStatsRow } from './publicGame'

// Reports finished battles automatically to the public statistics and to their event.

async function submitGame(battle: BattleRecord): Promise<boolean> {
  if (!entersPublicStats(battle)) return true
  const listA = await publishList(battle.myList)
  const listB = await publishList(opponentListToPublish(battle))
  const row = { ...toStatsRow(battle), listA, listB }
  return battle.roomCode ? postGameClaim(row) : submitGameStats([row])
}

async function reportEventResult(battle: BattleRecord): Promise<boolean> {
  const { eventId, eventPairingId, eventOpponentId, myScore, opponentScore } = battle
  const paired = eventPairingId
    ? await reportPairingResult(eventPairingId, myScore, opponentScore, battle)
    : undefined
  // Whether the battle has no pairing, or has lost it because the organizer cancelled or re-paired the round. In a
  // league, it then still counts as a game without a round.
  const isFree = !paired || /not a player in this pairing/i.test(paired.error ?? '')
  const free =
    isFree && eventId && eventOpponentId
      ? await reportLeagueGame(eventId, eventOpponentId, myScore, opponentScore, gameKeyFor(battle), battle)
      : paired
  const error = free?.error
  if (error) console.warn('The event did not take the result; its organizer can enter it:', error)
  return error !== serviceUnreachableText()
}

const inTurn = createSerialQueue()

/**
 * Reports a battle, or its changed scores, to the service. Runs in the background. Returns whether the service has
 * received it.
 */
export const submitBattle = (battle: BattleRecord): Promise<boolean> =>
  inTurn(async () => {
    const heard = await Promise.all([reportEventResult(battle), submitGame(battle)])
    return heard.every(Boolean)
  })
