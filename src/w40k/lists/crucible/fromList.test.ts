/*
 * Checks that crucibleFromList turns the lines of a list into the right unit id, or null. The ids
 * read archetype, picks and custom name, separated by colons, with the last part empty if the unit
 * is called like its archetype. Line numbers decide the route: if all options share the numbered
 * line of the archetype, their order counts; otherwise names are matched one by one.
 */
import { expect, test } from 'vitest'
import { crucibleFromList } from './fromList'
import { node } from './testing'

const lord = node('lord', {
  name: 'Lord',
  children: [node('old', { name: 'Blade', hidden: true }), node('blade', { name: 'Blade' }), node('orb')],
})
const ann = node('ann', { type: 'model', children: [node('ann-axe', { name: 'Axe' })] })
const bob = node('bob', { type: 'model', children: [node('bob-axe', { name: 'Axe' })] })
/**
 * Both models have an Axe, so a line must name its model to tell them apart.
 */
const pair = node('pair', { name: 'Pair', children: [ann, bob] })

// In the first case, 2 from the name times a count of 2 gives 4. In the last, “2x Axe” is ignored
// because another line names its model and Axe belongs only to models, which leaves Bob's single
// axe.
test.each([
  [
    'counts are multiplied, and a visible option is preferred to a hidden one',
    'Lord',
    'Rex',
    [{ name: '2x Blade', count: 2 }],
    'lord:blade*4:Rex',
  ],
  ['a huge count is cut', 'LORD', 'Lord', [{ name: '999999999x Blade' }], 'lord:blade*99:'],
  ['unknown lines are ignored', 'Lord', 'Lord', [{ name: 'constructor' }, { name: 'Orb' }], 'lord:orb:'],
  [
    'lines that name their model are preferred to others',
    'Pair',
    'Pair',
    [{ name: '2x Axe' }, { name: 'Bob: Axe' }],
    'pair:bob-axe:',
  ],
])('a built character is recognised in a list: %s', (_, archetype, name, lines, id) => {
  const marked = [{ name: `Crucible of Champions: ${archetype}` }, ...lines]
  expect(crucibleFromList([lord, pair], name, marked)).toBe(`crucible:${id}`)
})

test('no built character is found without the line “Crucible of Champions”, or if that line names an unknown archetype', () => {
  expect(crucibleFromList([lord], 'Lord', [{ name: 'Blade' }])).toBeNull()
  expect(crucibleFromList([lord], 'Lord', [{ name: 'Crucible of Champions: Duke' }])).toBeNull()
})

test('of two options with the same name, the first is taken even if it requires further choices', () => {
  const min = { id: 'relics', type: 'min', value: 0, scope: 'parent' } as const
  // Taking the first Axe raises the minimum of Relics from 0 to 2. That group has no options, so
  // the demand stays open, but an unfinished choice doesn't count against an option.
  const asks = { type: 'set', field: 'constraint:relics', value: 2 } as const
  const children = [
    node('first', { name: 'Axe', modifiers: [asks] }),
    node('second', { name: 'Axe' }),
    node('Relics', { kind: 'group', constraints: [min] }),
  ]
  const lines = [{ name: 'Crucible of Champions: duke' }, { name: 'Axe' }]
  expect(crucibleFromList([node('duke', { children })], 'duke', lines)).toBe('crucible:duke:first:')
})

test('a spear that is both a ranged and a melee option is picked as both only if one line of the list names it twice', () => {
  const kinds = ['Ranged', 'Melee'].map((kind) =>
    node(kind, { kind: 'group', children: [node(`${kind} spear`, { name: 'Spear' })] }),
  )
  const guard = node('guard', { children: kinds })
  // The archetype's line has no number here, so the order of the tree isn't used to tell the
  // spears apart.
  const spears = (...lines: number[]) =>
    crucibleFromList([guard], 'guard', [
      { name: 'Crucible of Champions: guard' },
      ...lines.map((line) => ({ name: 'Spear', line })),
    ])
  // Ranged comes first in the tree, but the id lists the keys alphabetically.
  expect(spears(1, 1)).toBe('crucible:guard:Melee spear+Ranged spear:')
  // A mention on another line isn't a second pick: some exports list the choices first, then the resulting weapons.
  expect(spears(1, 2)).toBe('crucible:guard:Ranged spear:')
})

test('in a list exported by this app, options with the same name are told apart by their order, and an option’s name can contain a comma', () => {
  // Makes a build without a held weapon illegal, which rules out some of the placements below.
  const min = { id: 'min', type: 'min', value: 1, scope: 'parent' } as const
  const weapons = (key: string) => [
    node(`${key}-spear`, { name: 'Spear' }),
    node(`${key}-axe`, { name: 'Axe' }),
  ]
  const children = [
    node('cry', { name: 'Forwards, all' }),
    node('thrown', { kind: 'group', children: weapons('thrown') }),
    node('held', { kind: 'group', constraints: [min], children: weapons('held') }),
  ]
  // Splits at every comma, as a list reader would, so “Forwards, all” arrives as two lines that
  // must be rejoined.
  const said = (text: string) => text.split(', ').map((name) => ({ name, line: 1 }))
  const build = (text: string) =>
    crucibleFromList([node('duke', { children })], 'duke', said(`Crucible of Champions: duke, ${text}`))
  // The axe is first tried as thrown, which leaves no held weapon, and then as held.
  expect(build('Forwards, all, Spear, Axe')).toBe('crucible:duke:cry+held-axe+thrown-spear:')
  // No thrown spear follows the thrown axe in the tree, so the spear must be the held one.
  expect(build('Axe, Spear')).toBe('crucible:duke:held-spear+thrown-axe:')
  expect(build('Axe')).toBe('crucible:duke:held-axe:')
})
