/*
 * Checks the split-screen arithmetic, the round trip between a look choice and its stored
 * settings, and the check for text scale names.
 */
import { expect, test } from 'vitest'
import {
  type Density,
  isTextScale,
  lookChoiceOf,
  lookChoiceSets,
  setDensity,
  splitLayout,
} from './appearance'

// At 1024 comfortable, three gutters of 16 leave 976, split into 325 and 651; at 2000, the width
// is first capped to 1400.
test.each<[number, Density, boolean, number, number]>([
  [767, 'compact', false, 767, 0],
  [768, 'compact', true, 246, 492],
  [1024, 'comfortable', true, 325, 651],
  [2000, 'compact', true, 456, 914],
])(
  'a window %i wide has room for a list and a detail, or for the list alone: %s',
  (width, density, split, listWidth, detailWidth) => {
    // The gutter comes from this shared density, so set it before measuring.
    setDensity(density)
    expect(splitLayout(width)).toEqual({ split, listWidth, detailWidth })
  },
)

test('the stored settings show which look the player has chosen', () => {
  expect(lookChoiceSets('minimalist')).toEqual({ look: 'minimalist' })
  for (const choice of ['default', 'noart'] as const) {
    const { look, artOn = false } = lookChoiceSets(choice)
    expect(lookChoiceOf(look, artOn)).toBe(choice)
  }
  expect(lookChoiceOf('minimalist', false)).toBe('minimalist')
})

test('names that every object has, such as “constructor”, are not text scales', () => {
  expect(['large', 'constructor', 'toString'].map(isTextScale)).toEqual([true, false, false])
})
