import { expect, test } from 'vitest'
import { clampPointsLimit } from './pointsLimit'

test.each([
  [0, 2000],
  [Number.NaN, 2000],
  [42, 100],
  [1002, 1000],
  [1002.5, 1005],
  [1003, 1005],
  [99999, 20000],
])('a custom limit of %d becomes %d', (value, limit) => {
  expect(clampPointsLimit(value)).toBe(limit)
})

test('an illegal limit is replaced by the previous one', () => {
  expect(clampPointsLimit(-5, 1000)).toBe(1000)
})
