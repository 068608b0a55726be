import { expect, test } from 'vitest'
import { currentClock, startClock } from '@/battle/clockStore'
import { testForce } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { syncClockWithBattle } from './battleClock'
import { advance, endEarly, newSession } from './session'

test('the clock switches to the player whose turn it is, and stops when the battle ends', () => {
  const forces = [testForce({ id: 'a' }), testForce({ id: 'b' })] as const
  const begun = newSession(TEST_PACK, [...forces], 0, TEST_PACK.battle!.missions![0]!)
  const passed = Array(13)
    .fill(advance(TEST_PACK))
    .reduce((session, change) => change(session), begun)
  startClock(begun.id, 'me')
  const runs = [begun, passed, endEarly(passed)].map((session) => {
    syncClockWithBattle({ session, ownSide: 0 })
    return currentClock()?.running
  })
  expect(runs).toEqual(['me', 'opponent', undefined])
})
