import { expect, test } from 'vitest'
import { powersFromOptions, powersInSlot, printedPowers } from '@/hh3/battle/powers'
import { newHH3Roster } from '@/hh3/lists/force'
import { groupKeyOf } from '@/hh3/lists/optionGroups'
import { effectiveRules } from '@/hh3/lists/rulesInEffect'
import { unitCost } from '@/hh3/lists/unitCost'
import { collectHH3Weapons } from '@/hh3/threat/weapons'
import { data, forceWith, unit } from './testing/served.ts'

test.each([
  ['Tactical Squad', {}, 100],
  ['Tactical Squad', { Legionary: 19 }, 200],
  ['Tarantula Battery', {}, 45],
  ['Spartan Assault Tank', {}, 400],
  ['Mortarion', {}, 425],
  ['Thallax Cohort', { Thallax: 5, 'Thallax Praetorian': 1 }, 130],
])('%s with %o costs %i points', (name, modelCounts, points) => {
  expect(unitCost(unit(name), { modelCounts })).toBe(points)
})

test('choices within an option become a group that is only available with that option', () => {
  const groups = unit('Ruinstorm Daemon Hierarch').models[0]?.weaponGroups ?? []
  const disciplines = groups.find(({ requiresOption }) => requiresOption === 'Putrid Corruption')
  expect(disciplines?.options).toMatchObject([{ name: 'Biomancy', points: 20 }])
  // A Militia sergeant who takes a pistol can also have a blade.
  const [sergeant] = unit('Infantry Troop').models
  const blades = sergeant!.weaponGroups!.filter(({ options }) =>
    options.some(({ name }) => name === 'Chainaxe'),
  )
  expect(blades.map(({ requiresOption }) => requiresOption)).toContain('Laspistol')
})

test('traits and rules that the sources only have as categories are listed', () => {
  const told = (name: string) => unit(name).rules.map((rule) => rule.name)
  expect(told('Magnus the Red')).toEqual(
    expect.arrayContaining(['Psyker', 'Master of the Legion', '[Legiones Astartes]']),
  )
  expect(told('Delegatus In Terminator Armour')).toContain('Consul-Delegatus')
  expect(told('Excindio Battle-automata')).not.toContain('[Legiones Astartes]')
  // Polux only gains this rule for a while, through Void Commander.
  expect(told('Alexis Polux')).not.toContain('Feel No Pain (5+)')
})

test('a Psyker’s datasheet explains the powers that it has, and those of the disciplines that it can take', () => {
  const told = (name: string) => printedPowers(data, unit(name)).rules.map((rule) => rule.name)
  expect(told('Magnus the Red')).toEqual(expect.arrayContaining(['Fated Shots', 'Clarity']))
  expect(told('Zardu Layak')).toEqual(['Breach the Veil', 'Soul Binding'])

  const force = forceWith({ legion: 'thousand-sons', allegiance: 'traitor' }, [], {
    'primary/High Command#0': 'Ahzek Ahriman',
  })
  const [detachment] = force.detachments
  const [fill] = detachment!.fills
  const seat = { data, force, detachment: detachment!, fill: fill!, unit: unit('Ahzek Ahriman') }
  const { rules, gambits } = powersInSlot(seat)
  expect(rules).toContainEqual(expect.objectContaining({ name: 'Tranquillity', source: 'Thaumaturgy' }))
  expect(gambits.map(({ name }) => name)).toEqual(['Every Strike Foreseen'])

  const offered = powersFromOptions(data, unit('Librarian'), 'ultramarines')
  expect(offered.map(({ when }) => when.option)).toEqual([
    'Biomancy',
    'Divination',
    'Telepathy',
    'Thaumaturgy',
  ])
})

test('a mount decides which rules its rider has, and their values', () => {
  const force = newHH3Roster(data, { name: 'Riders', legion: 'ultramarines', allegiance: 'loyalist' })
  const rider = unit('Mounted Centurion')
  const place = { slotKey: 'Command#0', role: 'Command', prime: false, factionId: 'legiones-astartes' }
  const group = rider.models[0]!.weaponGroups!.findIndex(({ name }) => name === 'Mount')
  const rulesWith = (picks: Record<string, number>) => {
    const config = { choices: { [groupKeyOf(rider.models[0]!.name, group)]: picks } }
    const fill = { ...place, unitId: rider.id, config }
    const rules = effectiveRules({ data, force, detachment: force.detachments[0]!, fill, unit: rider })
    return rules.map(({ name }) => name).filter((name) => /^(?:Bulky|Deep Strike|Outflank)/.test(name))
  }
  expect(rulesWith({})).toEqual(['Bulky (2)', 'Outflank'])
  expect(rulesWith({ 'Scimitar Jetbike': 1 }).sort()).toEqual(['Bulky (3)', 'Deep Strike'])
})

test.each([
  ["Lion El'Johnson", 'loyalist'],
  ['Cassian Dracos Reborn', 'loyalist'],
  ['Samus', 'traitor'],
  ['Praetor', undefined],
])('the allegiance of %s is %s', (name, cause) => {
  expect(unit(name).allegiance).toBe(cause)
})

test.each([
  ['Praevian', 'Master of Automata'],
  ['Constantin Valdor', 'Deep Strike'],
  ['Centurion in Saturnine Terminator Armour', 'Officer of the Line (2)'],
])('%s has the rule %s, although the catalogue doesn’t list it among the unit’s own rules', (name, rule) => {
  expect(unit(name).rules.map((each) => each.name)).toContain(rule)
})

test('units taken in by a household of knights have its trait, not their own army’s', () => {
  const household = data.factions.find(({ id }) => id === 'questoris-familia')!
  const armies = ['[Questoris Familia]', 'Cybernetica', 'Imperialis Militia', 'Solar Auxilia']
  const traits = household.units.map(({ rules }) =>
    armies.filter((trait) => rules.some((rule) => rule.name === trait)),
  )
  expect(traits).toEqual(household.units.map(() => ['[Questoris Familia]']))
})

test.each([
  ['Militia Industrial Rig', 'Auto-Repair', []],
  ["Cor'bax Utterblight", 'Feel No Pain', ['Feel No Pain (5+)']],
  ['Caladius Grav-Tank', 'Deep Strike', ['Deep Strike']],
])('%s: %s is only listed if all of its models always have it, and only once', (name, rule, told) => {
  const names = unit(name).rules.map((each) => each.name)
  expect(names.filter((each) => each.startsWith(rule))).toEqual(told)
})

test.each([
  ['Librarian', 'Telepathy', 'Fear (1)'],
  ['Praetor', 'Burning Lore', 'Psyker'],
  ['Command Troop', 'Voidjumpers', 'Deep Strike'],
])('for the unit %s, the option %s gives the rule %s', (name, option, rule) => {
  expect(unit(name).conditionalRules).toContainEqual(
    expect.objectContaining({ name: rule, when: { option } }),
  )
})

test('the weapon of a psychic discipline is listed under its own name', () => {
  const labels = collectHH3Weapons(unit('Diabolist')).map(({ label }) => label)
  expect(labels).toContain('Diabolism · Hellfire')
})
