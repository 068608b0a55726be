import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { HH3Data, HH3OptionGroup, HH3Unit } from '@/hh3/data/records'
import { validateConfig } from '@/hh3/lists/configChecks'
import { allowance } from '@/hh3/lists/credits'
import { addDetachment, availableDetachments } from '@/hh3/lists/detachments'
import { newHH3Roster, withDetachment } from '@/hh3/lists/force'
import { configuredLoadout } from '@/hh3/lists/loadout'
import { groupKeyOf, upgradeGroupKeyOf } from '@/hh3/lists/optionGroups'
import { isArmy } from '@/hh3/lists/pack'
import type { HH3Fill, HH3FillConfig, HH3Roster } from '@/hh3/lists/records'
import { rosterTotals, unarmedUnits } from '@/hh3/lists/rosterTotals'
import { slotRestrictionAllows } from '@/hh3/lists/slots'
import { unitCost } from '@/hh3/lists/unitCost'
import { testForce, withUnits } from '@/hh3/testing/forces'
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

test.each([
  ["Lion El'Johnson", 'loyalist'],
  ['Cassian Dracos Reborn', 'loyalist'],
  ['Samus', 'traitor'],
  ['Praetor', undefined],
])('%s fights for: %s', (name, cause) => {
  expect(unit(name).allegiance).toBe(cause)
})

test.each([
  ['Praevian', 'Master of Automata'],
  ['Constantin Valdor', 'Deep Strike'],
  ['Centurion in Saturnine Terminator Armour', 'Officer of the Line (2)'],
])('%s has %s from what it always carries', (name, rule) => {
  expect(unit(name).rules.map((each) => each.name)).toContain(rule)
})

/** The group of a model that offers an option. */
function keyOffering({ models }: HH3Unit, modelName: string, option: string): string {
  const groups = models.find(({ name }) => name === modelName)!.weaponGroups!
  const offers = ({ gateUnresolved, options }: HH3OptionGroup) =>
    !gateUnresolved && options.some(({ name }) => name === option)
  return groupKeyOf(modelName, groups.findIndex(offers))
}

test('a Terminator has one list for each of his weapons, and a pair of claws takes the place of both', () => {
  const squad = unit('Cataphractii Terminator Squad')
  const place = (option: string) => keyOffering(squad, 'Cataphractii Terminator', option)
  expect(place('Thunder hammer')).not.toBe(place('Combi-melta'))
  const carried = (choices: HH3FillConfig['choices']) =>
    configuredLoadout(squad, { choices }, {})[1]!.lines.map(({ count, name }) => `${count} ${name}`)
  const hammers = { [place('Thunder hammer')]: { 'Thunder hammer': 5 } }
  expect(validateConfig(squad, { choices: hammers })).toHaveLength(1)
  expect(carried({ [place('Pair of lightning claws')]: { 'Pair of lightning claws': 1 } })).toEqual([
    '3 Volkite charger',
    '3 Power sword',
    '1 Pair of lightning claws',
  ])
})

/** How many detachments of a name a force may add, one after the other. */
function addable(force: HH3Roster, name: string): number {
  const def = availableDetachments(data, force).find((each) => each.name === name)
  return def ? 1 + addable(addDetachment(data, force, def.id), name) : 0
}
/** With the primary detachment of the list itself. */
const ownForce = (legion: string) => newHH3Roster(data, { name: 'Test', legion, allegiance: 'loyalist' })
const withTrait = (force: HH3Roster, key: string, slotKey: string, fields: Partial<HH3Fill>): HH3Roster =>
  withDetachment(force, key, (detachment) => ({
    ...detachment,
    fills: detachment.fills.map((fill) => (fill.slotKey === slotKey ? { ...fill, ...fields } : fill)),
  }))

test('an Archmagos opens the detachment of his own trait alone', () => {
  const bare = testForce({ legion: 'mechanicum' }, data)
  const led = withUnits(bare, { 'primary/High Command#0': 'Archmagos' }, data)
  expect(addable(led, 'Crux of Judgement')).toBe(0)
  const malagra = withTrait(led, 'primary', 'High Command#0', {
    config: { choices: { 'Archmagos#0': { Malagra: 1 } } },
  })
  expect(['Crux of Judgement', 'The Heart of Power'].map((name) => addable(malagra, name))).toEqual([1, 0])
  const crux = withUnits(
    addDetachment(data, malagra, 'crux-of-judgement'),
    { 'crux-of-judgement-1/Command - Arcuitor Magisterium Only#0': 'Arcuitor Magisterium' },
    data,
  )
  expect(allowance(data, crux).rawAux).toBe(0)
})

test('a doctrine opens two Tercios for a Command Section, for what one costs elsewhere', () => {
  const force = (subFaction: string) =>
    withUnits(
      testForce({ legion: 'solar-auxilia', subFaction }, data),
      { 'primary/Command#0': 'Veletaris Command Section' },
      data,
    )
  expect(addable(force('Siege Pattern Cohort'), 'Veletaris Tercio')).toBe(1)
  const solar = force('Solar Pattern Cohort')
  expect(addable(solar, 'Veletaris Tercio')).toBe(2)
  const both = ['', ''].reduce((each) => addDetachment(data, each, 'veletaris-tercio'), solar)
  expect(allowance(data, both).rawAux).toBe(0)
  expect(addable(force('Iron Pattern Cohort'), 'Iron Tercio')).toBe(10)
})

test('a household has a Talon for each Scion Aspirant, and one by its paradigm', () => {
  const knights = withUnits(
    { ...ownForce('questoris-familia'), subFaction: 'Questoris Mendicant' },
    { 'primary/Lord of War+#0': 'Knight Questoris' },
    data,
  )
  expect(addable(knights, 'Armiger Talon')).toBe(1)
  const scion = withTrait(knights, 'primary', 'Lord of War+#0', { advantage: 'Scion Aspirant' })
  expect(addable(scion, 'Armiger Talon')).toBe(2)
})

test('in disgrace every slot is prime for a Petty Warlord, who earns a detachment', () => {
  const sworn = testForce({ legion: 'blackshields', oaths: ['In Disgrace all are Equal'] }, data)
  const squad = withUnits(sworn, { 'primary/Troops#0': 'Tactical Squad' }, data)
  const led = withTrait(squad, 'primary', 'Troops#0', { advantage: 'Petty Warlord' })
  expect(rosterTotals(data, led).issues).toEqual([])
  expect(allowance(data, led).auxAvailable).toBe(1)
  const veterans = withTrait(squad, 'primary', 'Troops#0', { advantage: 'Combat Veterans' })
  expect(rosterTotals(data, veterans).issues).toEqual([
    'Tactical Squad: Combat Veterans is never under In Disgrace all are Equal',
  ])
})

test('a Titan without weapons isn’t legal, and its issue leads to it', () => {
  const force = withUnits(ownForce('legio-titanicus'), { 'primary/Lord of War#0': 'Warlord Titan' }, data)
  expect(rosterTotals(data, force).issues).toContain('Warlord Titan: Arm weapons: choose 2')
  expect(unarmedUnits(data, force)).toMatchObject([{ detKey: 'primary', slotKey: 'Lord of War#0' }])
  const key = keyOffering(unit('Warlord Titan'), 'Warlord Titan', 'Mori quake cannon')
  const config = { choices: { [key]: { 'Mori quake cannon': 2 } } }
  expect(unarmedUnits(data, withTrait(force, 'primary', 'Lord of War#0', { config }))).toEqual([])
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
