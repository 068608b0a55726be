import { expect, test, vi } from 'vitest'

vi.mock('@/platform/webService', () => ({ webService: 'https://lists.example.org' }))
const { readLink } = await import('./links')

test.each([
  ['https://lists.example.org/l/abcdefgh23', '/l/ABCDEFGH23'],
  ['https://any.org/builder/#/pretty?l=ABCDEFGH23', '/l/ABCDEFGH23'],
  ['https://any.org/builder/#/pretty?a=1&c=QVR1%2Bx', '/builder#/pretty?c=QVR1%2Bx'],
  ['https://lists.example.org/d/Orks/Boyz', '/unit/boyz?faction=orks'],
  ['Winter Cup: https://any.org/builder/#/events/k7kjpd', '/events/K7KJPD'],
  ['https://any.org/builder/#/community/join/abc12z?x=1', '/community/join/ABC12Z'],
  ['https://any.org/builder/#/community/clubs/Old_Guard', '/community/club/old_guard'],
  ['https://any.org/builder/#/u/@Ann_1', '/u/ann_1'],
  ['https://any.org/builder/#/events/new', '/events/new'],
  ['https://any.org/builder/#/collection/shared/abcdefgh23', '/collection/shared/ABCDEFGH23'],
  ['https://any.org/builder/#/community/join/abc12', undefined],
  ['https://other.org/l/abcdefgh23', undefined],
  ['https://other.org/d/orks/boyz', undefined],
  ['https://other.org/u/someone', undefined],
  ['https://other.org/events/k7kjpd', undefined],
  ['constructor', undefined],
  ['', undefined],
])('the text "%s" as a link opens the page %s', (text, route) => {
  expect(readLink(text)?.route).toBe(route)
})
