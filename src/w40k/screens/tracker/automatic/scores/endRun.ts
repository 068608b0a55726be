import type { Side } from '@/battle/sides'
import { isLinked } from '@/w40k/battle/engine/battle'
import type { BattleSession } from '@/w40k/battle/records'
import { missionOf, primaryBlocksAt, primaryInfo } from '@/w40k/battle/rules/cards/primaryMissions'
import { isWindowAnswered, primaryBaseFor, primaryRoundLeft } from '@/w40k/battle/rules/cards/primaryWindows'
import type { Flow, FlowPart, FlowScene } from '../flow/flow'
import { withUnanswered } from './queue'
import type { EndRun } from './records'

// The final sheets, which ask for each primary mission's points at the end of the battle.

/**
 * Starts ending the battle. `EndOfBattle` ends it once both sides have answered their final sheets; dismissing one
 * calls it off.
 */
export const withEndRunStarted = (flow: Flow, conceded?: Side): Flow =>
  flow.endRun ? flow : { ...flow, endRun: { conceded, scored: [] } }

/** Ends a battle whose last phase is over, after asking for the scores that are still unanswered. */
export const withPlayEnded = (flow: Flow, scene: FlowScene | null): Flow =>
  withEndRunStarted(scene ? withUnanswered(flow, scene) : flow)

/**
 * Marks the side's final sheet as answered. Must be called before the sheet closes, or closing it counts as dismissing
 * it.
 */
export const withFinalSheetAnswered = (flow: Flow, side: Side): Flow =>
  flow.endRun ? { ...flow, endRun: { ...flow.endRun, scored: [...flow.endRun.scored, side] } } : flow

function nextSide(battle: BattleSession, { scored }: EndRun): Side | undefined {
  const { round } = battle
  const sides: readonly Side[] = isLinked(battle) ? ['me'] : ['me', 'opponent']
  return sides.find((side) => {
    const at = { round, side, window: 'endgame' } as const
    return (
      !scored.includes(side) &&
      !isWindowAnswered(battle, at) &&
      primaryBlocksAt(primaryInfo(missionOf(battle, side)), round, 'endgame').length > 0 &&
      primaryRoundLeft(battle, at) > primaryBaseFor(battle, at)
    )
  })
}

export const endOfBattlePart: FlowPart = {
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
