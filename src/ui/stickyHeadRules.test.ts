/*
 * Checks the choice of the pinned section and the scroll offset after a collapse, with plain
 * numbers and no rendering.
 */
import { expect, test } from 'vitest'
import { collapseTarget, pickPinned, type SectionPosition } from './stickyHeadRules'

const section = (id: string, headY: number, bottom: number): SectionPosition => ({
  id,
  headY,
  headH: 40,
  bodyY: headY,
  bodyH: bottom - headY,
})

// The line is at 50 and the bar 44 high: a head at 10 ends at 50 and counts, a section ending at
// 94 doesn't.
test.each([
  ['a head that touches the line', [section('a', 10, 400)], 'a'],
  ['a head still below the line', [section('a', 11, 400)], undefined],
  ['a section that the bar would cover', [section('a', -300, 94)], undefined],
  ['the innermost of nested sections', [section('outer', -300, 900), section('inner', -50, 400)], 'inner'],
  ['the first of two equal heads', [section('a', 0, 400), section('b', 0, 400)], 'a'],
])(
  'the innermost section whose head has scrolled past the line is pinned, if enough of it still shows: %s',
  (_, samples, pinned) => {
    expect(pickPinned(samples, 50)?.id).toBe(pinned)
  },
)

test('collapsing a section scrolls its head back to the line where heads pin, never above the top of the page', () => {
  // 800 - 300 - 50 gives 450; from 100 it would be -250, so 0.
  expect(collapseTarget(800, -300, 50)).toBe(450)
  expect(collapseTarget(100, -300, 50)).toBe(0)
})
