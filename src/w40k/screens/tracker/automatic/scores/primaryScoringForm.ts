import type { BattleEngine } from '@/w40k/battle/engine/engine'
import type { BattleSession, ScoringTickCounts } from '@/w40k/battle/records'
import { missionOf, primaryBlocksAt, primaryInfo } from '@/w40k/battle/rules/cards/primaryMissions'
import {
  primaryBaseFor,
  primaryPointsLeftForRound,
  primaryRoundLimit,
  primaryRoundMax,
} from '@/w40k/battle/rules/cards/primaryWindows'
import { pointsOfForm, type ScoringForm } from '../../scoring/scoringForm'
import type { TrackerFlowStore } from '../flow/flowStore'
import type { TrackerSheetOf } from '../flow/sheets'
import { withFinalScoreSubmitted } from './endRun'
import { withoutDueScore } from './queue'

// What a score sheet for primary points asks, and how the answer is stored.

type PrimarySheet = TrackerSheetOf<'primary'>

export interface PrimaryScoringForm extends ScoringForm {
  mission: string
  /** The most points that the mission can give in the whole round. The battle's limit may leave room for fewer. */
  countCap: number
  /** The most points that can still count in the round, given those of the other rounds. */
  roundCap: number
  /** Points already scored in the round's other scoring windows, up to `roundCap`. */
  base: number
}

export function primaryScoringForm(
  battle: BattleSession,
  { side, round, window }: PrimarySheet,
): PrimaryScoringForm {
  const mission = missionOf(battle, side)
  const countCap = primaryRoundLimit(battle, { round, side, window })
  const roundCap = primaryPointsLeftForRound(battle, { round, side, window })
  const base = window === 'all' ? 0 : Math.min(roundCap, primaryBaseFor(battle, { round, side, window }))
  const blocks = primaryBlocksAt(primaryInfo(mission), round, window)
  return {
    mission,
    blocks,
    countCap,
    roundCap,
    base,
    cap: roundCap - base,
    turnCap: primaryRoundMax(battle, side),
  }
}

/**
 * Points for all ticked lines, even above the battle's limit: the surplus counts if the score of another round is
 * lowered later.
 */
export const tickedPoints = (form: PrimaryScoringForm, ticks: ScoringTickCounts): number =>
  pointsOfForm({ ...form, cap: Math.max(0, form.countCap - form.base) }, ticks)

interface Answer {
  sheet: PrimarySheet
  points: number
  ticks: ScoringTickCounts
}

/** Writes the points, and closes the sheet. */
export function submitPrimaryScore(
  flow: Pick<TrackerFlowStore, 'change' | 'close'>,
  engine: Pick<BattleEngine, 'scorePrimary' | 'scoreWindow'>,
  { sheet: { side, round, window, adjust, due }, points, ticks }: Answer,
): void {
  if (window === 'all')
    engine.scorePrimary(points, round, side, { uncapRound: true, ticks: adjust ? undefined : ticks })
  else engine.scoreWindow(points, { round, side, window }, ticks)
  flow.change((now) =>
    window === 'endgame' ? withFinalScoreSubmitted(now, side) : withoutDueScore(now, due),
  )
  flow.close()
}
