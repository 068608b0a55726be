import { expect, test } from 'vitest'
import { sectionHome } from './sectionHome'

test.each([
  ['/killteam/roster/7', '/killteam'],
  ['/hh3', '/hh3'],
  ['/hh3x/roster', undefined],
  ['/roster/hh3', undefined],
  [undefined, undefined],
])('from %s back leads to %s', (path, home) => {
  expect(sectionHome(path)).toBe(home)
})
