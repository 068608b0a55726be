/*
 * Checks what `convertCrucible` makes of small handmade catalogues: one mixes options to keep with
 * options to drop, the other has a broken reference. `convert` wraps a model in a minimal
 * catalogue and system, so each test describes only its own model and compares the resulting
 * `archetypes` and `problems`.
 */
import { expect, test } from 'vitest'
import { cataloguesOf, type Node } from './catalogue.ts'
import { convertCrucible } from './crucible.ts'
import { CATALOGUES, type DatasheetSources } from './factions.ts'
import { atLeast, change, free, group, item, limits, model } from './fixtures.ts'
import { slug } from './names.ts'

const POINTS = '51b2-306e-1021-d207'
const ability = (name: string, $text: string): Node => ({
  id: `p-${name}`,
  name,
  typeName: 'Abilities',
  characteristics: [{ name: 'Description', $text }],
})

const psyker = { id: 'psyker', name: 'Psyker' }
const infantry = { id: 'infantry', name: 'Infantry' }
const is = (type: string, childId: string, scope = 'ancestor') => [
  { type, value: 1, childId, scope, field: 'selections' },
]

function convert(root: Node) {
  const catalogue = { id: 'orks', name: 'Orks', sharedSelectionEntries: [root] }
  const system = { id: 'system', categoryEntries: [psyker, infantry] } as unknown as Node
  const editions = [
    cataloguesOf(
      new Map([
        [CATALOGUES.orks!, catalogue],
        ['System', system],
      ]),
    ),
  ]
  // The cast covers a partial object: just the editions and a stub for the points are supplied.
  const sources = { editions, pointsFor: () => ({ detachments: [{ name: 'War Horde' }] }) }
  // Keys are made from the name alone, which makes them predictable in the expectations, such as
  // `bike`.
  return convertCrucible('orks', sources as unknown as DatasheetSources, (_, __, name) => slug(name))
}

test('a build-your-own character is offered neither options for campaigns nor options that it can never take', () => {
  // The keyword is removed only in the ability's text, yet a modifier on the category is expected.
  const bike = item('Bike', {
    profiles: [ability('Bike', 'Remove the **^^Infantry^^** keyword.')],
    costs: [{ typeId: POINTS, value: 10 }],
  })
  // Taking the bike is optional, so the spear stays and its condition is kept.
  const spear = free('Spear', { modifiers: [change('hidden', true, { conditions: atLeast(1, bike.id) })] })
  // The boss is Infantry and nothing here makes it a Psyker, so this option is hidden for good.
  const spell = free('Spell', {
    modifiers: [change('hidden', true, { conditions: is('notInstanceOf', 'psyker') })],
  })
  // No category has this id, yet no problem is expected: the condition always holds, so the option
  // just disappears.
  const relic = free('Relic', {
    modifiers: [change('hidden', true, { conditions: is('notInstanceOf', 'gone', 'force') })],
  })
  const { archetypes, problems } = convert(
    model('Boss [Crucible]', {
      categoryLinks: [infantry],
      profiles: [ability('Leader', 'This model can be attached to the following units: ^^**Boyz, Nobz**^^')],
      selectionEntryGroups: [
        group('Crusade', { selectionEntries: [item('Scar')] }),
        group('Weapons', limits(1, 1), { selectionEntries: [bike, spear, spell, relic] }),
      ],
    }),
  )
  expect(problems).toEqual([])
  expect(archetypes).toMatchObject([
    {
      key: 'boss',
      keywords: ['Infantry'],
      profiles: [{ name: 'Leader', leaderRaw: '• Boyz\n• Nobz' }],
      children: [
        {
          key: 'weapons',
          constraints: [
            { type: 'min', value: 1 },
            { type: 'max', value: 1 },
          ],
          children: [
            { key: 'bike', pts: 10, modifiers: [{ type: 'remove', field: 'category', value: 'Infantry' }] },
            { key: 'spear', modifiers: [{ field: 'hidden', value: 'true', when: { node: 'bike', n: 1 } }] },
          ],
        },
      ],
    },
  ])
  // The Crusade group is gone.
  expect(archetypes[0]?.children).toHaveLength(1)
  // Bike and Spear are left; Spell and Relic are gone.
  expect(archetypes[0]?.children?.[0]?.children).toHaveLength(2)
})

test('an id that refers to nothing is reported, not treated as a condition that is never met', () => {
  const blade = free('Blade', { modifiers: [change('hidden', true, { conditions: atLeast(1, 'nowhere') })] })
  const { problems } = convert(model('Boss [Crucible]', { selectionEntries: [blade] }))
  // The message leads from the character to the option and quotes the unknown id.
  expect(problems).toEqual(['Boss: Blade: a condition on "nowhere", which is nothing'])
})
