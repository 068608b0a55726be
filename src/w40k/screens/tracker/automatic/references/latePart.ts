import { positionIndex } from '@/w40k/battle/rules/positions'
import type { FlowPart } from '../flow/flow'

/** Recording for an earlier phase ends where the battle goes back to it. */
export const latePart: FlowPart = {
  moved(flow, { session }) {
    const { lateAt } = flow
    const { firstTurn } = session
    const isReached = lateAt && positionIndex(lateAt, firstTurn) >= positionIndex(session, firstTurn)
    return isReached ? { ...flow, lateAt: null } : flow
  },
}
