import { useMemo } from 'react'
import type { Side } from '@/battle/sides'
import { changeInSheet, useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { TickCounts } from '@/w40k/battle/records'
import { LAST_ROUND } from '@/w40k/battle/rules/positions'
import { pointsOf, type ScoringForm } from './scoringForm'

/** Writes the points of a side in a round, for the sheets. The engine keeps them within their caps. */
export function useScoring(side: Side, round: number) {
  const { scorePrimary, scoreSecondary, unscoreSecondary, keepTicks } = useBattleEngine((engine) => ({
    scorePrimary: engine.scorePrimary,
    scoreSecondary: engine.scoreSecondary,
    unscoreSecondary: engine.unscoreSecondary,
    keepTicks: engine.keepTicks,
  }))
  return useMemo(() => {
    // What the end of the battle gives comes on top of the last round.
    const uncapRound = round === LAST_ROUND
    const primary = (vp: number, ticks?: TickCounts) =>
      changeInSheet(() => scorePrimary(Math.max(0, vp), round, side, { uncapRound, ticks }))
    const secondary = (name: string, vp: number) =>
      changeInSheet(() =>
        vp > 0 ? scoreSecondary(name, vp, round, side) : unscoreSecondary(name, round, side),
      )
    return {
      primary,
      secondary,
      tickPrimary: (form: ScoringForm, counts: TickCounts) => primary(pointsOf(form, counts), counts),
      tickSecondary(form: ScoringForm, counts: TickCounts, name: string) {
        changeInSheet(() => keepTicks({ side, round, name }, counts))
        secondary(name, pointsOf(form, counts))
      },
    }
  }, [side, round, scorePrimary, scoreSecondary, unscoreSecondary, keepTicks])
}
