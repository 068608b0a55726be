/*
 * Checks the functions that repair a stored arrangement, edit it and decide whether it is worth
 * saving, and then the datasheet layout that adds folded sections to it. Keys are single letters,
 * except for the datasheet's own sections.
 */
import { expect, test } from 'vitest'
import {
  arrangementToSave,
  hideKey,
  isDefaultArrangement,
  keyAtSlot,
  moveBeforeKey,
  normalizeArrangement,
  showKey,
  shownKeys,
} from './arrangement'
import { normalizeSheetLayout, SHEET_SECTIONS_40K, sheetLayoutToSave, withArrangement } from './sheetLayout'

// Each row has the stored value, the current keys, and the expected order and hidden keys, with
// one letter per key. A missing key goes behind the key before it in the usual order: with 'b',
// 'a' stored and 'abc' current, c follows b and gives 'bca'. A key without a predecessor goes to
// the front.
test.each([
  ['nothing stored', undefined, 'abc', 'abc', ''],
  ['a text', 'ab', 'abc', 'abc', ''],
  ['a new key behind its predecessor', { order: ['b', 'a'] }, 'abc', 'bca', ''],
  ['a new first key', { order: ['b', 'a'] }, 'nab', 'nba', ''],
  ['a run of new keys', { order: ['b', 'a'] }, 'apqb', 'bapq', ''],
  ['unknown keys', { order: ['b', 'x', 7, 'a'], hidden: ['x', 'a', 'a'] }, 'ab', 'ba', 'a'],
  ['a key stored twice', { order: ['a', 'b', 'a'] }, 'abc', 'abc', ''],
  ['an order that is no list', { order: 'ba', hidden: ['b'] }, 'ab', 'ab', 'b'],
])('a stored arrangement is repaired: %s', (_, stored, keys, order, hidden) => {
  expect(normalizeArrangement(stored, [...keys])).toEqual({ order: [...order], hidden: [...hidden] })
})

test('a section of a screen can be moved before another one or to the end, and hidden sections keep their place', () => {
  const value = { order: ['a', 'b', 'c', 'd'], hidden: ['b'] }
  expect(moveBeforeKey(value, 'd', 'b').order).toEqual(['a', 'd', 'b', 'c'])
  expect(moveBeforeKey(value, 'a', undefined).order).toEqual(['b', 'c', 'd', 'a'])
  // `toBe` asks for the same object, not an equal one: a already stands before b, can't go before
  // itself, and x is unknown.
  for (const before of ['a', 'b', 'x']) expect(moveBeforeKey(value, 'a', before)).toBe(value)
  expect(shownKeys(value)).toEqual(['a', 'c', 'd'])
  // Without a, the list is c, d. Slot 1 is d, and slot 2 is past the end; `moveBeforeKey` takes
  // that undefined as a move to the end.
  expect([keyAtSlot(['a', 'c', 'd'], 'a', 1), keyAtSlot(['a', 'c', 'd'], 'a', 2)]).toEqual(['d', undefined])
})

test('an arrangement is stored only if it differs from the usual one', () => {
  const keys = ['a', 'b']
  const usual = normalizeArrangement(null, keys)
  expect(isDefaultArrangement(usual, keys)).toBe(true)
  const hidden = hideKey(usual, 'a')
  expect([hideKey(hidden, 'a'), hideKey(usual, 'x'), showKey(usual, 'a')]).toEqual([hidden, usual, usual])
  expect([arrangementToSave(hidden, keys), arrangementToSave(showKey(hidden, 'a'), keys)]).toEqual([
    hidden,
    undefined,
  ])
})

test('folded sections of a datasheet stay folded when the sections are rearranged', () => {
  const folded = normalizeSheetLayout({ folded: ['weapons', 'x', 'weapons'] }, '11e')
  expect(folded).toEqual({ order: [...SHEET_SECTIONS_40K], hidden: [], folded: ['weapons'] })
  expect(
    sheetLayoutToSave(withArrangement(folded, normalizeArrangement(null, SHEET_SECTIONS_40K)), '11e'),
  ).toEqual(folded)
  // A value that is no list counts as nothing folded, which leaves the usual layout and so nothing
  // to save.
  expect(sheetLayoutToSave(normalizeSheetLayout({ folded: 'weapons' }, '11e'), '11e')).toBeUndefined()
})
