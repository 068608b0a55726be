import { expect, test } from 'vitest'
import { firstTurnLines, trackerSideOrder, turnColourSide } from './sides'

test('the opponent is listed first in their own turn, but not while an earlier round is shown', () => {
  expect(trackerSideOrder('opponent', false)).toEqual(['opponent', 'me'])
  for (const order of [
    trackerSideOrder('opponent', true),
    trackerSideOrder('me', false),
    trackerSideOrder(undefined, false),
  ])
    expect(order).toEqual(['me', 'opponent'])
  expect(turnColourSide('opponent', true)).toBe('me')
})

test.each([
  ['me', 'opponent', { theirPick: 'you-first', agree: true }],
  ['me', 'me', { theirPick: 'they-first', clash: 'each-themselves', agree: false }],
  ['opponent', 'opponent', { theirPick: 'you-first', clash: 'each-the-other', agree: false }],
  ['me', null, { agree: false }],
  [undefined, 'me', { theirPick: 'they-first', agree: false }],
])('the answers of two phones on who goes first are compared: %s and %s', (mine, theirs, lines) => {
  expect(firstTurnLines(mine, theirs)).toEqual(lines)
})
