/*
 * These tests run applyPoints on one small faction, with points documents written as YAML and
 * parsed by pointsOf, and compare the new facts and the exact report lines. The stored faction is
 * at version 1.9, and each document is newer, equal or older, which decides whether it is applied
 * at all. The last tests go through readNewPoints and real files in a temporary folder, to check
 * the errors for absent and malformed documents.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { applyPoints, readNewPoints } from './newPoints'
import type { FactionFacts } from './source/factions'
import { pointsOf } from './source/points'

/**
 * `more` is spread last, so a test unit can add fields such as attachTo or override the defaults.
 */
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

/**
 * The version stays in quotes because YAML would read a bare 1.10 as the number 1.1. BOYZ and
 * DISRUPTION differ in case from the stored spelling, so the tests also cover matching by folded
 * names.
 */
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

test('a newer points document changes prices; new units, missing units and new unit sizes are reported', () => {
  // 1.10 counts as newer than 1.9 only when the parts are compared as numbers; as plain text it
  // would sort first and nothing would be applied.
  const { facts, changed, left } = applyPoints([orks], () => document('1.10'))
  const [boyz, nobz, warboss] = facts[0]!.units
  expect(boyz).toMatchObject({
    points: 85,
    pricing: [
      { models: 10, points: 85 },
      { models: 20, points: 170 },
    ],
  })
  expect(nobz).toEqual(orks.units[1])
  // Squigs is dropped although the document prices it, because leaders are checked against stored
  // units and not against new ones.
  expect(warboss!.attachTo).toEqual(['Boyz', 'Nobz'])
  expect(facts[0]!.detachments[0]!.enhancements).toEqual([{ name: 'Klaw', points: 15 }])
  expect(changed).toEqual([
    'orks: Boyz: costs 10 for 85, 20 for 170 (was 10 for 80)',
    'orks: Warboss: leads Boyz, Nobz (was Boyz)',
    'orks: War Horde: Klaw costs 15 (was 10)',
  ])
  // The order matters here: new names come first, then the reports for each stored unit in stored
  // order.
  expect(left).toEqual([
    'orks: "Squigs" is new',
    'orks: Boyz comes with 20 models now: what they can have is still that of 10',
    'orks: "Nobz" is gone',
    'orks: Warboss leads "Squigs", which no faction has',
  ])
  expect(applyPoints([orks], () => document('1.8')).facts).toEqual([orks])
})

test('anything missing or wrong in a document leaves our data unchanged, and is reported', () => {
  const { facts, changed, left } = applyPoints([orks], () =>
    pointsOf(`
name: Orks
version: "1.9"
firstSeen: 2027-01-15
units:
  - { name: Boyz, pricing: [{ costs: [{ models: 10, points: }] }] }
  - name: Nobz
    pricing: [{ costs: [{ models: 10, points: 100 }] }, { range: "[3,)", costs: [{ models: 5, points: 60 }] }]
  - name: Warboss
    pricing:
      - { costs: [{ models: 10, points: 70 }] }
      - { range: "[2,2]", costs: [{ models: 10, points: 80 }] }
      - { range: "[3,)", costs: [{ models: 10, points: 90 }] }
    wargear: [{ item: Boss’s Klaw, points: 5 }]
detachments:
  - { name: War Horde, dp: 2, objective: RAID, enhancements: [{ name: Klaw, points: 15 }] }`),
  )
  // The version equals the stored one, so the document is still applied and its date is taken
  // over, while each refused price stays as it was.
  expect(facts).toEqual([{ ...orks, generatedAt: '2027-01-15T00:00:00.000Z' }])
  expect(changed).toEqual([])
  // Warboss gets three lines, as unknown wargear, refused prices and missing leads are reported
  // separately. War Horde is refused as a whole, so Klaw stays at 10 points.
  expect(left).toEqual([
    "orks: Boyz costs 10 for null, which the app can't take: a price is missing",
    "orks: Nobz costs 10 for 100, from copy 3 on 5 for 60, which the app can't take: a price is missing",
    'orks: Warboss: priced wargear not found: Boss’s Klaw',
    "orks: Warboss costs 10 for 70, from copy 2 on 10 for 80, which the app can't take: a third price from copy 3 on",
    'orks: Warboss leads nobody there: ours are still Boyz',
    'orks: War Horde: no detachment points or no Force Disposition that the app knows',
  ])
})

test('units that the bearer of an Enhancement can no longer join are reported', () => {
  // Klaw already costs 15 here, as in the document, so the missing list of units is the only
  // difference.
  const klaw = { name: 'Klaw', points: 15, attachExtends: { units: ['Nobz'] } }
  const detachments = [{ ...orks.detachments[0]!, enhancements: [klaw] }]
  const { facts, left } = applyPoints([{ ...orks, detachments }], () => document('1.10'))
  expect(facts[0]!.detachments[0]!.enhancements).toEqual([klaw])
  expect(left).toContain('orks: War Horde: Klaw leads nobody there: ours are still Nobz')
})

test.each([
  ['an empty file', '', 'missing: name, version in quotes, firstSeen as a date, units, detachments'],
  [
    'a version that YAML reads as a number, and a unit without prices',
    '{ name: Orks, version: 1.10, firstSeen: 2027-01-15, units: [{ name: Boyz }], detachments: [] }',
    'missing: version in quotes, pricing of Boyz',
  ],
])('%s is reported with its file', (_, text, message) => {
  const dir = mkdtempSync(join(tmpdir(), 'points-'))
  // The folder is still empty, so no faction has a document.
  expect(() => readNewPoints(dir, [orks])).toThrow(`no points documents in ${dir}`)
  const file = join(dir, 'orks.yaml')
  writeFileSync(file, text)
  expect(() => readNewPoints(dir, [orks])).toThrow(`${file}: ${message}`)
})
