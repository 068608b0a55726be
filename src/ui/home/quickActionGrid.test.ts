import { expect, test } from 'vitest'
import { quickActionGrid } from './quickActionGrid'

test.each([
  [2, 11, 2, true],
  [3, 11, 2, true],
  [4, 11, 4, false],
  [4, 9, 3, false],
  [4, 5, 4, true],
  [3, 4, 2, false],
  [4, 1, 4, true],
])(
  'with %i columns preferred, %i tiles leave as few rows with a gap as possible',
  (preferred, count, cols, lastAlone) => {
    expect(quickActionGrid(preferred, count)).toEqual({ cols, lastAlone })
  },
)
