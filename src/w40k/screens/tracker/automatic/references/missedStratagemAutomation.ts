import { positionIndex } from '@/w40k/battle/rules/positions'
import type { TrackerAutomation } from '../flow/flow'

/** Stops recording missed Stratagems for an earlier phase if the battle goes back to that phase. */
export const missedStratagemAutomation: TrackerAutomation = {
  moved(flow, { session }) {
    const { lateAt } = flow
    const { firstTurn } = session
    const isReached = lateAt && positionIndex(lateAt, firstTurn) >= positionIndex(session, firstTurn)
    return isReached ? { ...flow, lateAt: null } : flow
  },
}
