/*
 * Checks the placement arithmetic of a cropped picture with plain numbers, from the drawn position
 * through the decision whether a banner crops enough to matter to the effect of a drag.
 */
import { expect, test } from 'vitest'
import { bandAfterDrag, clampBand, coverFit, needsBand } from './coverFit'

test.each([
  ['a wide picture moves across', [600, 100, 300, 100, 1], { left: -300, top: 0, overflow: 300, axis: 'x' }],
  [
    'a tall picture moves down',
    [100, 400, 100, 100, 0.25],
    { left: 0, top: -75, height: 400, overflow: 300, axis: 'y' },
  ],
  ['half a point is no overflow', [100.5, 100, 100, 100, 0.5], { left: 0, overflow: 0, axis: 'none' }],
  ['a picture without a size fills the box', [0, 100, 30, 20, 0.5], { width: 30, height: 20, axis: 'none' }],
  ['a picture with an invalid size fills the box', [Number.NaN, 100, 30, 20, 0.5], { width: 30, height: 20 }],
] as const)('%s', (_, [width, height, boxWidth, boxHeight, band], expected) => {
  // Only the listed fields are compared. For 100 × 400 in a box of 100 × 100 the scale is 1, so
  // 300 overhang, and band 0.25 gives top -75.
  expect(coverFit(width, height, boxWidth, boxHeight, band)).toMatchObject(expected)
})

test('the player only has to choose the visible part of pictures that a banner crops noticeably', () => {
  const sizes = [
    [3000, 1100],
    [3000, 1000],
    [2800, 1000],
    [1000, 1000],
    [0, 10],
  ] as const
  // At 2800 × 1000 the picture is drawn 3080 wide in a 3000 banner: 80 / 3080 is about 2.6%, under
  // the 3% limit. At 3000 × 1000 it is 300 / 3300, about 9%.
  expect(sizes.map(([width, height]) => needsBand(width, height))).toEqual([false, true, false, true, false])
})

test('dragging a picture in a banner moves its visible part, but never beyond the picture’s edges', () => {
  // Without overflow the band stays as it was, which also avoids a division by zero. The last case
  // moves from 1 to 0, since 80 of 80 is the whole overhang.
  expect([bandAfterDrag(0.5, 40, 0), bandAfterDrag(0.5, 40, 80), bandAfterDrag(1, 80, 80)]).toEqual([
    0.5, 0, 0,
  ])
  expect(['0.3', -2, 7, Number.POSITIVE_INFINITY].map(clampBand)).toEqual([0.5, 0, 1, 0.5])
})
