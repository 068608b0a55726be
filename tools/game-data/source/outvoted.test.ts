import { expect, test } from 'vitest'
import type { WeaponProfile } from '@/w40k/data/records'
import type { SheetFacts } from './factions'
import { settled } from './outvoted'

const pistol = (a: string, ...keywords: string[]): WeaponProfile => ({
  name: 'Bolt pistol',
  kind: 'ranged',
  range: '12"',
  a,
  skill: '3+',
  s: '4',
  ap: '0',
  d: '1',
  keywords,
})
const sheet = (weapon: WeaponProfile, legends = false) =>
  ({ statlines: [], weapons: [weapon], legends }) as unknown as SheetFacts

const wrong = pistol('2')
const printed = pistol('1', 'Pistol')

test.each([
  ['the table and the newer card overrule it', sheet(wrong), pistol('1', 'Close-quarters'), printed],
  ['the table alone doesn’t overrule it', sheet(wrong), undefined, wrong],
  ['it stays if the newer card agrees with neither', sheet(wrong), pistol('3'), wrong],
  ['for Legends, the table alone overrules it', sheet(wrong, true), undefined, printed],
])(
  'the value in a catalogue is compared with the printed table and the newer card: %s',
  (_, catalogue, card, holds) => {
    const newer = { statlines: [], weapons: card ? [card] : [] }
    expect(settled(catalogue, { statlines: [], weapons: [printed] }, newer).weapons).toEqual([holds])
  },
)

const called = (name: string) => ({ ...printed, name })
const bearer = (gun: WeaponProfile) =>
  ({
    ...sheet(gun),
    composition: {
      models: [
        {
          name: 'Bearer',
          fixedWeapons: [],
          weaponGroups: [{ options: [{ name: 'Two guns', weapons: [gun] }] }],
        },
      ],
    },
  }) as unknown as SheetFacts

test.each([
  ['as printed, also in saved lists', [], 'Long gun', 'Two long guns'],
  ['as in the catalogue if the newer card has that name, too', [called('Gun')], 'Gun', 'Two guns'],
])('a weapon whose name in the catalogue isn’t the printed one is named %s', (_, weapons, name, option) => {
  const { weapons: own, composition } = settled(
    bearer(called('Gun')),
    { statlines: [], weapons: [called('Long gun')] },
    { statlines: [], weapons },
  )
  const [choice] = composition!.models[0]!.weaponGroups[0]!.options
  expect([own[0]!.name, choice!.name, choice!.weapons[0]!.name]).toEqual([name, option, name])
  const renamed = [
    { from: ['Gun'], to: name },
    { from: ['Two guns'], to: option },
  ]
  expect(composition!.optionMigrations).toEqual(name === 'Gun' ? undefined : renamed)
})
