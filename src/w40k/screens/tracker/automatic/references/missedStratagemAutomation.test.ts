import { expect, test } from 'vitest'
import { battle } from '@/w40k/battle/testing'
import type { PhaseId } from '@/w40k/data/phases'
import { INITIAL_TRACKER_FLOW, type TrackerFlowInputs } from '../flow/flow'
import { missedStratagemAutomation } from './missedStratagemAutomation'

test.each<[PhaseId, boolean]>([
  ['charge', true],
  ['shooting', false],
  ['command', false],
])(
  'a battle in the %s phase can still record a forgotten Stratagem of its Shooting phase: %s',
  (phase, stays) => {
    const lateAt = { round: 2, activeTurn: 'me', phase: 'shooting' } as const
    const now = { session: battle({ round: 2, phase }) } as TrackerFlowInputs
    expect(missedStratagemAutomation.moved?.({ ...INITIAL_TRACKER_FLOW, lateAt }, now, now).lateAt).toEqual(
      stays ? lateAt : null,
    )
  },
)
