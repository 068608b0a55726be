import { expect, test } from 'vitest'
import type { Faction, WeaponProfile } from '@/w40k/data/records'
import { cardChanges } from './cardChanges'
import type { PrintedFaction, PrintedSheet } from './source/cards'

const line = { label: 'Nobs', M: '6"', T: '5', Sv: '4+', W: '2', Ld: '7+', OC: '1' }
const weapon = (name: string, more: Partial<WeaponProfile> = {}): WeaponProfile => ({
  name,
  kind: 'melee',
  range: 'Melee',
  a: '3',
  skill: '3+',
  s: '4',
  ap: '0',
  d: '1',
  keywords: [],
  ...more,
})
const book = (sheet: Partial<PrintedSheet>, more: Partial<PrintedFaction> = {}): PrintedFaction => ({
  name: 'Orks',
  armyRules: [],
  detachments: [],
  sheets: [{ name: 'Nobs', statlines: [line], weapons: [], abilities: [], ...sheet } as PrintedSheet],
  ...more,
})
const orks = { name: 'Orks', units: [{ id: 'nobs', name: 'Nobs' }] } as Faction

test('changes on a new card are listed, but not mere differences in wording or spelling', () => {
  const was = book({
    weapons: [
      weapon('Choppa'),
      weapon('Astartes chainsword', { keywords: ['Anti-Vehicle 4+', 'Anti-Monster 4+'] }),
      weapon('Shiv', { keywords: ['Pistol'] }),
      weapon('Club'),
    ],
    abilities: [
      { name: 'Waaagh!', text: '' },
      { name: 'Banner', text: 'Add 1 to the Toughness characteristic of models in this unit.' },
      { name: 'Aim', text: 'Each time a model in this unit makes an attack, add 1 to the Hit roll.' },
      { name: 'Thundering Stampede', text: 'This unit has the Feel No Pain 6+ ability.' },
      { name: 'Firing Deck 20', text: '' },
    ],
  })
  const now = book({
    statlines: [{ ...line, T: '6' }],
    invulnerable: '5+',
    weapons: [
      weapon('Choppa', { s: '5' }),
      weapon('Chainsword', { keywords: ['Anti-Monster/Vehicle 4+'] }),
      weapon('Shiv', { keywords: ['Close-quarters', 'Cleave 1'] }),
      weapon('➤ Klaw - Strike'),
      weapon('➤ Klaw - Sweep'),
    ],
    abilities: [
      { name: 'Riled Up', text: '' },
      { name: 'Banner', text: 'This unit has +1 to charge rolls.' },
      { name: 'Aim', text: "This unit's attacks have +1 to hit rolls." },
      { name: "Thunderin' Stampede", text: 'This unit has Feel No Pain 6+.' },
      { name: 'Firing Deck 11', text: '' },
    ],
  })
  expect(cardChanges(orks, [was], [now])).toEqual([
    {
      kind: 'datasheet',
      name: 'Nobs',
      unitId: 'nobs',
      lines: [
        {
          figures: [
            ['T', '5', '6'],
            ['INV', '-', '5+'],
          ],
        },
        { of: 'Choppa', figures: [['S', '4', '5']] },
        { change: 'newWeapons', names: ['Klaw'] },
        { change: 'changedWeapons', names: ['Shiv'] },
        { change: 'goneWeapons', names: ['Club'] },
        { change: 'newAbilities', names: ['Firing Deck 11'] },
        { change: 'changedAbilities', names: ['Banner'] },
        { change: 'goneAbilities', names: ['Firing Deck 20'] },
      ],
    },
  ])
  expect(cardChanges(orks, [was], [was])).toEqual([])
})

test('a Chapter keeps the army rules of the shared book, and changes to its own detachments are listed', () => {
  const rule = (name: string) => ({ name, text: '' })
  const detachment = { name: 'Vigil', rules: [rule('Watch')], enhancements: [] }
  const card = { name: 'Strike', cost: 2, turn: 'your' as const, when: '', target: '', effect: '' }
  const own = (cost: number, ...rules: string[]) =>
    book(
      {},
      {
        armyRules: rules.map(rule),
        detachments: [{ ...detachment, stratagems: [{ ...card, cost }] }],
      },
    )
  const faction = { ...orks, armyRules: [{ name: 'Doctrines', description: '' }] } as unknown as Faction
  const shared = (...rules: string[]) => book({}, { armyRules: rules.map(rule) })
  expect(
    cardChanges(
      faction,
      [own(2, 'Chapters', 'Oath'), shared('Chapters')],
      [own(1), shared('Chapters', 'Doctrines')],
    ),
  ).toEqual([
    {
      kind: 'army-rule',
      name: 'Orks',
      lines: [
        { change: 'newRules', names: ['Doctrines'] },
        { change: 'goneRules', names: ['Oath'] },
      ],
    },
    { kind: 'detachment', name: 'Vigil', lines: [{ of: 'Strike', figures: [['CP', '2', '1']] }] },
  ])
})
