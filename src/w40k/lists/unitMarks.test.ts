/*
 * Checks how far a mark for a destroyed unit reaches, from a bare name to name, uid and list. The
 * unit is the same in every row, so the mark alone decides the result.
 */
import { expect, test } from 'vitest'
import { isMarkedDead } from './unitMarks'

test.each([
  ['a name covers every unit with that name', 'INTERCESSORS!', true],
  ['an id covers one unit in any list', 'Intercessors::u1', true],
  ['an id doesn’t cover other units with that name', 'Intercessors::u2', false],
  ['an id with a list doesn’t cover units of other lists', 'Intercessors::u1::M', false],
  ['a mark that is cut short covers nothing', 'Intercessors::', false],
  ['a mark with too many parts covers nothing', 'Intercessors::u1::L::x', false],
])('which units a mark for destroyed units covers: %s', (_, mark, dead) => {
  expect(isMarkedDead([mark], { name: 'Intercessors', uid: 'u1', list: 'L' })).toBe(dead)
})
