import { expect, test } from 'vitest'
import type { CrucibleGroupView } from '@/w40k/lists/crucible/groupView'
import { node } from '@/w40k/lists/crucible/testing'
import { choiceLimitText, optionGroupTitle, pickOption } from './picks'

const group = (max: number): CrucibleGroupView => {
  const options = ['axe', 'bow'].map((key) => ({ node: node(key), visible: true, count: 0, max: 3 }))
  return { node: node('weapons'), min: 0, max, count: 0, options, groups: [] }
}

test.each([
  ['an option replaces the other one if its group allows only one', 1, 'bow', 1, { hat: 1, bow: 1 }],
  ['an option is added if its group has room for both', 2, 'bow', 2, { hat: 1, axe: 1, bow: 2 }],
  ['a count of 0 removes the option', 1, 'axe', 0, { hat: 1 }],
])('%s', (_, max, key, count, picks) => {
  expect(
    pickOption({ hat: 1, axe: 1 }, [{ ...group(9), options: [], groups: [group(max)] }], key, count),
  ).toEqual(picks)
})

test('choosing an option removes the one chosen in another subgroup if the parent group allows only one option in total', () => {
  const inner = (key: string) => ({
    ...group(Number.POSITIVE_INFINITY),
    options: [{ node: node(key), visible: true, count: 0, max: 1 }],
  })
  const outer = { ...group(1), options: [], groups: [inner('shared'), inner('own')] }
  expect(pickOption({ hat: 1, shared: 1 }, [outer], 'own', 1)).toEqual({ hat: 1, own: 1 })
})

test('a group says how many options to choose', () => {
  const limits = [
    [1, 1],
    [1, 2],
    [0, 2],
    [2, Number.POSITIVE_INFINITY],
    [0, Number.POSITIVE_INFINITY],
  ].map(([min = 0, max = 0]) => choiceLimitText({ min, max }))
  expect(limits).toEqual(['choose 1', 'choose 1 to 2', 'up to 2', 'at least 2', ''])
  expect(['Ability', 'Psychic abilties'].map(optionGroupTitle)).toEqual(['Abilities', 'Psychic Abilities'])
})
