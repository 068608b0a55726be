/*
 * Checks the wargear rules against units from the served data. A typical test looks up a unit by
 * name, builds `choices` that map a group key to item names and counts, and compares what
 * `configuredLoadout` lists for a block of models, or which issues `validateConfig` returns. Group
 * keys mostly come from `groupKeyOffering`, which is given the unit, the model and the item. Tests
 * about what an army may take also pass a context to `offeredGroups` or `unavailableOptionIssues`,
 * such as a legion, oaths or an allegiance.
 */
import { expect, test } from 'vitest'
import type { HH3Unit } from '@/hh3/data/records'
import { validateConfig } from '@/hh3/lists/configChecks'
import { unavailableOptionIssues } from '@/hh3/lists/fillChecks'
import type { HH3OfferContext } from '@/hh3/lists/gates'
import { configuredLoadout } from '@/hh3/lists/loadout'
import { offeredGroups, unarmedIssues } from '@/hh3/lists/offers'
import { groupKeyOf, upgradeGroupKeyOf } from '@/hh3/lists/optionGroups'
import type { HH3FillConfig } from '@/hh3/lists/records'
import { data, groupKeyOffering, unit } from './testing/served.ts'

// The items that models carry, what they can exchange them for, and how many models may do so.

test('a Terminator can exchange each of his two weapons separately, or both for a pair of lightning claws', () => {
  const squad = unit('Cataphractii Terminator Squad')
  const place = (option: string) => groupKeyOffering(squad, 'Cataphractii Terminator', option)
  // Different keys show that the two items belong to separate groups, so both can be chosen side
  // by side.
  expect(place('Thunder hammer')).not.toBe(place('Combi-melta'))
  const carried = (choices: HH3FillConfig['choices']) =>
    configuredLoadout(squad, { choices }, {})[1]!.lines.map(({ count, name }) => `${count} ${name}`)
  const hammers = { [place('Thunder hammer')]: { 'Thunder hammer': 5 } }
  // The block has four models, three with the usual weapons and one with claws in the last
  // expectation, so five hammers are one too many.
  expect(validateConfig(squad, { choices: hammers })).toHaveLength(1)
  expect(carried({ [place('Pair of lightning claws')]: { 'Pair of lightning claws': 1 } })).toEqual([
    '3 Volkite charger',
    '3 Power sword',
    '1 Pair of lightning claws',
  ])
})

test('models carry what is printed, less what they exchange one by one or all together', () => {
  const squad = unit('Assault Squad')
  const carried = (choices: HH3FillConfig['choices']) =>
    configuredLoadout(squad, { choices }, {})[1]!.lines.map(({ count, name }) => `${count} ${name}`)
  // `upgradeGroupKeyOf` needs the position of the upgrade in the full list as well as its name, so
  // the index is looked up instead of the upgrade itself.
  const place = squad.upgrades!.findIndex(({ name }) => name.includes('combat shield'))
  const { name, group } = squad.upgrades![place]!
  // One of nine models swaps its bolt pistol, so 9 becomes 8, and the chainswords stay at 9.
  expect(carried({ 'Legionary#1': { 'Plasma pistol': 1 } })).toEqual([
    '9 Chainsword',
    '1 Plasma pistol',
    '8 Bolt pistol',
  ])
  expect(validateConfig(squad, { choices: { 'Legionary#1': { 'Plasma pistol': 1 } } })).toEqual([])
  // A count of 1 here stands for the whole block: all nine models get a shield, and no bolt pistol
  // is left.
  expect(carried({ [upgradeGroupKeyOf(name, place)]: { [group!.options[0]!.name]: 1 } })).toEqual([
    '9 Chainsword',
    '9 Combat shield',
  ])
})

test.each([
  ['Mounted Centurion', 'Outrider Centurion', 'Scimitar Jetbike', 'Heavy bolter'],
  ['Line Command Section', 'Troop Master', 'Power sword', 'Laspistol'],
  ['Red Butchers', 'Devoured', 'Power fist', 'Combi-bolter'],
  ['Veletaris Storm Section', 'Veletarii Prime', 'Power sword', 'Laspistol'],
  ['Contemptor Dreadnought', 'Contemptor Dreadnought', 'Paired Gravis power fists', 'Combi-bolter'],
])('a model that picks an item also gets the weapon that comes with it: %s', (name, model, first, second) => {
  const fielded = unit(name)
  const carried = (choices: HH3FillConfig['choices']) => {
    const [{ lines }] = configuredLoadout(fielded, { choices }, {}) as [
      ReturnType<typeof configuredLoadout>[0],
    ]
    return lines.map((line) => line.name)
  }
  // The second item must be absent at the start, or finding it after the choice would prove
  // nothing.
  expect(carried({})).not.toContain(second)
  expect(carried({ [groupKeyOffering(fielded, model, first)]: { [first]: 1 } })).toEqual(
    expect.arrayContaining([first, second]),
  )
})

