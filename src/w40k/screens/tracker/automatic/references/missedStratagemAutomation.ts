import { positionIndex } from '@/w40k/battle/rules/positions'
import type { TrackerAutomation } from '../flow/flow'

/**
 * A player can record a forgotten Stratagem for an earlier phase. Recording ends if the battle itself goes back that
 * far.
 */
export const missedStratagemAutomation: TrackerAutomation = {
  moved(flow, { session }) {
    const { lateAt } = flow
    const { firstTurn } = session
    const isReached = lateAt && positionIndex(lateAt, firstTurn) >= positionIndex(session, firstTurn)
    return isReached ? { ...flow, lateAt: null } : flow
  },
}
