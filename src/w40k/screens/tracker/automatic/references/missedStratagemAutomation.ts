import { positionIndex } from '@/w40k/battle/rules/positions'
import type { TrackerAutomation } from '../flow/flow'

/** Stops recording a forgotten Stratagem once the battle has been taken back to the phase that it is for. */
export const missedStratagemAutomation: TrackerAutomation = {
  moved(flow, { session }) {
    const { lateAt } = flow
    const { firstTurn } = session
    const isReached = lateAt && positionIndex(lateAt, firstTurn) >= positionIndex(session, firstTurn)
    return isReached ? { ...flow, lateAt: null } : flow
  },
}
