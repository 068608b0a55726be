import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readNewCards } from './newCards'
import type { FactionFacts } from './source/factions'

const lychguard = {
  id: 'lychguard',
  name: 'Lychguard',
  keywords: ['Infantry'],
  statlines: [{ label: 'Lychguard', M: '5"', T: '5', Sv: '3+', W: '2', Ld: '7+', OC: '1', base: '32mm' }],
  weapons: [],
  abilities: [],
  ruleRefs: [],
  composition: { models: [{ name: 'Lychguard', fill: true, fixedWeapons: [], weaponGroups: [] }] },
  pricing: [{ models: 5, points: 80 }],
  points: 80,
  wordings: {},
}

const necrons = {
  id: 'necrons',
  name: 'Necrons',
  version: '1.5',
  enhancementMigrations: [{ from: 'Old Crown', to: 'Crown' }],
  units: [lychguard],
  detachments: [
    {
      name: 'Phalanx',
      dp: 1,
      objective: 'Disruption',
      rules: [],
      enhancements: [{ name: 'Crown', points: 5 }],
      wordings: {},
    },
  ],
} as unknown as FactionFacts

const points = `
name: Necrons
version: "1.5"
firstSeen: 2027-01-15
units:
  - { name: Lychguard, pricing: [{ costs: [{ models: 5, points: 80 }] }], attachTo: [Lychguard, Reeve] }
  - { name: Pariahs, pricing: [{ costs: [{ models: 5, points: 60 }] }] }
  - { name: Reeve, pricing: [{ costs: [{ models: 1, points: 60 }] }] }
detachments:
  - { name: Phalanx, dp: 1, objective: DISRUPTION, enhancements: [] }`

test('errata change characteristics, and cards that are new, gone or incomplete are reported', () => {
  const dir = mkdtempSync(join(tmpdir(), 'cards-'))
  for (const folder of ['mfm', '11e-cards']) mkdirSync(join(dir, folder))
  writeFileSync(join(dir, 'mfm', 'necrons.yaml'), points)
  const card = {
    name: { en: 'Lychguard', de: 'Leibwache' },
    keywords: ['Infantry'],
    stats: [{ name: 'Lychguard', m: '5"', t: '6', sv: '3+', w: '2', ld: '7+', oc: '1' }],
    abilities: {},
    baseSize: '32mm',
  }
  const halfRead = { ...card, name: 'Reeve', composition: ['1 Reeve'], wargear: ['A staff may be swapped.'] }
  writeFileSync(
    join(dir, '11e-cards', 'necrons.json'),
    JSON.stringify({ name: 'Necrons', datasheets: [card, halfRead] }),
  )
  const { facts, changed, left } = readNewCards(dir, [necrons])
  expect(facts[0]!.units).toMatchObject([
    { id: 'lychguard', statlines: [{ T: '6' }], attachTo: ['Lychguard'] },
  ])
  expect(facts[0]!.enhancementMigrations).toEqual(necrons.enhancementMigrations)
  expect(changed).toEqual([
    'necrons: Lychguard: leads Lychguard, Reeve (was nobody)',
    'necrons: "Pariahs" is new',
    'necrons: "Reeve" is new',
    'necrons: Phalanx: "Crown" is gone',
    'necrons: newer cards of Lychguard',
  ])
  expect(left).toEqual([
    'necrons: Pariahs: no datasheet',
    'necrons: Reeve: not understood: A staff may be swapped.',
    'necrons: Lychguard leads "Reeve", which no faction has',
  ])
})
