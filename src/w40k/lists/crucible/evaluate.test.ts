/*
 * Checks how a tree of options and a map of pick counts become points, a datasheet, error messages
 * and a reduced set of picks. Each test builds a small tree with `node`, whose first argument
 * serves here as both the key that picks refer to and the name in messages, and passes it to
 * evaluateCrucible. The test about invalid picks reads the returned `picks`; the others read
 * `result`.
 */
import { expect, test } from 'vitest'
import type { CrucibleConstraint, CrucibleNode, CrucibleProfile } from '@/w40k/data/crucible'
import { evaluateCrucible } from './evaluate'
import { node } from './testing'

const limit = (type: 'min' | 'max', value: number): CrucibleConstraint => ({
  id: type,
  type,
  value,
  scope: 'parent',
})
const blade: CrucibleProfile = {
  type: 'Melee Weapons',
  name: 'Blade',
  chars: { Range: 'Melee', A: '4', WS: '3+', S: '5', AP: '-1', D: '1', Keywords: '-' },
}
const group = (name: string, constraints: CrucibleConstraint[], children: CrucibleNode[] = []) =>
  node(name, { kind: 'group', constraints, children })

test.each([
  ['Weapons', [limit('min', 1)], {}, 'Choose a weapon'],
  ['Abilities', [limit('min', 1)], {}, 'Choose an ability'],
  ['Abilties', [limit('min', 1)], {}, 'Choose an ability'],
  ['Mark of Chaos', [limit('min', 1)], {}, 'Choose a mark of chaos'],
  ['Relics', [limit('min', 2)], { orb: 1 }, 'Relics: choose at least 2'],
  ['Relics', [limit('max', 1)], { orb: 2 }, 'Relics: at most 1'],
])('the group %s with limits %j and picks %j gives the error “%s”', (name, limits, picks, message) => {
  const children = [group(name, limits, [node('orb')])]
  expect(evaluateCrucible(node('lord', { children }), picks).result.errors).toEqual([message])
  const model = node('guard', { type: 'model', constraints: [limit('min', 1)], children })
  const [ofModel] = evaluateCrucible(node('lord', { children: [model] }), picks).result.errors
  // Case is ignored, so this leaves open whether the message keeps its capital after the model's
  // name.
  expect(ofModel?.toLowerCase()).toBe(`guard: ${message.toLowerCase()}`)
})

test('an option can be taken up to its limit; a huge count from a shared list is reported as a fault', () => {
  const root = node('lord', { children: [node('blade', { constraints: [limit('max', 2)] })] })
  // A count equal to the limit is legal. The 99 is neither cut nor dropped, only reported.
  const errors = [2, 99].map((blade) => evaluateCrucible(root, { blade }).result.errors)
  expect(errors).toEqual([[], ['blade: at most 2']])
})

test('options change characteristics, weapons and points', () => {
  // The end of this path names the type of profile to change, and “recursive” in it lets the
  // change reach weapons deeper in the tree.
  const oil = 'self.entries.recursive.profiles.Melee Weapons'
  const root = node('lord', {
    pts: 50,
    profiles: [{ type: 'Unit', name: 'Lord', chars: { M: '6"', T: '-', SV: '3+' } }],
    children: [
      node('blade', { pts: 5, profiles: [blade] }),
      node('wings', {
        modifiers: [
          { type: 'increment', field: 'char:Unit:M', value: 2, scope: 'unit' },
          { type: 'increment', field: 'char:Unit:T', value: 2, scope: 'unit' },
          {
            type: 'append',
            field: 'char:Melee Weapons:Keywords',
            value: 'Lance',
            scope: 'unit',
            affects: oil,
          },
        ],
      }),
    ],
  })
  const { points, statlines, weapons } = evaluateCrucible(root, { blade: 2, wings: 1 }).result
  // 50 for the lord plus 2 × 5 for the blades.
  expect(points).toBe(60)
  // Only leading digits are raised: 6" becomes 8", while the “-” of T stays. OC is missing from
  // the profile and falls back to “-”.
  expect(statlines).toMatchObject([{ label: 'Lord', M: '8"', T: '-', Sv: '3+', OC: '-' }])
  // The blade's own “-” becomes “-, Lance”, and the “-” is then filtered out. Two picks give two
  // entries.
  expect(weapons.map(({ name, keywords }) => [name, keywords])).toEqual([
    ['Blade', ['Lance']],
    ['Blade', ['Lance']],
  ])
})

test('invalid picks are dropped, along with those that depended on them', () => {
  const needs = (id: string) => ({
    hidden: true,
    modifiers: [
      {
        type: 'set' as const,
        field: 'hidden',
        value: 'false',
        when: { op: 'atLeast' as const, n: 1, node: id, scope: 'unit' },
      },
    ],
  })
  const root = node('lord', {
    children: [group('Gifts', [], [node('a', { hidden: true }), node('b', needs('a')), node('c')])],
  })
  // `a` is hidden, `b` needs `a`, `Gifts` is a group and not an entry, and `constructor` is no
  // node, although every plain object inherits a property of that name.
  expect(evaluateCrucible(root, { a: 1, b: 1, c: 1, Gifts: 1, constructor: 1 }).picks).toEqual({ c: 1 })
})

test('an ability named “Invulnerable Save (4+)” sets the character’s save, and isn’t listed as an ability', () => {
  const profiles: CrucibleProfile[] = [
    { type: 'Abilities', name: 'Invulnerable Save (4+)', invuln: '5+' },
    { type: 'Abilities', name: 'Leader', leaderRaw: 'Guards' },
    { type: 'Abilities', name: 'Fury', text: 'fury' },
  ]
  const { invuln, leaderText, abilities } = evaluateCrucible(node('lord', { profiles }), {}).result
  expect([invuln?.value, leaderText, abilities.map(({ name }) => name)]).toEqual(['4+', 'Guards', ['Fury']])
})
