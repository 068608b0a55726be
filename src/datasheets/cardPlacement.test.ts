/*
 * Checks where `placeCard` puts a card for anchors at the edges, narrow windows, shifted layers
 * and insets. Each case changes a plain layer of 400 by 800 and names only the values that matter
 * to it.
 */
import { expect, test } from 'vitest'
import { type CardLayer, placeCard, type Rect } from './cardPlacement'

const layer: CardLayer = {
  top: 0,
  height: 800,
  windowWidth: 400,
  insetTop: 0,
  insetBottom: 0,
  below: 0,
}
const at = (x: number, y: number): Rect => ({ x, y, width: 40, height: 20 })

// For equal room, the anchor spans 390 to 410, which leaves 390 - 6 - 12 = 372 above and 800 - 410
// - 6 - 12 = 372 below. The tie goes below, at 410 + 6 = 416.
test.each<[string, Rect | null, Partial<CardLayer>, object]>([
  ['no anchor', null, {}, { left: 12, top: 12, width: 300, maxHeight: 776 }],
  ['the left edge', at(0, 100), {}, { left: 12, top: 126, width: 300, maxHeight: 662 }],
  ['the right edge', at(380, 100), {}, { left: 88, top: 126 }],
  ['equal room on both sides', at(180, 390), {}, { left: 50, top: 416 }],
  ['the bottom', at(180, 700), {}, { bottom: 106, maxHeight: 682 }],
  ['a narrow window', at(300, 100), { windowWidth: 320 }, { left: 12, width: 296 }],
  ['a layer that begins lower', at(0, 100), { top: 50 }, { top: 76 }],
  [
    'insets that the layer covers in part',
    null,
    { top: 10, insetTop: 30, insetBottom: 20, below: 5 },
    { top: 32, maxHeight: 741 },
  ],
  [
    'an anchor that fills the layer',
    { x: 0, y: 0, width: 400, height: 790 },
    {},
    { top: 668, maxHeight: 120 },
  ],
])('a pop-up rule card stays on the screen: %s', (_, anchor, more, place) => {
  expect(placeCard(anchor, { ...layer, ...more })).toMatchObject(place)
})