test.each(['Praetor', 'Centurion', 'Pathfinder'])(
  '%s: Breacher Charges are only offered once with a shield',
  (name) => {
    const officer = unit(name)
    const shield = 'Boarding shield'
    const offering = (choices: HH3FillConfig['choices']) =>
      offeredGroups(officer, { choices }, {}).filter(({ choosable }) =>
        choosable.some((option) => option.name === 'Breacher Charges'),
      )
    // Without a shield no group offers the charges. Choosing the shield opens exactly one group
    // that does.
    expect(offering({})).toEqual([])
    expect(offering({ [groupKeyOffering(officer, name, shield)]: { [shield]: 1 } })).toHaveLength(1)
  },
)

// The last value is how many of the usual weapon remain after one model has taken the special one.
// Squads whose models have two bolt pistols need two rows: of four models, 3 keep the pair and the
// fourth is left with 1 single pistol.
test.each([
  ['Gal Vorbak', 'Flamer', 'Bolter', 4],
  ['Infantry Troop', 'Flamer', 'Militia rifle', 18],
  ['Mortalis Destroyer Squad', 'Plasma pistol', 'Two bolt pistols', 3],
  ['Mortalis Destroyer Squad', 'Plasma pistol', 'Bolt pistol', 1],
  ['Red Hand Destroyer Mortalis Squad', 'Thunder hammer', 'Two bolt pistols', 3],
  ['Red Hand Destroyer Mortalis Squad', 'Thunder hammer', 'Bolt pistol', 1],
])('a model that takes a special weapon gives up its own: %s', (name, special, usual, left) => {
  const squad = unit(name)
  const model = squad.models.at(-1)!.name
  const choices = { [groupKeyOffering(squad, model, special)]: { [special]: 1 } }
  const { lines } = configuredLoadout(squad, { choices }, {}).find((block) => block.model === model)!
  expect(lines.find((line) => line.name === usual)?.count).toBe(left)
})

test.each([
  ['Centurion Command Squad', 'Veteran', 'Lascannon', 1],
  ['Veteran Breacher Squad', 'Breacher Veteran', 'Lascutter', 2],
  ['Cavalry Troop', 'Militia Outrider', 'Melta bombs', 1],
  ['Sekhmet Terminator Cabal', 'Sekhmet', 'Reaper autocannon', 1],
])(
  '%s: in a squad of five, only the printed number of models can have a special item',
  (name, model, item, most) => {
    const squad = unit(name)
    const armed = (count: number) =>
      validateConfig(squad, { choices: { [groupKeyOffering(squad, model, item)]: { [item]: count } } })
    // Tests both sides of the limit: two lascutters give no issue, and a third gives exactly one.
    expect([armed(most).length, armed(most + 1).length]).toEqual([0, 1])
  },
)

// The last value is the count on the line before the exchange. It is `undefined` for the mounted
// Praetor, whose line has no count.
test.each([
  ['Centurion Command Squad', 'Veteran', 'Bolter', 4],
  ['Mounted Praetor', 'Outrider Praetor', 'Bolt pistol', undefined],
])(
  '%s: the weapon that an oath exchanges is only listed once, and is then replaced',
  (name, model, usual, had) => {
    const armed = unit(name)
    const at = armed.models
      .find((each) => each.name === model)!
      .weaponGroups!.findIndex((group) => group.name === `Weapons of Desperation - ${usual}`)
    // Returns one entry per line with the usual weapon. A weapon listed twice would therefore give
    // two entries, while one that is gone gives an empty list.
    const left = (choices = {}) =>
      configuredLoadout(armed, { choices }, { legion: 'blackshields', oaths: ['The Weapons of Desperation'] })
        .find((block) => block.model === model)!
        .lines.filter((line) => line.name === usual)
        .map(({ count }) => count)
    expect(left()).toEqual([had])
    // Every model makes the exchange, four Veterans or the one Praetor, so no line of the usual
    // weapon may remain.
    const all = { [groupKeyOf(model, at)]: { 'Reclaimed lasgun': had ?? 1 } }
    expect(left(all)).toEqual([])
  },
)

