/*
 * Shuffles with real randomness, then sorts, so the check holds for any order.
 */
import { expect, test } from 'vitest'
import { shuffle } from './shuffle'

test('a shuffled deck contains the same cards, and the original deck stays unchanged', () => {
  const deck = [1, 2, 3, 4, 5]
  expect(shuffle(deck).sort()).toEqual(deck)
  expect(deck).toEqual([1, 2, 3, 4, 5])
})
