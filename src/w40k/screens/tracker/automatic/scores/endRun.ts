import type { Side } from '@/battle/sides'
import { isLinked } from '@/w40k/battle/engine/battle'
import type { BattleSession } from '@/w40k/battle/records'
import { missionOf, primaryBlocksAt, primaryInfo } from '@/w40k/battle/rules/cards/primaryMissions'
import {
  isScoringWindowAnswered,
  primaryBaseFor,
  primaryPointsLeftForRound,
} from '@/w40k/battle/rules/cards/primaryWindows'
import type { TrackerAutomation, TrackerFlowInputs, TrackerFlowState } from '../flow/flow'
import { withUnansweredScores } from './queue'
import type { FinalScoresState } from './records'

// The final sheets, which ask for each primary mission's points at the end of the battle.

/**
 * Starts ending the battle. `EndOfBattle` ends it once both sides have answered their final sheets; dismissing one
 * calls it off.
 */
export const withBattleEndStarted = (flow: TrackerFlowState, conceded?: Side): TrackerFlowState =>
  flow.endRun ? flow : { ...flow, endRun: { conceded, scored: [] } }

/** Ends a battle whose last phase is over, after asking for the scores that are still unanswered. */
export const withLastPhaseEnded = (
  flow: TrackerFlowState,
  scene: TrackerFlowInputs | null,
): TrackerFlowState => withBattleEndStarted(scene ? withUnansweredScores(flow, scene) : flow)

/**
 * Marks the side's final sheet as answered. Must be called before the sheet closes, or closing it counts as dismissing
 * it.
 */
export const withFinalScoreSubmitted = (flow: TrackerFlowState, side: Side): TrackerFlowState =>
  flow.endRun ? { ...flow, endRun: { ...flow.endRun, scored: [...flow.endRun.scored, side] } } : flow

function nextSide(battle: BattleSession, { scored }: FinalScoresState): Side | undefined {
  const { round } = battle
  const sides: readonly Side[] = isLinked(battle) ? ['me'] : ['me', 'opponent']
  return sides.find((side) => {
    const at = { round, side, window: 'endgame' } as const
    return (
      !scored.includes(side) &&
      !isScoringWindowAnswered(battle, at) &&
      primaryBlocksAt(primaryInfo(missionOf(battle, side)), round, 'endgame').length > 0 &&
      primaryPointsLeftForRound(battle, at) > primaryBaseFor(battle, at)
    )
  })
}

export const endOfBattleAutomation: TrackerAutomation = {
  closed(flow, sheet) {
    const isAtEnd = sheet.kind === 'primary' && sheet.window === 'endgame'
    return isAtEnd && !flow.endRun?.scored.includes(sheet.side) ? { ...flow, endRun: null } : flow
  },
  act(flow, { session }) {
    const { endRun, dueScores } = flow
    if (!endRun || endRun.isOver || dueScores.length || nextSide(session, endRun)) return null
    return { flow: { ...flow, endRun: { ...endRun, isOver: true } }, run: () => {} }
  },
  due({ endRun }, { session }) {
    const side = endRun && nextSide(session, endRun)
    return side ? { sheet: { kind: 'primary', side, round: session.round, window: 'endgame' } } : null
  },
}
