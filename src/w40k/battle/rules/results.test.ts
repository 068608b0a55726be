/*
 * Checks how a score margin is divided into battle points and a result, and how a battle's date is
 * shown.
 */
import { expect, test } from 'vitest'
import { formatBattleDate } from '@/battle/battleDate'
import { battlePointsFor, leaderBattlePoints, resultFromBattlePoints } from './results'

test.each([
  [50, 45, 10, 'draw'],
  [50, 44, 11, 'win'],
  [0, 50, 1, 'loss'],
  [0, 51, 0, 'loss'],
  [Number.NaN, 12, 8, 'loss'],
])('%d against %d gives %d battle points', (mine, theirs, points, result) => {
  // A lead of 5 still gives 10 each, a draw; a lead of 6 gives 11 to 9. NaN counts as 0, so 12
  // points behind gives 8.
  expect(battlePointsFor(mine, theirs)).toEqual({ me: points, opponent: 20 - points })
  expect(resultFromBattlePoints(mine, theirs)).toBe(result)
})

test('fractions of a point are ignored', () => {
  // 5.9 is cut to 5, the sign of -10 is dropped, and 300 stops at the maximum of 20.
  expect([5.9, -10, 300].map(leaderBattlePoints)).toEqual([10, 11, 20])
})

test('a battle’s date is read as a local date', () => {
  expect(['2025-03-07', 'soon', ''].map(formatBattleDate)).toEqual(['Fri 7 Mar 2025', 'soon', ''])
})
