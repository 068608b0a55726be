/*
 * Checks that changes to the list of slots keep `at` on the same entry, although its index may
 * shift, and that changes without effect return the very same object. Letters serve as slots, so
 * that order and edited entry fit into one short string.
 */
import { expect, test } from 'vitest'
import {
  type AttackerSlots,
  addSlot,
  editSlot,
  insertEditedSlot,
  moveSlot,
  removeSlot,
} from './attackerSlots'

/**
 * The order, then the edited entry: slots A, B, C with `at` 1 give "ABC B".
 */
const told = ({ slots, at }: AttackerSlots<string>) => `${slots.join('')} ${slots[at]}`
const abc = (at: number): AttackerSlots<string> => ({ slots: ['A', 'B', 'C'], at })

// For example, moving index 0 to 2 in ABC takes out A and puts it behind C. B is still the edited
// one, now at index 0.
test.each([
  ['one before the edited one is removed', removeSlot(abc(1), 0), 'BC B'],
  ['the edited one is removed, and the next is edited instead', removeSlot(abc(1), 1), 'AC C'],
  ['the edited one is removed, and was the last', removeSlot(abc(2), 2), 'AB B'],
  ['the edited one is moved', moveSlot(abc(2), 2, 1), 'ACB C'],
  ['two others swap places', moveSlot(abc(2), 0, 1), 'BAC C'],
  ['another one moves from before the edited one to behind it', moveSlot(abc(1), 0, 2), 'BCA B'],
  ['another one moves from behind the edited one to before it', moveSlot(abc(1), 2, 0), 'CAB B'],
  ['one is inserted beyond the end', insertEditedSlot(['A', 'B'], 'C', 9), 'ABC C'],
])(
  'after a change, the attackers are in the right order, and the right one is being edited: %s',
  (_, slots, expected) => {
    expect(told(slots)).toBe(expected)
  },
)

test('a change that has no effect on the attackers returns the same object', () => {
  const now = abc(1)
  // Ten slots are the full list here, so adding an eleventh changes nothing.
  const full = { slots: [...'ABCDEFGHIJ'], at: 0 }
  const alone = { slots: ['A'], at: 0 }
  expect(editSlot(now, 1)).toBe(now)
  expect(editSlot(now, 3)).toBe(now)
  expect(removeSlot(now, 5)).toBe(now)
  expect(moveSlot(now, 0, 3)).toBe(now)
  expect(removeSlot(alone, 0)).toBe(alone)
  expect(addSlot(full, 'K')).toBe(full)
})
