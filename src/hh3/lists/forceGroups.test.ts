/*
 * Checks that forces are grouped by army list, with the active force's list first and the others
 * by label, and that the chosen sort order only changes the order within a list.
 */
import { expect, test } from 'vitest'
import { testForce, withUnits } from '../testing/forces'
import { TEST_PACK } from '../testing/pack'
import { groupForces } from './forceGroups'

const wolves = testForce({ id: 'wolves', createdAt: '2026-01-01' })
/**
 * Older than `wolves` but worth more points, so only sorting by points puts it first; without game
 * data that order falls back to newest first.
 */
const bought = withUnits(testForce({ id: 'bought', createdAt: '2025-01-01' }), {
  'primary/Command#0': 'Centurion',
})
const shared = testForce({ id: 'shared', legion: undefined })
const gone = testForce({ id: 'gone', legion: 'lost-legion' })
const FORCES = [wolves, bought, shared, gone]

test.each([
  ['newest', TEST_PACK, [['wolves', 'bought'], ['shared'], ['gone']]],
  ['disposition', TEST_PACK, [['wolves', 'bought'], ['shared'], ['gone']]],
  ['points', TEST_PACK, [['bought', 'wolves'], ['shared'], ['gone']]],
  ['points', undefined, [['wolves', 'bought'], ['shared'], ['gone']]],
] as const)('forces by %s: the active army list first', (sort, data, ids) => {
  const groups = groupForces(data, FORCES, wolves, sort)
  expect(groups.map(({ forces }) => forces.map(({ id }) => id))).toEqual(ids)
  expect(groups.map(({ label }) => label)).toEqual(['Space Wolves', 'Legiones Astartes', 'Lost Legion'])
})
