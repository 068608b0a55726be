/*
 * Checks how picks stored as text are turned into unit indexes, labels and typed names, and what
 * remains once units are destroyed. Indexes are places in the list of units, so the tests share
 * one list whose order the expected numbers depend on.
 */
import { expect, test } from 'vitest'
import {
  guardianEntries,
  livingChoiceOptions,
  markedUnitNames,
  parseUnitChoice,
  unitChoiceFreeText,
  unitChoiceOptions,
  withoutDestroyedGuards,
} from './cardChoices'

test.each([
  ['[2,0]', [2, 0], undefined],
  ['Boyz', [], 'Boyz'],
  ['5', [], '5'],
  ['{"a":1}', [], undefined],
  ['', [], undefined],
])(
  'a stored pick gives unit indexes if it is a JSON array, and a typed name if it is a plain word or number: %j',
  (text, places, typed) => {
    expect([parseUnitChoice(text), unitChoiceFreeText(text)]).toEqual([places, typed])
  },
)

const units = [
  { name: 'Boyz', uid: 'b' },
  { name: 'Gretchin', uid: 'g', nickname: 'Runts' },
  { name: 'Warboss', uid: 'w', warlord: true, attachedToUid: 'b' },
]

test('if a card asks the player to pick a unit, a leader and its unit are one option until both are destroyed', () => {
  const options = unitChoiceOptions(units)
  expect(options.map(({ label, index }) => [label, index])).toEqual([
    ['Warboss (Warlord) + Boyz', 2],
    ['Gretchin · Runts', 1],
  ])
  const guard = { name: 'Nob', uid: 'n', attachedToUid: 'w' }
  // The chain of attachments is followed to its end: the Nob (3) leads to the Warboss (2), who
  // leads to the Boyz (0). That last unit is the host and moves to the end of its group.
  expect(unitChoiceOptions([...units, guard]).map(({ group }) => group)).toEqual([[2, 3, 0], [1]])
  // Both indexes fall in the same group, so its label is found twice and listed once.
  expect(markedUnitNames('[0,2]', [], options)).toEqual(['Warboss (Warlord) + Boyz'])
  const left = (dead: string[], picked?: number[]) => {
    const rows = units.map(({ name, uid }) => ({ side: 'me' as const, name, uid, dead: dead.includes(uid) }))
    return livingChoiceOptions(options, units, rows, 'me', picked).length
  }
  // One living unit keeps a group; with both destroyed, only a pick already made keeps it.
  expect([left(['w']), left(['w', 'b']), left(['w', 'b'], [2])]).toEqual([2, 1, 2])
})

test('a destroyed unit no longer guards an objective', () => {
  const options = unitChoiceOptions(units)
  const living = options.filter(({ index }) => index !== 1)
  const guards = { home: 1, centre: 0, typed: 'Nobz', unknown: 9 }
  const left = withoutDestroyedGuards(JSON.stringify(guards), options, living)
  // Index 0 still stands through the group [2,0]. Index 9 belongs to no option, so nothing shows
  // that it was destroyed.
  expect(JSON.parse(left)).toEqual({ centre: 0, typed: 'Nobz', unknown: 9 })
})

test('the unit that guards an objective is shown by its label, by the name that the player typed, or else by its number', () => {
  expect(guardianEntries('{"a":0,"b":"Nobz","c":4}', ['Boyz']).map(({ unitLabel }) => unitLabel)).toEqual([
    'Boyz',
    'Nobz',
    'Unit #5',
  ])
})
