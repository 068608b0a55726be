import type { Side } from '@/battle/sides'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import type { ScoringTickCounts } from '@/w40k/battle/records'
import { LAST_ROUND } from '@/w40k/battle/rules/positions'
import { pointsOfForm, type ScoringForm } from './scoringForm'

export type ScoringEngine = Pick<BattleEngine, 'scorePrimary' | 'scoreSecondary' | 'unscoreSecondary'>

/** Functions for entering a side's points in a round by hand. The engine applies the caps. */
export function scoringActions(
  { scorePrimary, scoreSecondary, unscoreSecondary }: ScoringEngine,
  side: Side,
  round: number,
) {
  // Points for the end of the battle come on top of the last round's cap.
  const uncapRound = round === LAST_ROUND
  const primary = (vp: number, ticks?: ScoringTickCounts) =>
    scorePrimary(Math.max(0, vp), round, side, { uncapRound, ticks })
  const secondary = (name: string, vp: number, ticks?: ScoringTickCounts) =>
    vp > 0 ? scoreSecondary(name, vp, round, side, { ticks }) : unscoreSecondary(name, round, side)
  return {
    primary,
    secondary,
    tickPrimary: (form: ScoringForm, counts: ScoringTickCounts) =>
      primary(pointsOfForm(form, counts), counts),
    tickSecondary: (form: ScoringForm, counts: ScoringTickCounts, name: string) =>
      secondary(name, pointsOfForm(form, counts), counts),
  }
}
