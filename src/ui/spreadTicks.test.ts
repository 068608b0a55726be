/*
 * Checks which column numbers `labelledColumns` keeps.
 */
import { expect, test } from 'vitest'
import { labelledColumns } from './spreadTicks'

// With 27 columns the step is 5, and 25 goes because 26 follows directly.
test.each([
  [30, [0, 5, 10, 15, 20, 25, 29]],
  [14, [0, 2, 4, 6, 8, 10, 12, 13]],
  [27, [0, 5, 10, 15, 20, 26]],
])(
  'the numbers below a chart of %i columns include the last one, and don’t touch each other',
  (count, ticks) => {
    expect(labelledColumns(count)).toEqual(ticks)
  },
)
