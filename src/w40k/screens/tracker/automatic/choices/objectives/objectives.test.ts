/*
 * Checks how objectives are named, which ones a scope includes, and that marker markup escapes its
 * input.
 */
import { expect, test } from 'vitest'
import type { BoardObjective } from '@/w40k/boards/records'
import { objectiveMarkerSvg } from './marker'
import { BATTLEFIELD_OBJECTIVES, guardianObjectiveLabel, objectiveViable } from './objectives'

const at = (kind: 'h' | 'c' | 'e', leftPct: number, topPct: number): BoardObjective[] => [
  { id: 'o', kind, leftPct, topPct },
]

// An id from the fixed list keeps its name even if a board is given. The limits are exclusive: 40
// and 60 still count as the centre, 61 as the bottom. An unknown id is returned as it is.
test.each<[string, BoardObjective[] | undefined, string]>([
  ['centre', at('h', 1, 1), 'Centre objective'],
  ['o', at('h', 50, 10), 'Home objective (top)'],
  ['o', at('c', 40, 60), 'Centre objective (centre)'],
  ['o', at('e', 80, 61), 'Objective (bottom right)'],
  ['o', undefined, 'o'],
])('the objective %s is named by its place', (id, board, label) => {
  expect(guardianObjectiveLabel(id, board)).toBe(label)
})

test.each([
  ['no-mans-land', 3],
  ['enemy', 4],
  ['any', 5],
] as const)('the scope "%s" includes %i objectives', (scope, count) => {
  expect(BATTLEFIELD_OBJECTIVES.filter((objective) => objectiveViable(scope, objective))).toHaveLength(count)
})

test('a colour or badge from outside can’t inject markup into the marker', () => {
  expect(objectiveMarkerSvg({ kind: 'badge', badge: '<script>' }, '"><script>')).not.toContain('<script>')
})
