/*
 * Checks the kill grades, scoring, command points, injuries, weapon rule parsing and limit wording
 * of the game data with small worked cases, mostly at the edges of their ranges.
 */
import { expect, test } from 'vitest'
import {
  cpGain,
  isInjured,
  killGrade,
  killGradeRow,
  killOpVp,
  limitName,
  limitWords,
  primaryBonus,
  toNextGrade,
  weaponRuleEntries,
  weaponRuleOf,
} from './game'

test('the kill grade depends on how many operatives fell and how many started', () => {
  expect(killGradeRow(10)).toEqual([2, 4, 6, 8, 10])
  expect([0, 3, 10].map((fallen) => killGrade(fallen, 10))).toEqual([0, 1, 5])
  // Team sizes outside the table use its nearest row: 3 is raised to 5 and 20 is lowered to 14.
  expect([killGradeRow(3), killGradeRow(20)]).toEqual([killGradeRow(5), killGradeRow(14)])
  expect([toNextGrade(2, 10), toNextGrade(10, 10)]).toEqual([2, undefined])
})

test('the better kill grade scores a point at the end only, and no op exceeds its cap', () => {
  // The extra point needs a strictly better grade as well as the end of the battle, so a 3 to 3
  // tie stays at 3.
  expect([killOpVp(5, 3, false), killOpVp(5, 3, true), killOpVp(3, 3, true)]).toEqual([5, 6, 3])
  expect([0, 1, 5, 9].map(primaryBonus)).toEqual([0, 1, 3, 3])
  expect([cpGain(1, false), cpGain(2, true), cpGain(2, false)]).toEqual([1, 1, 2])
})

// Injured means strictly below half: 7 is under 7.5, 8 is exactly half of 16, and 0 wounds means
// fallen.
test.each([
  [7, 15, true],
  [8, 16, false],
  [0, 16, false],
])('an operative with %i of %i wounds left is injured: %s', (wounds, start, injured) => {
  expect(isInjured(wounds, start)).toBe(injured)
})

test('weapon rules such as “1" Devastating 3” and “heavy (Dash only)” are recognised, but not “Poison”, which the game doesn’t have', () => {
  const names = ['1" Devastating 3', 'Piercing Crits 1', 'Seek Light', 'heavy (Dash only)', 'Poison']
  expect(names.map((entry) => weaponRuleOf(entry)?.prefix)).toEqual([
    'Devastating',
    'Piercing',
    'Seek',
    'Heavy',
    undefined,
  ])
  // Splitting keeps names that the game doesn't know, such as Poison.
  expect(weaponRuleEntries("Hot, Poison*, Wreathed', -")).toEqual(['Hot', 'Poison', 'Wreathed'])
})

test('limits on the operatives in a team have readable names, and ranges such as “7 to 10”', () => {
  expect(['Three of:', 'Operative', 'Leader'].map(limitName)).toEqual(['Three more', 'Operatives', 'Leader'])
  const ranges = [{ min: 5, max: 5 }, { min: 7, max: 10 }, { max: 3 }, { min: 1 }, {}]
  expect(ranges.map(limitWords)).toEqual(['5', '7 to 10', 'up to 3', 'at least 1', ''])
})
