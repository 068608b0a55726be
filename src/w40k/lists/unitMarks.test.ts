import { expect, test } from 'vitest'
import { isMarkedDead } from './unitMarks'

test.each([
  ['a name covers every unit that is called so', 'INTERCESSORS!', true],
  ['an id covers one unit in any list', 'Intercessors::u1', true],
  ['another unit of the name lives', 'Intercessors::u2', false],
  ['the unit of another list lives', 'Intercessors::u1::M', false],
  ['a mark that is cut short covers nothing', 'Intercessors::', false],
  ['a mark with too many parts covers nothing', 'Intercessors::u1::L::x', false],
])('which units a mark for destroyed units covers: %s', (_, mark, dead) => {
  expect(isMarkedDead([mark], { name: 'Intercessors', uid: 'u1', list: 'L' })).toBe(dead)
})
