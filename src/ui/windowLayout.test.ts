import { expect, test } from 'vitest'
import { setDensity } from '@/theme/appearance'
import { layoutOf, settleStep } from './windowLayout'

test('a window as wide as a breakpoint counts as the wider kind', () => {
  const facts = [379, 380, 599, 600, 767, 768].map((width) => {
    const { isNarrow, isWide, isTablet } = layoutOf(width, 800)
    return [isNarrow, isWide, isTablet].map(Number).join('')
  })
  expect(facts).toEqual(['100', '000', '000', '010', '010', '011'])
})

test.each([
  [412, 380, 2, 186],
  [1024, 768, 3, 250],
  [300, 268, 2, 130],
])(
  'in a window that is %i wide, the cells of a grid fill the width of the content',
  (width, contentWidth, columns, cell) => {
    setDensity('comfortable')
    const layout = layoutOf(width, 800)
    expect(layout.contentWidth).toBe(contentWidth)
    expect(layout.columnsFor(200, { min: 2, max: 3 })).toBe(columns)
    expect(layout.gridCellWidth(columns)).toBe(cell)
  },
)

test.each([
  ['fits at once', [1, 1, 1, 1, 1], true, false, 0],
  ['wraps when it may', [3, 3, 2, 2, 1], true, false, 3],
  ['shrinks further if it may not wrap', [3, 3, 2, 2, 1], false, false, 4],
  ['fits nowhere', [9, 9, 9, 9, 9], true, false, 5],
  ['waits for a measurement', [2, 2, undefined, 1, 1], true, false, undefined],
  ['has waited long enough', [2, 2, undefined, 1, 1], true, true, 2],
])(
  'a slim banner chooses the right size and number of lines for a title that %s',
  (_, counts, mayWrap, waited, step) => {
    expect(settleStep(counts, mayWrap, waited)).toBe(step)
  },
)