test('a psyker of tainted flesh has a second discipline, and not the same one twice', () => {
  const psyker = unit('Rogue Psyker')
  // `flatMap` drops the other groups by returning an empty list for them, while `at` is still the
  // position in the unfiltered list that `groupKeyOf` needs.
  const [first, second] = psyker.models[0]!.weaponGroups!.flatMap(({ name }, at) =>
    name.startsWith('Psychic Disciplines') ? groupKeyOf('Rogue Psyker', at) : [],
  ) as [string, string]
  // Adds up the issues of both checks, first for an army without Tainted Flesh and then for one
  // with it. `validateConfig` gets no context, so a difference between the two numbers comes from
  // `unavailableOptionIssues`.
  const issues = (name: string) =>
    [undefined, 'Tainted Flesh'].map((army) => {
      const choices = { [first]: { Biomancy: 1 }, [second]: { [name]: 1 } }
      const context = { legion: 'imperialis-militia', subFactions: army ? [army] : [] }
      return (
        validateConfig(psyker, { choices }).length +
        unavailableOptionIssues(psyker, { choices }, context).length
      )
    })
  // Telepathy is one issue without Tainted Flesh and none with it. Repeating Biomancy adds one in
  // both armies, which makes 2 and 1.
  expect([issues('Telepathy'), issues('Biomancy')]).toEqual([
    [1, 0],
    [2, 1],
  ])
})

test('a Rapier has its gun by default, and a Moirax must choose its weapons', () => {
  const carried = (choices = {}) =>
    configuredLoadout(unit('Rapier Battery'), { choices }).find(({ model }) => model === 'Rapier Carrier')!
      .lines
  // `toMatchObject` also compares the length of arrays, so the gun must be the sole line of the
  // carrier.
  expect(carried()).toMatchObject([{ name: 'Gravis heavy bolter battery' }])
  // The key begins with the Rapier Crew, although the gun that it exchanges is listed for the
  // Rapier Carrier.
  const cannon = {
    '@sub:Rapier Crew/@upgrade:Exchange gravis heavy bolter battery for:#0': { 'Graviton cannon': 1 },
  }
  expect(carried(cannon)).toMatchObject([{ name: 'Graviton cannon' }])
  expect(unarmedIssues(unit('Armiger Moirax'), undefined, {})).toContain('Weapon Options: choose 2')
})

test('Inductii each have a bolter, and share one vexilla', () => {
  // More than one faction has a unit with this name, so it is looked up within a given faction.
  const inductiiOf = (list: string) =>
    data.factions.find(({ id }) => id === list)!.units.find(({ name }) => name === 'Inductii Squad')!
  const [block] = configuredLoadout(inductiiOf('alpha-legion'))
  expect(block!.lines).toContainEqual(expect.objectContaining({ name: 'Bolter', count: 10 }))
  const pack = inductiiOf('space-wolves')
  const choices = { [groupKeyOffering(pack, 'Inductii', 'Vexilla')]: { Vexilla: 2 } }
  expect(validateConfig(pack, { choices })).toHaveLength(1)
})

test('a squad can have one pistol for each blade that it has taken', () => {
  const section = unit('Line Command Section')
  const sword = { [groupKeyOffering(section, 'Veteran', 'Power sword')]: { 'Power sword': 1 } }
  const pistols = (count: number) => ({
    [groupKeyOffering(section, 'Veteran', 'Laspistol')]: { Laspistol: count },
  })
  // The sword is the same in both cases, so the second pistol alone decides the result.
  expect(validateConfig(section, { choices: { ...sword, ...pistols(1) } })).toEqual([])
  expect(validateConfig(section, { choices: { ...sword, ...pistols(2) } })).not.toEqual([])
})

