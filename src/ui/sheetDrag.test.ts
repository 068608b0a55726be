import { expect, test, vi } from 'vitest'
import { closeDuration, closesSheet, isScrolled, onceCloser, startsDrag } from './sheetDrag'

test.each([
  ['a quick flick', { dx: 0, dy: 30, vy: 0.76 }, true],
  ['a flick at the limit', { dx: 0, dy: 30, vy: 0.75 }, false],
  ['a slow short drag', { dx: 0, dy: 80, vy: 0.1 }, false],
  ['a slow long drag', { dx: 0, dy: 100, vy: 0.1 }, true],
  ['a flick upward', { dx: 0, dy: -60, vy: -2 }, false],
])('a sheet is closed only by a quick or long drag downward: %s', (_, drag, closes) => {
  expect(closesSheet(drag)).toBe(closes)
})

test.each([
  ['downward', { dx: 2, dy: 5, vy: 0 }, true],
  ['barely', { dx: 0, dy: 4, vy: 0 }, false],
  ['more sideways than down', { dx: 9, dy: 8, vy: 0 }, false],
  ['upward', { dx: 0, dy: -20, vy: 0 }, false],
])('a drag of the sheet starts only if the touch clearly moves down: %s', (_, drag, taken) => {
  expect(startsDrag(drag)).toBe(taken)
})

test('the sheet slides out at the speed of the finger, within bounds', () => {
  expect(closeDuration(400, { dx: 0, dy: 200, vy: 0.1 })).toBe(320)
  expect(closeDuration(400, { dx: 0, dy: 200, vy: 2 })).toBe(120)
  expect(closeDuration(400, { dx: 0, dy: 200, vy: 1 })).toBe(200)
})

test('a drag doesn’t close a sheet whose list was scrolled by more than 2 points', () => {
  expect([0, 2, 2.5].map(isScrolled)).toEqual([false, false, true])
})

test('a close action that is called twice runs once', () => {
  const close = vi.fn()
  const once = onceCloser(close)
  once()
  once()
  expect(close).toHaveBeenCalledTimes(1)
})
