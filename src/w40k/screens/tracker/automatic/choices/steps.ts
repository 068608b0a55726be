import type { BattleSession } from '@/w40k/battle/records'
import { positionIndex } from '@/w40k/battle/rules/positions'
import type { TrackerFlowInputs } from '../flow/flow'

const placeOf = ({ session }: TrackerFlowInputs) => positionIndex(session, session.firstTurn)

/**
 * Whether the battle has gone back, by an undo or to an earlier phase. Sheets that opened after that point may open
 * again.
 */
export const hasSteppedBack = (now: TrackerFlowInputs, before: TrackerFlowInputs): boolean =>
  placeOf(now) < placeOf(before)

export const phaseKey = ({ round, activeTurn, phase }: BattleSession): string =>
  `${round}:${activeTurn}:${phase}`

/** Whether the current round is on screen. In earlier rounds scores are only corrected, so nothing opens by itself. */
export const isCurrentRoundViewed = ({ session, viewed }: TrackerFlowInputs): boolean =>
  viewed === session.round
