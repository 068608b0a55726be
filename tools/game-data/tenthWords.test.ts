import { expect, test } from 'vitest'
import { spelledOut, withTenthEditionDistances } from './tenthWords'

test.each([
  ['an enemy unit ends a move within 8" of this unit', 'an enemy unit ends a move within 9" of this unit'],
  ['more than 8" horizontally from all enemy models', 'more than 9" horizontally from all enemy models'],
  ['pick one visible enemy unit within 8" of it', 'pick one visible enemy unit within 8" of it'],
])(
  'a distance of 8" from enemies becomes 9" in the 10th edition, but only for moves and arrivals: %s',
  (eleventh, tenth) => {
    expect(withTenthEditionDistances(eleventh)).toBe(tenth)
  },
)

test('a surge is described step by step, since the 10th edition’s core rules don’t have it', () => {
  expect(spelledOut('Your unit can surge up to D6+1".')).toMatch(
    /^Your unit can move up to D6\+1" towards the closest enemy unit .*Battle-shocked/,
  )
})

test('core stratagems have the names of the 10th edition', () => {
  expect(spelledOut('Once per turn, the Explosives Stratagem costs 0CP.')).toBe(
    'Once per turn, the Grenade Stratagem costs 0CP.',
  )
  expect(spelledOut('The Crushing Impact Stratagem costs 1CP less.')).toBe(
    'The Tank Shock Stratagem costs 1CP less.',
  )
})