test.each([
  ['Contemptor Dreadnought', 'Paired Gravis power fists', 'Gravis melta cannon'],
  ['Praetor', 'Paragon blade', 'Bayonet'],
  ['Delegatus In Terminator Armour', 'Pair of lightning claws', 'Combi-melta'],
])(
  'a model that takes one item can’t have another one that needs what it gave up: %s',
  (name, first, lost) => {
    const fielded = unit(name)
    const [{ name: model }] = fielded.models as [HH3Unit['models'][0]]
    const pick = (option: string) => ({ [groupKeyOffering(fielded, model, option)]: { [option]: 1 } })
    // Both items are valid by themselves, so an issue in the last check must come from their
    // combination.
    expect(validateConfig(fielded, { choices: pick(first) })).toEqual([])
    expect(validateConfig(fielded, { choices: pick(lost) })).toEqual([])
    // Spreading works because the two items have different group keys. With the same key, the
    // second pick would replace the first and the result would be valid.
    expect(validateConfig(fielded, { choices: { ...pick(first), ...pick(lost) } })).not.toEqual([])
  },
)

test.each([
  ['Contemptor Dreadnought', 'Gravis bolt cannon', 2],
  ['Rhino', 'Pintle Mounted bolter', 2],
  ['Castellax Battle Maniple', 'Bolter', 4],
])('if a model has the same gun twice, both are counted: %s', (name, gun, count) => {
  const lines = configuredLoadout(unit(name)).flatMap((block) => block.lines)
  // One line with the full count is expected. Two lines with half of it each would fail.
  expect(lines.filter((line) => line.name === gun)).toMatchObject([{ count }])
})

test('mounted officers begin with a pistol and a chainsword', () => {
  for (const name of ['Mounted Praetor', 'Mounted Primus Medicae']) {
    const [{ lines }] = configuredLoadout(unit(name), {}, {}) as [ReturnType<typeof configuredLoadout>[0]]
    expect(lines.map((line) => line.name)).toEqual(expect.arrayContaining(['Bolt pistol', 'Chainsword']))
  }
})

test('a model that exchanges two items for two from a list can’t take the same one twice', () => {
  // The keys ending in `#0` and `#1` are two separate groups with one item picked from each, and
  // the limit of 1 counts across both.
  const armed = (first: string, second: string) =>
    validateConfig(unit('Mounted Praetor'), {
      choices: { 'Outrider Praetor#0': { [first]: 1 }, 'Outrider Praetor#1': { [second]: 1 } },
    })
  expect(armed('Power sword', 'Power axe')).toEqual([])
  expect(armed('Power sword', 'Power sword')).toEqual(['Power sword: at most 1 per unit'])
})

test('a Grey Slayer Pack can have one bayonet for each bolter of its Grey Slayers, not counting its leader’s bolter', () => {
  const pack = unit('Grey Slayer Pack')
  const picks = (model: string, name: string, count: number): HH3FillConfig['choices'] => ({
    [groupKeyOffering(pack, model, name)]: { [name]: count },
  })
  const armed = (model: string, bolters: number, bayonets: number) => ({
    ...picks(model, 'Bolter', bolters),
    ...picks('Grey Slayer', 'Bayonet', bayonets),
  })
  // There may be as many bayonets as bolters, but not more. In the last case the one bolter
  // belongs to the Huscarl, so it doesn't allow a bayonet for a Grey Slayer.
  expect(validateConfig(pack, { choices: armed('Grey Slayer', 2, 2) })).toEqual([])
  expect(validateConfig(pack, { choices: armed('Grey Slayer', 1, 2) })).not.toEqual([])
  expect(validateConfig(pack, { choices: armed('Huscarl', 1, 1) })).not.toEqual([])
})

test('Secutarii have lances and shields until they swap both for galvanic casters', () => {
  const cohort = unit('Secutarii Cohort')
  // The upgrade is recognised by the `printedKit` of its group, so the test doesn't depend on how
  // the upgrade is worded.
  const place = cohort.upgrades!.findIndex(({ group }) => group?.printedKit)
  const key = upgradeGroupKeyOf(cohort.upgrades![place]!.name, place)
  const carried = (config?: HH3FillConfig) =>
    configuredLoadout(cohort, config).flatMap(({ lines }) => lines.map((line) => line.name))
  expect(carried()).toEqual(expect.arrayContaining(['Arc lance', 'Mag-inverter Shield']))
  expect(carried({ choices: { [key]: { 'Galvanic caster': 1 } } })).not.toContain('Arc lance')
})

