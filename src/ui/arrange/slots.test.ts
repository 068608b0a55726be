/*
 * Checks the arithmetic of dragging in a list: the slot under the held item, the shifts of the
 * others and the distance to the landing place.
 */
import { expect, test } from 'vitest'
import { distanceToSlot, shiftToMakeRoom, slotAt } from './slots'

/**
 * The centres are at 20, 70, 120 and 170.
 */
const KEYS = ['a', 'b', 'c', 'd']
/** Each item is 40 high, with a gap of 10 below it. */
const PLACES = new Map(KEYS.map((key, index) => [key, { y: index * 50, height: 40 }]))

// In the first row 121 is just past the centre of c, so a and c lie above: slot 2. Then c moves up
// by 50, and b lands 50 lower.
test.each([
  ['past the middle of c', 'b', 121, 2, [0, 0, -50, 0], 50],
  ['back over its own place', 'b', 70, 1, [0, 0, 0, 0], 0],
  ['above all', 'c', -30, 0, [50, 50, 0, 0], -100],
  ['below all', 'a', 400, 3, [0, -50, -50, -50], 150],
])(
  'an item held %s takes the nearest slot, and the others make room',
  (_, key, centre, slot, shifts, landing) => {
    const from = KEYS.indexOf(key)
    expect(slotAt(KEYS, PLACES, key, centre)).toBe(slot)
    expect(KEYS.map((other, index) => (other === key ? 0 : shiftToMakeRoom(index, from, slot, 50)))).toEqual(
      shifts,
    )
    expect(distanceToSlot(KEYS, PLACES, key, slot, 10)).toBe(landing)
  },
)

test('an item that isn’t rendered doesn’t count as a slot', () => {
  const places = new Map([...PLACES].filter(([key]) => key !== 'c'))
  expect(slotAt(KEYS, places, 'a', 400)).toBe(2)
})
