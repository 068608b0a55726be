/*
 * Checks the chess clock with fixed times passed in as `now`, so no test waits for real time or
 * depends on it.
 */
import { expect, test } from 'vitest'
import {
  atPhase,
  clockFor,
  clockTotals,
  formatClock,
  formatCountdown,
  paused,
  remainingNow,
  settleClock,
  startedOn,
  withLimit,
} from './clock'

const SECOND = 1000
/**
 * Shared by the tests below: my time runs from 0. The clock functions return new objects, so no
 * test changes it for another.
 */
const running = startedOn(clockFor(null, 'b'), 'me', 0)

test('a paused clock resumes for the side whose time was running, unless the battle has moved on', () => {
  const clock = paused(startedOn(running, 'opponent', 90 * SECOND), 150 * SECOND)
  expect(clock).toEqual({ battle: 'b', used: { me: 90_000, opponent: 60_000 }, holder: 'opponent' })
  expect(atPhase(clock, '2:me', 'me', 0).holder).toBeUndefined()
})

test('a running clock switches to the side whose turn it is', () => {
  expect(atPhase(running, '1:fight', 'me', SECOND)).toEqual({ ...running, at: '1:fight' })
  expect(atPhase(running, '1:opponent', 'opponent', SECOND)).toMatchObject({
    running: 'opponent',
    used: { me: SECOND },
  })
})

// 125 s used against a limit of 60 s leaves -65 s, shown as "+01:05". Plain times round down and
// stop at zero.
test('after its limit, a clock counts the overtime', () => {
  const clock = withLimit(settleClock(running, 10 * SECOND), 60 * SECOND)
  expect(formatCountdown(remainingNow(clock, 'me', 125 * SECOND)!)).toBe('+01:05')
  expect([3_725_000, 59_999, -5].map(formatClock)).toEqual(['1:02:05', '00:59', '00:00'])
})

// 400 + 500 ms is under a second in total, so nothing is stored. Otherwise each side is rounded by
// itself.
test.each([
  [400, 500, undefined],
  [1400, 2600, { me: 1000, opponent: 3000 }],
])('times of %d and %d ms are stored in whole seconds', (me, opponent, totals) => {
  expect(clockTotals({ battle: 'b', used: { me, opponent } }, 'b', 0)).toEqual(totals)
})
