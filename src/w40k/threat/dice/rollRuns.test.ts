/*
 * Checks that simulated rolls repeat for a given seed and follow the weights they are drawn from.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '@/basics/seededRandom'
import type { AttackResult } from '../records'
import { drawCounts, rollRun } from './rollRuns'

const result: AttackResult = {
  effectiveDamage: [0.25, 0.25, 0.5],
  expEffectiveDamage: 1.25,
  modelsSlain: [0.5, 0.5],
  expModelsSlain: 0.5,
  pUnitDestroyed: 0.5,
  perWeapon: [],
}

test('a seed always gives the same numbers', () => {
  const first = seededRandom(1)
  expect([first(), first(), first()]).toEqual([0.6270739405881613, 0.002735721180215478, 0.5274470399599522])
  expect(seededRandom(2)()).toBe(0.7342509443406016)
})

test('a result with a chance of 0 is never drawn', () => {
  // The running sums are 0.5, 0.5 and 1, and a draw takes the first sum above it, so index 1
  // cannot come up.
  const counts = drawCounts([0.5, 0, 0.5], 1000, seededRandom(1))
  expect(counts[1]).toBe(0)
  expect(counts[0]! + counts[2]!).toBe(1000)
  // With a total weight of 0, the counts are returned before any draw.
  expect(drawCounts([0, 0], 10, seededRandom(1))).toEqual([0, 0])
})

test('rolling an attack 500 times gives the same result for the same seed, and counts how often the unit is destroyed', () => {
  const run = rollRun(result, 500, 1)
  expect(rollRun(result, 500, 1)).toEqual(run)
  expect(rollRun(result, 500, 2)).not.toEqual(run)
  // `slain` holds shares, so multiplying by 500 restores the count; rounding removes
  // floating-point error.
  expect(run.wipes).toBe(Math.round(run.slain[1]! * 500))
  expect(rollRun(result, 0, 1)).toMatchObject({ slain: [0, 0], avgDamage: 0, wipes: 0 })
})
