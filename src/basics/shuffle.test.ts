import { expect, test } from 'vitest'
import { shuffle } from './shuffle'

test('a shuffle keeps the cards and leaves its input alone', () => {
  const deck = [1, 2, 3, 4, 5]
  expect(shuffle(deck).sort()).toEqual(deck)
  expect(deck).toEqual([1, 2, 3, 4, 5])
})
