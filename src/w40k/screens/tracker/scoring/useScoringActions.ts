import { useMemo } from 'react'
import type { Side } from '@/battle/sides'
import { changeBattleFromSheet, useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { scoringActions } from './scoringActions'

const inSheet =
  <Args extends unknown[]>(change: (...args: Args) => void) =>
  (...args: Args) =>
    changeBattleFromSheet(() => change(...args))

/** Scoring actions for use in a sheet: the page behind it only updates once the tap has been handled. */
export function useScoringActions(side: Side, round: number) {
  const engine = useBattleEngine(({ scorePrimary, scoreSecondary, unscoreSecondary }) => ({
    scorePrimary,
    scoreSecondary,
    unscoreSecondary,
  }))
  return useMemo(() => {
    const { primary, secondary, tickPrimary, tickSecondary } = scoringActions(engine, side, round)
    return {
      primary: inSheet((vp: number) => primary(vp)),
      secondary: inSheet(secondary),
      tickPrimary: inSheet(tickPrimary),
      tickSecondary: inSheet(tickSecondary),
    }
  }, [engine, side, round])
}