test.each(['Praetor', 'Palatine Blade Squad'])(
  'options for Traitors are barred for Loyalists, and reported if a stored force has them: %s',
  (name) => {
    const lance = 'Sonic lance'
    const army = (allegiance: 'loyalist' | 'traitor') => ({ legion: 'emperors-children', allegiance })
    const [traitors, loyalists] = [army('traitor'), army('loyalist')]
    const offered = (context: typeof traitors) =>
      offeredGroups(unit(name), {}, context).find(({ choosable }) =>
        choosable.some((option) => option.name === lance),
      )
    expect(offered(loyalists)).toBeUndefined()
    // The key has to be taken from the traitor army, since the loyalist one is offered no such
    // group. The same stored choice is then judged for both armies.
    const choices = { [offered(traitors)!.key]: { [lance]: 1 } }
    expect(unavailableOptionIssues(unit(name), { choices }, traitors)).toEqual([])
    expect(unavailableOptionIssues(unit(name), { choices }, loyalists)).toEqual([
      `${name}: ${lance}: traitor forces only`,
    ])
  },
)

test.each([
  ['Crimson Paladins', 'Crimson Paladin', 'Power fist', 'Power sword', 3],
  ['Procurators', 'Procurant', 'Plasma pistol', 'Bolt pistol', 4],
  ['Decimator', 'Decimator', 'Butcher cannon', 'Decimator claw w/ Heavy Flamer', undefined],
])('%s: a %s that takes a %s gives up one %s', (name, model, pick, given, left) => {
  const squad = unit(name)
  const choices = { [groupKeyOffering(squad, model, pick)]: { [pick]: 1 } }
  // Sets the squad size so that one exchange leaves the expected number: 4 models leave 3, and 5
  // leave 4. A unit with one kind of model gets no counts.
  const modelCounts = squad.models.length > 1 ? { [model]: left === 3 ? 4 : 5 } : {}
  const block = configuredLoadout(squad, { choices, modelCounts }).find((each) => each.model === model)
  expect(block?.lines.find((line) => line.name === given)?.count).toBe(left)
  // A missing line would also give `undefined` above, so this makes sure that the Decimator still
  // has a claw.
  expect(block?.lines.map((line) => line.name)).toEqual(expect.arrayContaining([pick, given]))
})

test.each<[name: string, item: string, closed: HH3OfferContext, open: HH3OfferContext]>([
  ['Praetor', 'Halo Blade', { legion: 'blackshields' }, { oaths: ['The Taint of the Xenos'] }],
  ['Praetor', 'Artificia Kill-switch', { legion: 'ultramarines' }, { legion: 'dark-angels' }],
  ['Praetor', 'Phoenix rapier', { legion: 'blackshields' }, { panoply: 'emperors-children' }],
  ['Fire Support Troop', 'Frenzon', { subFactions: [] }, { subFactions: ['Alchem-jackers'] }],
  ['Herald', 'Asphyx pistol', { legion: 'iron-warriors' }, { legion: 'thousand-sons' }],
  ['Veteran Tactical Squad', 'Shrapnel pistol', { legion: 'thousand-sons' }, { legion: 'iron-warriors' }],
  ['Vigilator', 'Reclaimed lasgun', { legion: 'blackshields' }, { oaths: ['The Weapons of Desperation'] }],
  ['Knight Questoris', 'Vow of Slaying', { legion: 'ultramarines' }, { legion: 'questoris-familia' }],
])(
  '%s: the %s is only offered to armies with the right Legion, oath or provenance',
  (name, item, closed, open) => {
    const isOffered = (context: HH3OfferContext) =>
      offeredGroups(unit(name), {}, context).some(({ choosable }) =>
        choosable.some((each) => each.name === item),
      )
    // `open` is laid over `closed`, so a legion in it replaces the closed one, while an oath is
    // added to the legion already there. The Halo Blade is tried with Blackshields first, then
    // with Blackshields that have the oath.
    expect([isOffered(closed), isOffered({ ...closed, ...open })]).toEqual([false, true])
  },
)

test('a Dark Fury Squad of ten can have a second leader', () => {
  const led = (others: number) => ({ modelCounts: { 'Dark Fury': others, 'Chooser of the Slain': 2 } })
  const issues = (others: number) => validateConfig(unit('Dark Fury Squad'), led(others)).length
  // Seven others and two leaders make nine models, which is one issue. With eight others the squad
  // has ten, and both leaders are allowed.
  expect([issues(7), issues(8)]).toEqual([1, 0])
})
