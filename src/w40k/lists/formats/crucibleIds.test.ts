import { expect, test } from 'vitest'
import { decodeCrucibleId } from './crucibleIds'

test.each([
  [
    'crucible:lord:axe+blade*2+axe:Iron%20Jaw',
    { archetype: 'lord', picks: { axe: 2, blade: 2 }, name: 'Iron Jaw' },
  ],
  ['crucible:lord::a:b%', { archetype: 'lord', picks: {}, name: 'a:b%' }],
  ['crucible:', null],
  ['captain', null],
])('%s', (id, build) => {
  expect(decodeCrucibleId(id)).toEqual(build)
})
