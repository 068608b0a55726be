import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { HH3Data, HH3Unit } from '@/hh3/data/records'
import { validateConfig } from '@/hh3/lists/configChecks'
import { configuredLoadout } from '@/hh3/lists/loadout'
import { upgradeGroupKeyOf } from '@/hh3/lists/optionGroups'
import { isArmy } from '@/hh3/lists/pack'
import type { HH3FillConfig } from '@/hh3/lists/records'
import { slotRestrictionAllows } from '@/hh3/lists/slots'
import { unitCost } from '@/hh3/lists/unitCost'
import { packBreaches } from './check.ts'
import { keepPlaces } from './places.ts'

const served = (file: string) =>
  readFileSync(join(import.meta.dirname, '../../../server/files/data', file), 'utf8')

const text = served('hh3.json')
const data: HH3Data = JSON.parse(text)
const units = data.factions.flatMap((faction) => faction.units)
const unit = (name: string): HH3Unit => units.find((each) => each.name === name)!

test('the pack that is served is whole, and is the one that its manifest announces', () => {
  const { sha256, bytes, schemaVersion } = JSON.parse(served('hh3-manifest.json'))
  expect({ sha256, bytes, schemaVersion }).toEqual({
    sha256: createHash('sha256').update(text).digest('hex'),
    bytes: Buffer.byteLength(text),
    schemaVersion: 4,
  })
  expect(bytes).toBeLessThan(6_000_000)
  expect(packBreaches(data)).toEqual([])
})

test.each([
  ['Tactical Squad', {}, 100],
  ['Tactical Squad', { Legionary: 19 }, 200],
  ['Tarantula Battery', {}, 45],
  ['Spartan Assault Tank', {}, 400],
  ['Mortarion', {}, 425],
])('%s with %o costs %i points', (name, modelCounts, points) => {
  expect(unitCost(unit(name), { modelCounts })).toBe(points)
})

test('a restricted slot takes the units that are meant, and no others', () => {
  const host = data.forceSystem?.detachments.find(({ id }) => id === 'the-host-of-destruction')
  const [slot] = host?.slots ?? []
  const elites = units.filter(({ roles }) => roles.includes('Elites'))
  const taken = elites.filter((each) => slotRestrictionAllows(each, slot?.restriction))
  expect(taken.map(({ name }) => name)).toEqual(['Myrmidon Secutor Host', 'Myrmidon Destructor Host'])
})

test('what an option offers further is a choice of its own', () => {
  const groups = unit('Ruinstorm Daemon Hierarch').models[0]?.weaponGroups ?? []
  const disciplines = groups.find(({ requiresOption }) => requiresOption === 'Putrid Corruption')
  expect(disciplines?.options).toMatchObject([{ name: 'Biomancy', points: 20 }])
})

test('each rule that is printed on a weapon or a unit opens a text', () => {
  const silent = units.flatMap(({ name, rules }) =>
    rules
      .filter(({ kind, description }) => kind !== 'trait' && !description)
      .map((rule) => [name, rule.name]),
  )
  expect(silent).toEqual([])
  const breaching = data.weaponRules?.filter(({ name }) => name === 'Breaching')
  expect(breaching).toMatchObject([{ kind: 'special', text: expect.stringContaining('AP 2') }])
})

test('option groups keep their places from one pack to the next, and those that are gone stay closed', () => {
  const pack = (...names: string[]): HH3Data => ({
    id: 'hh3',
    factions: [
      {
        id: 'list',
        name: 'List',
        units: [
          {
            id: 'squad',
            name: 'Squad',
            roles: ['Troops'],
            rules: [],
            models: [
              { name: 'One', weaponGroups: names.map((name) => ({ name, options: [{ name: 'Bolter' }] })) },
            ],
          },
        ],
      },
    ],
  })
  const kept = keepPlaces(pack('First', 'Gone', 'Last'), pack('New', 'Last', 'First'))
  const groups = kept.factions[0]?.units[0]?.models[0]?.weaponGroups
  expect(groups?.map(({ name, gateUnresolved }) => [name, gateUnresolved])).toEqual([
    ['First', undefined],
    ['Gone', true],
    ['Last', undefined],
    ['New', undefined],
  ])
})

test('every list can be a force of its own, but for the assassins, who serve in others', () => {
  const serving = data.factions.map(({ id }) => id).filter((id) => !isArmy(data, id))
  expect(serving).toEqual(['divisio-assassinorum'])
})

test('models carry what is printed, less what they exchange one by one or all together', () => {
  const squad = unit('Assault Squad')
  const carried = (choices: HH3FillConfig['choices']) =>
    configuredLoadout(squad, { choices }, {})[1]!.lines.map(({ count, name }) => `${count} ${name}`)
  const place = squad.upgrades!.findIndex(({ name }) => name.includes('combat shield'))
  const { name, group } = squad.upgrades![place]!
  expect(carried({ 'Legionary#1': { 'Plasma pistol': 1 } })).toEqual([
    '9 Chainsword',
    '1 Plasma pistol',
    '8 Bolt pistol',
  ])
  expect(validateConfig(squad, { choices: { 'Legionary#1': { 'Plasma pistol': 1 } } })).toEqual([])
  expect(carried({ [upgradeGroupKeyOf(name, place)]: { [group!.options[0]!.name]: 1 } })).toEqual([
    '9 Chainsword',
  ])
})
