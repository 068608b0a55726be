/*
 * Checks the rules of CrucibleCharacter on small option trees made by hand, so that each expected
 * number can be worked out from the test itself. The tests cover counts, keywords, visibility,
 * points and limits. Each set of picks gets a new character through asked, because a character
 * works out its keywords when it is created and remembers what is hidden.
 */
import { expect, test } from 'vitest'
import type { CrucibleCondition, CrucibleModifier, CrucibleNode } from '@/w40k/data/crucible'
import { CrucibleCharacter } from './character'
import { node } from './testing'

const one = { id: 'one', type: 'min', value: 1, scope: 'parent' } as const
const keyword = (value: string, when?: CrucibleCondition): CrucibleModifier => ({
  type: 'add',
  field: 'category',
  value,
  when,
})
/**
 * The cast hides a missing node from the type checker, so a mistyped key shows up as an error
 * inside the method that receives it.
 */
const asked = (root: CrucibleNode, picks: Record<string, number>, detachments?: string[]) => {
  const character = new CrucibleCharacter(root, picks, { detachments })
  const find = (key: string) => character.node(key) as CrucibleNode
  return { character, find, count: (key: string) => character.count(find(key)) }
}

/**
 * The axe and the horn have the same minimum of 1, but only the axe comes by itself: its parent is
 * a model, while the horn belongs directly to the character and must be picked.
 */
const squad = node('lord', {
  children: [
    node('guard', { type: 'model', children: [node('axe', { constraints: [one] })] }),
    node('horn', { constraints: [one] }),
  ],
})

test.each([
  ['what a model must have comes with it', { guard: 1 }, { guard: 1, axe: 1, horn: 0 }],
  ['a pick of 0 takes it away', { guard: 1, axe: 0 }, { axe: 0 }],
  ['nothing is carried by a model that is not there', { axe: 2 }, { axe: 0 }],
  ['a negative pick selects nothing', { horn: -1 }, { horn: 0 }],
])('copies of an option are counted by this rule: %s', (_, picks, counts) => {
  const { count } = asked(squad, picks)
  for (const [key, expected] of Object.entries(counts)) expect(count(key)).toBe(expected)
})

// The option that needs Winged stands before the one that adds it. The first pass therefore adds
// only Winged, and the second finds it and adds Flying too. Each pass starts again from the
// printed keywords in tree order, which is why Flying comes before Winged in the result.
test('an option adds its keyword to the character, a weapon keeps its own, and a keyword can depend on another', () => {
  const blade = { type: 'Melee Weapons', name: 'Blade' } as const
  const root = node('lord', {
    keywords: ['Infantry'],
    children: [
      node('late', {
        modifiers: [keyword('Flying', { op: 'instanceOf', scope: 'unit', keyword: 'Winged' })],
      }),
      node('wings', { modifiers: [keyword('Winged')] }),
      node('blade', { profiles: [blade], modifiers: [keyword('Cursed')] }),
    ],
  })
  const { character, find } = asked(root, { late: 1, wings: 1, blade: 1 })
  expect([...character.keywordsOf(root)]).toEqual(['Infantry', 'Flying', 'Winged'])
  expect([...character.keywordsOf(find('blade'))]).toEqual(['Cursed'])
})

// The orb shows itself without any condition, yet it must stay hidden while its group is.
test('an option in a hidden group stays hidden, and detachment names match in any letter case', () => {
  const show: CrucibleModifier = { type: 'set', field: 'hidden', value: 'false' }
  const when = { detachment: 'War Horde', op: 'instanceOf', n: 1 } as const
  const root = node('lord', {
    children: [
      node('relics', {
        kind: 'group',
        hidden: true,
        modifiers: [{ ...show, when }],
        children: [node('orb', { modifiers: [show] })],
      }),
    ],
  })
  const hidden = (detachments?: string[]) => {
    const { character, find } = asked(root, {}, detachments)
    return character.hidden(find('orb'))
  }
  expect([hidden(), hidden(['WAR HORDE'])]).toEqual([true, false])
})

test.each([
  [{ every: 2 }, 20],
  [{ every: 2, roundUp: true }, 25],
  [{ every: 0 }, 10],
])(
  'a character with five copies of an option costs as many points as the rule for repeats says: %j',
  (repeat, points) => {
    // Five copies at one step per 2 make 2.5 steps: rounded down, 10 + 2 × 5 = 20 points, and
    // rounded up, 10 + 3 × 5 = 25. A step size of 0 adds nothing.
    const repeats = [{ count: { node: 'shell', scope: 'unit' }, times: 1, ...repeat }]
    const root = node('lord', {
      pts: 10,
      modifiers: [{ type: 'increment', field: 'pts', value: 5, repeats }],
      children: [node('shell')],
    })
    expect(asked(root, { shell: 5 }).character.ptsOf(root)).toBe(points)
  },
)

// The belt's modifier finds the gun's limit by the constraint's id, m. Limits can be read for an
// option that isn't picked, as the gun isn't here.
test('an option changes the limit of another only while it is picked', () => {
  const max = { id: 'm', type: 'max', value: 1, scope: 'parent' } as const
  const more: CrucibleModifier = { type: 'increment', field: 'constraint:m', value: 1 }
  const root = node('lord', {
    children: [node('gun', { constraints: [max] }), node('belt', { modifiers: [more] })],
  })
  const limit = (picks: Record<string, number>) => {
    const { character, find } = asked(root, picks)
    return character.limitsOf(find('gun')).max
  }
  expect([limit({}), limit({ belt: 1 })]).toEqual([1, 2])
})
