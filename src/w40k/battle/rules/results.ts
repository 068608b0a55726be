import { resultFromScores } from '@/basics/gameResult'
import type { BySide, Side } from '@/battle/sides'
import { trk } from '@/i18n/tr'
import { BATTLE_READY_VP, isBattleReady } from '@/w40k/data/missions'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import type { BattleRecord, BattleResult, BattleSession, SideScore } from '../records'

export const RESULT_ORDER: readonly BattleResult[] = ['win', 'loss', 'draw']

export const RESULT_META: Record<BattleResult, { label: string; abbreviation: string }> = {
  win: { label: trk('Victory'), abbreviation: trk('W') },
  loss: { label: trk('Defeat'), abbreviation: trk('L') },
  draw: { label: trk('Draw'), abbreviation: trk('D') },
}

export function battleTally(records: readonly Pick<BattleRecord, 'result'>[]): Record<BattleResult, number> {
  const tally = { win: 0, loss: 0, draw: 0 }
  for (const { result } of records) tally[result]++
  return tally
}

export const playerTotal = ({ primary, secondary }: SideScore): number => primary + secondary

/**
 * Whether each side is Battle Ready. In doubles, both of its armies must be, so that all phones add the same points.
 */
export function battleReadySides(session: BattleSession): BySide<boolean> {
  const { doubles, myBattleReady, myPartnerArmy, opponentArmy, opponentPartnerArmy } = session
  const isReady = (partner?: SharedArmy) => !doubles || isBattleReady(partner?.battleReady)
  return {
    me: myBattleReady === true && isReady(myPartnerArmy),
    opponent: isBattleReady(opponentArmy?.battleReady) && isReady(opponentPartnerArmy),
  }
}

/** Both sides' victory points, including those for a Battle Ready army. */
export function finalScores(session: BattleSession): BySide<number> {
  const ready = battleReadySides(session)
  const total = (side: Side) => playerTotal(session[side]) + (ready[side] ? BATTLE_READY_VP : 0)
  return { me: total('me'), opponent: total('opponent') }
}

// ---- Battle points ----

/** Both players' battle points add up to this; the margin of their scores decides how they are divided. */
export const BATTLE_POINTS_TOTAL = 20

const finite = (value: unknown): number => (Number.isFinite(value) ? (value as number) : 0)

/**
 * Battle points of the player who is ahead: half of all battle points for a lead of up to 5 points, and one more for
 * every further 5 points or part of 5.
 */
export function leaderBattlePoints(margin: number): number {
  const whole = Math.trunc(Math.abs(finite(margin)))
  return Math.min(BATTLE_POINTS_TOTAL, BATTLE_POINTS_TOTAL / 2 + Math.max(0, Math.ceil(whole / 5) - 1))
}

export function battlePointsFor(mine: number, theirs: number): BySide<number> {
  const lead = finite(mine) - finite(theirs)
  const leader = leaderBattlePoints(lead)
  const other = BATTLE_POINTS_TOTAL - leader
  return lead >= 0 ? { me: leader, opponent: other } : { me: other, opponent: leader }
}

export function resultFromBattlePoints(mine: number, theirs: number): BattleResult {
  const { me, opponent } = battlePointsFor(mine, theirs)
  return resultFromScores(me, opponent)
}

/** The result that follows from these scores, or from a concession. */
export function resultOf(
  { conceded, battlePoints, eventId }: Pick<BattleSession, 'conceded' | 'battlePoints' | 'eventId'>,
  { me, opponent }: BySide<number>,
): BattleResult {
  if (battlePoints && !eventId && !conceded) return resultFromBattlePoints(me, opponent)
  return resultFromScores(me, opponent, conceded)
}

export function sessionBattlePoints(session: BattleSession): BySide<number> | undefined {
  if (!session.battlePoints) return undefined
  const { me, opponent } = finalScores(session)
  return battlePointsFor(me, opponent)
}

export const recordBattlePoints = (record: BattleRecord): BySide<number> | undefined =>
  record.battlePoints && !record.conceded ? battlePointsFor(record.myScore, record.opponentScore) : undefined
