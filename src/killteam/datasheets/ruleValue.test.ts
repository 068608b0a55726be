import { expect, test } from 'vitest'
import { withValue } from './ruleValue'

test.each([
  ['Dice of x+ are critical.', ['Lethal 5+'], 'Dice of 5+ are critical.'],
  ['Reaches within x, never more than x.', ['Range 8"'], 'Reaches within 8", never more than x.'],
  ['x fewer dice.', ['Piercing 1', 'Piercing Crits 1'], 'x fewer dice.'],
  ['Up to x.', ['Heavy (Dash only)'], 'Up to x.'],
  ['Exact, näxä, éx, x.', ['Accurate 2'], 'Exact, näxä, éx, 2.'],
  ['x', ['2" Devastating 3'], '3'],
])(
  'the x in “%s” is replaced by the value in %o, but only if that is a single weapon rule with a value',
  (text, seen, filled) => {
    expect(withValue(text, seen)).toBe(filled)
  },
)
