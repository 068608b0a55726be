/*
 * Checks exact halves: 1 win in 8 games is 12.5, giving 13, and 23 in 40 is 57.5, giving 58.
 */
import { expect, test } from 'vitest'
import { tallyOf, tallyText, winRate } from './tally'

test('the win rate is rounded half up, and is 0 without games', () => {
  const tally = (wins: number, losses: number) =>
    tallyOf([...Array(wins).fill({ result: 'win' }), ...Array(losses).fill({ result: 'loss' })])
  expect([tally(1, 7), tally(23, 17), tally(0, 0)].map(winRate)).toEqual([13, 58, 0])
  expect(tallyText(tally(1, 7))).toBe('1-0-7')
})
