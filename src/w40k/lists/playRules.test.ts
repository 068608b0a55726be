/*
 * Checks that a list's edition picks its rules and that its format then changes them, provided the
 * format belongs to that edition. The table compares the chosen rules, with fallbacks for a
 * missing edition, an unknown one and a format of another edition. The last test reads the
 * resulting limits at one battle size.
 */
import { expect, test } from 'vitest'
import type { EditionId } from '@/w40k/data/records'
import { battleSizeIn, playRulesOf } from './playRules'
import type { Roster } from './records'

type List = Pick<Roster, 'edition' | 'gameType'>

const many = { single: false, showDp: true }
const one = { single: true, showDp: true }
const oneUnpriced = { single: true, showDp: false }

// `toMatchObject` compares only the fields named in a row, so rules can gain fields without
// breaking these cases. Combat Patrol with the 10th edition expects the plain 10th-edition rules,
// because the format's own edition differs.
test.each<[string, List, object]>([
  ['a list that names no edition', {}, { edition: '11e', units: 'priced', detachments: many }],
  ['an 11th-edition list', { edition: '11e' }, { edition: '11e', units: 'priced', detachments: many }],
  ['a 10th-edition list', { edition: '10e' }, { edition: '10e', units: 'priced', detachments: oneUnpriced }],
  ['King of the Colosseum', { gameType: 'kotc' }, { edition: '11e', units: 'priced', detachments: one }],
  [
    'Combat Patrol',
    { gameType: 'combat-patrol' },
    { edition: '11e', units: 'fixed', detachments: { ...oneUnpriced, fixed: true } },
  ],
  [
    'a format that the edition does not have',
    { edition: '10e', gameType: 'combat-patrol' },
    { edition: '10e', units: 'priced', detachments: oneUnpriced },
  ],
  [
    'an edition of a newer app',
    { edition: '12e' as EditionId },
    { edition: '11e', units: 'priced', detachments: many },
  ],
])('the edition and format decide the rules for %s', (_, list, rules) => {
  expect(playRulesOf(list)).toMatchObject(rules)
})

test('the limits of a format override those of its edition', () => {
  // The points limit stays at 2000, so that differences between the results come from the format
  // alone.
  const at2000 = (list: List) => battleSizeIn(playRulesOf(list), 2000)
  expect(at2000({})).toMatchObject({ name: 'Strike Force', enhancements: 4, other: 3, battleline: 6 })
  expect(at2000({ gameType: 'kotc' })).toMatchObject({ enhancements: 4, other: 1, battleline: 2 })
  expect(at2000({ gameType: 'combat-patrol' })).toMatchObject({ enhancements: 1, other: 3 })
  const stratagems = (list: List) => playRulesOf(list).coreStratagems.map(({ name }) => name)
  expect(stratagems({})).toContain('Explosives')
  expect(stratagems({ gameType: 'combat-patrol' })).not.toContain('Explosives')
})
