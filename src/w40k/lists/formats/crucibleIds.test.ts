/*
 * Tests that a build survives being turned into an id and back, and how irregular ids are read.
 */
import { expect, test } from 'vitest'
import { decodeCrucibleId, encodeCrucibleId } from './crucibleIds'

// Repeated picks add up, so `axe` named twice gives 2, and counts stop at 99. Colons after the
// third one belong to the name.
test.each([
  [
    'crucible:lord:axe+blade*2+axe:Iron%20Jaw',
    { archetype: 'lord', picks: { axe: 2, blade: 2 }, name: 'Iron Jaw' },
  ],
  ['crucible:lord::a:b%', { archetype: 'lord', picks: {}, name: 'a:b%' }],
  ['crucible:lord:blade*999999999+blade:', { archetype: 'lord', picks: { blade: 99 }, name: '' }],
  ['crucible:', null],
  ['captain', null],
])('the id %s is decoded, or refused if it is invalid', (id, build) => {
  expect(decodeCrucibleId(id)).toEqual(build)
})

test('a character built by the player always gets the same id, and can be decoded from it', () => {
  // `c` has a count of 0 and is dropped, and the name is trimmed before it is encoded.
  const id = encodeCrucibleId({ archetype: 'a', picks: { b: 2, a: 1, c: 0 }, name: " Käl O'Rex: II " })
  expect(id).toBe("crucible:a:a+b*2:K%C3%A4l%20O'Rex%3A%20II")
  expect(decodeCrucibleId(id)).toEqual({ archetype: 'a', picks: { a: 1, b: 2 }, name: "Käl O'Rex: II" })
})

// encodeURIComponent throws on an unpaired surrogate, so each one must be replaced first.
test.each([
  ['Rex \uD83D', 'Rex \uFFFD'],
  ['\uDE00 Rex', '\uFFFD Rex'],
  ['Rex 😀', 'Rex 😀'],
])('half an emoji in a name does not break the id: %j', (name, kept) => {
  expect(decodeCrucibleId(encodeCrucibleId({ archetype: 'a', picks: {}, name }))?.name).toBe(kept)
})
