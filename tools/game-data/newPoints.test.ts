import { expect, test } from 'vitest'
import { layPoints } from './newPoints'
import type { FactionFacts } from './source/factions'
import { pointsOf } from './source/points'

const sheet = (name: string, points: number, more = {}) => ({
  id: name.toLowerCase(),
  name,
  statlines: [{ label: name }],
  composition: { models: [{ name, fill: true, fixedWeapons: [], weaponGroups: [] }] },
  pricing: [{ models: 10, points }],
  points,
  ...more,
})

const orks = {
  id: 'orks',
  version: '1.9',
  units: [sheet('Boyz', 80), sheet('Nobz', 100), sheet('Warboss', 70, { attachTo: ['Boyz'] })],
  detachments: [
    { name: 'War Horde', dp: 2, objective: 'Disruption', enhancements: [{ name: 'Klaw', points: 10 }] },
  ],
} as unknown as FactionFacts

const document = (version: string) =>
  pointsOf(`
name: Orks
version: "${version}"
firstSeen: 2027-01-15
units:
  - { name: BOYZ, pricing: [{ costs: [{ models: 10, points: 85 }, { models: 20, points: 170 }] }] }
  - { name: Warboss, pricing: [{ costs: [{ models: 10, points: 70 }] }], attachTo: [Boyz, Nobz, Squigs] }
  - { name: Squigs, pricing: [{ costs: [{ models: 3, points: 60 }] }] }
detachments:
  - { name: War Horde, dp: 2, objective: DISRUPTION, enhancements: [{ name: Klaw, points: 15 }] }`)

test('a newer points document changes what it prices, and names what only a datasheet can tell', () => {
  const { facts, changed, left } = layPoints([orks], () => document('1.10'))
  const [boyz, nobz, warboss] = facts[0]!.units
  expect(boyz).toMatchObject({
    points: 85,
    pricing: [
      { models: 10, points: 85 },
      { models: 20, points: 170 },
    ],
  })
  expect(nobz).toEqual(orks.units[1])
  expect(warboss!.attachTo).toEqual(['Boyz', 'Nobz'])
  expect(facts[0]!.detachments[0]!.enhancements).toEqual([{ name: 'Klaw', points: 15 }])
  expect(changed).toEqual([
    'orks: Boyz: costs 10 for 85, 20 for 170 (was 10 for 80)',
    'orks: Warboss: leads Boyz, Nobz',
    'orks: War Horde: Klaw costs 15 (was 10)',
  ])
  expect(left).toEqual([
    'orks: "Squigs" is new',
    'orks: Boyz comes with 20 models now: what they can have is still that of 10',
    'orks: "Nobz" is gone',
    'orks: Warboss leads "Squigs", which no faction has',
  ])
  expect(layPoints([orks], () => document('1.8')).facts).toEqual([orks])
})
