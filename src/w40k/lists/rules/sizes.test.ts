/*
 * Pins how a points limit leads to a battle size, an enhancement cap and a standard limit, how
 * Detachment Points are labelled, and how Open Play softens issues. The label test registers a
 * stub faction first, because the points are read from the faction's detachments.
 */
import { expect, test } from 'vitest'
import { isOpenPlay, openPlayIssues } from './openPlay'
import {
  battleSizeFor,
  detachmentPointsLabel,
  enhancementCapFor,
  gameSizeName,
  retiredDetachmentNames,
  snapPointsLimit,
  validationSummary,
} from './sizes'
import { army, stubFaction } from './testing'

test('a points limit selects its battle size', () => {
  // The upper bound belongs to the smaller size: 500 is still Combat Patrol and 501 is Incursion.
  // Zero falls into the smallest size, a missing limit into the largest.
  const names = [500, 501, 2000, 2005, 0, undefined].map((limit) => battleSizeFor(limit, '11e').name)
  expect(names).toEqual([
    'Combat Patrol',
    'Incursion',
    'Strike Force',
    'Onslaught',
    'Combat Patrol',
    'Onslaught',
  ])
  expect([battleSizeFor(500, '10e').titanicCharacters, battleSizeFor(1500, '10e').titanicCharacters]).toEqual(
    [1, undefined],
  )
  expect([500, 1000, 3000].map((limit) => enhancementCapFor(limit, '11e'))).toEqual([0, 2, 6])
})

// 2500 lies 500 from both 2000 and 3000, and the tie goes to the smaller. A missing value gives
// the default limit.
test.each([
  [750, 500],
  [1800, 2000],
  [2500, 2000],
  [99999, 3000],
  [undefined, 2000],
])('the standard points limit nearest to %d is %d', (value, limit) => {
  expect(snapPointsLimit(value)).toBe(limit)
})

test('Detachment Points are shown with the budget, if there is one', () => {
  stubFaction('space-marines', { detachments: [{ name: 'A', dp: 1 }, { name: 'B', dp: 2 }, { name: 'C' }] })
  const list = army([], { detachmentNames: ['A', 'B', 'C', 'gone', 'a'], pointsLimit: 1000 })
  // A, B and C add 1 + 2 + 0, as a detachment without `dp` counts as zero. “gone” and “a” match
  // nothing, because names are compared exactly.
  expect(detachmentPointsLabel(list)).toBe('3/2')
  expect(detachmentPointsLabel({ ...list, edition: '10e' })).toBeNull()
  const kotc = army([], { detachmentNames: ['B'], gameType: 'kotc' })
  expect([detachmentPointsLabel(kotc), gameSizeName(kotc)]).toEqual(['2', 'King of the Colosseum'])
  expect(retiredDetachmentNames(list.detachmentNames, [{ name: 'A' }, { name: 'B' }, { name: 'C' }])).toEqual(
    ['gone', 'a'],
  )
})

test('Open Play turns errors into warnings', () => {
  const issue = (id: string, severity: 'error' | 'warning') => ({ id, severity, message: id })
  const issues = openPlayIssues([
    issue('legends', 'error'),
    issue('points-over', 'error'),
    issue('w', 'warning'),
  ])
  // The Legends issue is dropped altogether rather than turned into a warning.
  expect(issues).toEqual([issue('points-over', 'warning'), issue('w', 'warning')])
  expect([validationSummary(issues).status, validationSummary([]).status]).toEqual(['warning', 'ok'])
  const boxed = army([], { openPlay: true, gameType: 'combat-patrol' })
  expect([isOpenPlay(boxed), isOpenPlay({ ...boxed, edition: '10e' })]).toEqual([false, true])
})
