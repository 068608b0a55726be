/*
 * Checks the built-in data for disagreements, then feeds small made-up books to `inconsistencies`
 * to see that common mistakes are counted. Each book has one detachment with a single rule, and
 * one table row gives +1 A for it, so the cases differ mainly in the wording of that rule or in
 * the datasheets added to the book.
 */
import { expect, test } from 'vitest'
import { builtinEdition } from '@/w40k/data/builtin'
import type { Faction } from '@/w40k/data/records'
import { datasheet, weapon } from '@/w40k/data/testing'
import type { STAT_MOD_ROWS } from '@/w40k/lists/stats/modTable'
import { inconsistencies } from './inconsistencies'

test('texts, records and tables of the built-in data agree', () => {
  expect(inconsistencies(builtinEdition(() => {}).factions)).toEqual([])
})

const rowOf = (mod: (typeof STAT_MOD_ROWS)[number]['mod']): (typeof STAT_MOD_ROWS)[number] => ({
  factions: ['orks'],
  holder: 'detachments',
  name: 'Horde',
  mod,
})
const bookWith = (description: string, more: Partial<Faction> = {}): Faction => ({
  id: 'orks',
  name: 'Orks',
  edition: '11e',
  hasDatasheets: true,
  units: [],
  detachments: [{ name: 'Horde', rules: [{ name: 'Rage', description }] }],
  ...more,
})
/**
 * Belongs to the rule that `bookWith` writes, so the text must give +1 A permanently, or this row
 * is itself reported as a slip.
 */
const rage = rowOf({ source: 'Rage', weaponDelta: { a: 1 } })

// Most texts keep a permanent +1 A so that the row matches and just the tested slip is counted.
// The Move case uses another faction id, because the row for Orks would otherwise cover its
// detachment and hide the missing row.
test.each<[string, Faction, number]>([
  ['a table row that matches its rule', bookWith('Weapons of friendly ORKS units have +1 A.'), 0],
  [
    'a table row without the condition of its rule',
    bookWith('When a unit charges, its weapons have +1 A.'),
    1,
  ],
  ['a table row with another value than its rule', bookWith('Weapons of friendly ORKS units have +2 A.'), 1],
  [
    'Battleline that is only given in the text',
    bookWith('Friendly BOYZ units have the BATTLELINE keyword and +1 A.'),
    1,
  ],
  [
    'a save that is only given in the text',
    bookWith('Friendly ORKS units have +1 A and a 5+ invulnerable save.'),
    1,
  ],
  ['a temporary save', bookWith('While it runs, your unit has a 5+ invulnerable save. They have +1 A.'), 0],
  [
    'a characteristic that is only changed in the text',
    { ...bookWith('Friendly ORKS units have +2" Move.'), id: 'tyranids' },
    1,
  ],
  [
    'an ability without text',
    bookWith('Weapons have +1 A.', {
      units: [
        datasheet('Boyz', {
          abilities: ['Deep Strike', 'Waaagh!', 'Damaged 5'].map((name) => ({ name, description: '' })),
        }),
      ],
      armyRules: [{ name: 'Waaagh!', description: 'Shout.' }],
    }),
    1,
  ],
  [
    'a weapon ability that nothing explains',
    bookWith('Weapons have +1 A.', {
      units: [
        datasheet('Boyz', {
          weapons: [
            { ...weapon('Choppa'), keywords: ['Anti-Vehicle 4+', 'Dead Choppy', 'Psychic Assassin'] },
          ],
          abilities: [{ name: 'Dead Choppy', description: 'Hits twice.' }],
        }),
      ],
    }),
    1,
  ],
])('a new book is checked for common mistakes: %s', (_, faction, count) => {
  expect(inconsistencies([faction], [rage])).toHaveLength(count)
})
