/*
 * Checks on a small force that rows are grouped and sorted, and that a search yields the keys of
 * matching slots.
 */
import { expect, test } from 'vitest'
import { testForce, withUnits } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { groupHH3SheetRows, hh3SearchKeys } from './sheetRows'

/**
 * Listed out of order, so that the expected sorting can't come from the input.
 */
const FORCE = withUnits(testForce(), {
  'primary/Troops#1': 'Line Squad',
  'primary/Troops#0': 'Grey Pack',
  'primary/Command#0': 'Wolf Captain',
  'warlord/Warlord#0': 'Wolf Lord',
})

test('units are grouped by role, with unlisted roles last, and sorted by name', () => {
  const { groups, shown, total } = groupHH3SheetRows(TEST_PACK, FORCE, '  ')
  expect(groups.map(([role, rows]) => [role, rows.map(({ name }) => name)])).toEqual([
    ['Command', ['Wolf Captain']],
    ['Troops', ['Grey Pack', 'Line Squad']],
    ['Warlord', ['Wolf Lord']],
  ])
  expect([shown, total]).toEqual([4, 4])
})

// A blank query gives undefined, one without a match an empty set. "squad TRO" runs from the end
// of a name into the role.
test.each([
  ['  ', undefined],
  ['squad TRO', ['primary:Troops#1']],
  ['troops primary', ['primary:Troops#0', 'primary:Troops#1']],
  ['xyz', []],
])('searching for "%s" finds units by name, role and detachment', (query, keys) => {
  const found = hh3SearchKeys(TEST_PACK, FORCE, query)
  expect(found && [...found]).toEqual(keys)
})
