/*
 * Checks which outside links become page routes and which come back unchanged, for bare paths and
 * full addresses alike.
 */
import { expect, test } from 'vitest'
import { redirectSystemPath } from './redirectSystemPath'

// An unrecognised link comes back with its host, as the fallback is the original path and not the
// shortened text that was looked up.
test.each([
  ['/D/Necrons/Warriors/', '/unit/warriors?faction=necrons'],
  ['/d/space-marines/intercessor-squad', '/unit/intercessor-squad?faction=space-marines'],
  ['https://Example.org/d/Orks/Boyz?x=1#y', '/unit/boyz?faction=orks'],
  ['https://example.org/builder/#/events/k7kjpd', '/events/K7KJPD'],
  ['https://example.org/l/abcdefgh23', 'https://example.org/l/abcdefgh23'],
  ['/d/necrons', '/d/necrons'],
  ['/d/a/b/c', '/d/a/b/c'],
  ['/d/a--b/c', '/d/a--b/c'],
  ['/d/a_b/c', '/d/a_b/c'],
  ['https://example.org/x/d/a/b', 'https://example.org/x/d/a/b'],
])('the link %s opens %s', (path, opens) => {
  expect(redirectSystemPath({ path })).toBe(opens)
})
