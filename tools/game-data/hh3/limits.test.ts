/*
 * Tests the limits on options, the loadouts that follow from picks, and the migration of saved
 * picks. Most tests find a unit by name, turn readable picks into a stored configuration with
 * `taking`, and pass it to `validateConfig`, `configuredLoadout` or `unarmedIssues`. Where the
 * army matters, an empty force is made first and the offer context is derived from its primary
 * detachment. The expected values rest on the generated unit data, so a change in that data can
 * fail a test although the checks are the same.
 */
import { expect, test } from 'vitest'
import type { HH3Unit } from '@/hh3/data/records'
import { validateConfig } from '@/hh3/lists/configChecks'
import { offerCtxFor } from '@/hh3/lists/gates'
import { configuredLoadout } from '@/hh3/lists/loadout'
import { migrateNames } from '@/hh3/lists/nameChanges'
import { offeredGroups, optionHeadroom, unarmedIssues } from '@/hh3/lists/offers'
import { groupsOf, type OptionGroupInUnit, optionNamed } from '@/hh3/lists/optionGroups'
import { setPick } from '@/hh3/lists/picks'
import type { HH3FillConfig } from '@/hh3/lists/records'
import { detachmentIn } from '@/hh3/testing/forces'
import { data, emptyForceOf, groupKeyOffering, unit } from './testing/served.ts'

type Pick = [model: string, option: string, count: number]

/** A configuration with these options, each on a model that can have it. */
function taking(of: HH3Unit, picks: readonly Pick[], modelCounts?: Record<string, number>): HH3FillConfig {
  const choices: Record<string, Record<string, number>> = {}
  for (const [model, option, count] of picks) {
    const key = groupKeyOffering(of, model, option)
    // Picks that share a group are merged under its key. If the same option comes twice in a
    // group, the last count replaces the earlier one, so counts are not added up.
    choices[key] = { ...choices[key], [option]: count }
  }
  // Without model counts the field is left out altogether, and the unit is checked at its default
  // size.
  return { choices, ...(modelCounts && { modelCounts }) }
}

/**
 * Gives lines such as "4 Bolt pistol", or the bare name where the loadout states no count. The
 * empty context names no legion, advantage or force.
 */
const carried = (of: HH3Unit, config?: HH3FillConfig) =>
  configuredLoadout(of, config, {}).flatMap(({ lines }) =>
    lines.map(({ count, name }) => (count === undefined ? name : `${count} ${name}`)),
  )

// Three rows spread the picks over two kinds of models. The vexillas and the Technician Prime's
// weapons reach the limit with two different options of the same kind of model.
test.each<[name: string, within: Pick[], beyond: Pick]>([
  [
    'Reaver Aggressor Squad',
    [['Reaver with Jump Pack', 'Flamer', 1]],
    ['Reaver Chieftain with Jump Pack', 'Meltagun', 1],
  ],
  ['Cavalry Troop', [['Militia Outrider', 'Flamer', 1]], ['Militia Outrider Sergeant', 'Plasma gun', 1]],
  ['Cavalry Troop', [['Militia Outrider', 'Militia Vexilla', 1]], ['Militia Outrider', 'Auxilia vexilla', 1]],
  ['Dark Sons of Death', [['Dark Son', 'Charnabal sabre', 2]], ["Death's Champion", 'Charnabal sabre', 1]],
  [
    'Auxilia Combat Technician Section',
    [['Auxilia Technician Prime', 'Power sword', 1]],
    ['Auxilia Technician Prime', 'Power fist', 1],
  ],
])('%s: with %o the unit has reached a limit that all of its models share', (name, within, beyond) => {
  const issues = (picks: Pick[]) => validateConfig(unit(name), taking(unit(name), picks))
  expect(issues(within)).toEqual([])
  // The extra pick is valid by itself, so the issue below can only come from the combination. It
  // must be a single one, although several models or options share the limit.
  expect(issues([beyond])).toEqual([])
  expect(issues([...within, beyond])).toHaveLength(1)
})

// With 6 of 10 Inductii holding chainaxes, 4 are free, but the limit of one in four stops at 2.
// With 9 chainaxes just 1 is free, which is now the tighter bound. In the militia row, 19 models
// less 5 with pistols leave 14 for bayonets.
test.each<
  [list: string, name: string, sizes: Record<string, number>, beside: Pick[], option: string, most: number]
>([
  // One in four models may have a pistol. Those with heavy chainaxes count for this limit, but have no hand free for a
  // pistol.
  [
    'world-eaters',
    'Inductii Squad',
    { Inductii: 10 },
    [['Inductii', 'Heavy chainaxe', 6]],
    'Plasma pistol',
    2,
  ],
  [
    'world-eaters',
    'Inductii Squad',
    { Inductii: 10 },
    [['Inductii', 'Heavy chainaxe', 9]],
    'Plasma pistol',
    1,
  ],
  ['white-scars', 'Dark Sons of Death', { 'Dark Son': 14 }, [], 'Plasma gun', 3],
  [
    'imperialis-militia',
    'Infantry Troop',
    { 'Militia Infantry': 19 },
    [['Militia Infantry', 'Militia pistol', 5]],
    'Bayonet',
    14,
  ],
  [
    'legiones-astartes',
    'Destroyer Assault Squad',
    {},
    [['Assault Destroyer', 'Power sword', 1]],
    'Chainaxe',
    3,
  ],
])('%s, %s %o: with %j picked, the maximum of %s is %i', (list, name, sizes, beside, option, most) => {
  // The list is needed as well as the name, since several lists have a unit of the same name:
  // there is an "Inductii Squad" here and another among the Salamanders below.
  const of = data.factions.find(({ id }) => id === list)!.units.find((each) => each.name === name)!
  const config = taking(of, beside, sizes)
  // The force is the same in every row, even for units of other lists.
  const force = emptyForceOf('world-eaters')
  const offers = offeredGroups(of, config, offerCtxFor(data, force, detachmentIn(force, 'primary')))
  const rooms = offers.map((offer) => ({ ...offer, room: optionHeadroom(of, config, offer, option) }))
  // More than one group can be on offer, so the one with the most room for the option is used. On
  // a tie the first stays. There is no starting value, so a unit without any offered group would
  // throw here.
  const { key, room } = rooms.reduce((widest, offer) => (offer.room > widest.room ? offer : widest))
  const issues = (count: number) => validateConfig(of, setPick(config, key, option, count))
  // Ties the two calculations together: the headroom must equal the maximum, and a pick of that
  // size must be valid. The next line asks for one more, which must fail, so neither may be too
  // strict or too lenient.
  expect([room, issues(most)]).toEqual([most, []])
  expect(issues(most + 1)).not.toEqual([])
})

test.each(['Warsmith In Artificer Armour', 'Centurion'])(
  '%s: one bolter has a bayonet, even the one taken instead of a pistol',
  (name) => {
    const officer = unit(name)
    const inPlaceOf = (usual: string, option: string): HH3FillConfig['choices'] => {
      // Finds the group by the weapon it starts with and not by its key, so the test doesn't
      // depend on the order of groups. Groups with an `oathGate` are passed over even if their
      // default is the same.
      const isIt = ({ group }: OptionGroupInUnit) => group.default === usual && !group.oathGate
      return { [groupsOf(officer).find(isIt)!.key]: { [option]: 1 } }
    }
    const bayonets = (choices: HH3FillConfig['choices']) =>
      offeredGroups(officer, { choices }, { legion: 'iron-warriors' }).filter(({ group }) =>
        optionNamed(group, 'Bayonet'),
      )
    // `sword` gives up the usual bolter, and `second` adds a bolter in place of the pistol. Their
    // keys differ, so spreading both into one object keeps both exchanges: that officer has one
    // bolter, the one taken instead of the pistol.
    const [sword, second] = [inPlaceOf('Bolter', 'Power sword'), inPlaceOf('Bolt pistol', 'Bolter')]
    expect(bayonets(sword)).toEqual([])
    expect(bayonets({ ...sword, ...second })).toHaveLength(1)
    // With `second` alone the officer has two bolters, and each brings a group that offers a
    // bayonet. Once the first is picked, one group must remain: the one that holds the pick.
    const [first, other] = bayonets(second)
    const fixed = { [first!.key]: { Bayonet: 1 } }
    expect(bayonets({ ...second, ...fixed })).toHaveLength(1)
    // Sets both bayonets directly, as a stored configuration could, because the offers would no
    // longer allow it. Validation has to catch this without their help.
    const both = { ...second, ...fixed, [other!.key]: { Bayonet: 1 } }
    expect(validateConfig(officer, { choices: both })).not.toEqual([])
  },
)

test('in a Morlock Terminator Squad, one model can carry a nuncio-vox and another an augury scanner', () => {
  const morlocks = unit('Morlock Terminator Squad')
  const place = morlocks.upgrades!.findIndex(({ group }) => group)
  const key = `@upgrade:${morlocks.upgrades![place]!.name}#${place}`
  const choices = { [key]: { 'Nuncio-vox': 1, 'Augury scanner': 1 } }
  expect(validateConfig(morlocks, { choices })).toEqual([])
})

// Three Lifewards with swords leave 1 lasrifle from a squad of four, and bring 3 laspistols. In
// the last row a single pick puts three mines in the loadout.
test.each<[name: string, picks: Pick[], carries: string[]]>([
  [
    'Sanguinary Guard',
    [
      ['Sanguinary Guard', 'Legion standard', 1],
      ['Sanguinary Guard', 'Power axe', 1],
    ],
    ['4 Blade of Perdition', '4 Bolt pistol', '1 Legion standard', '1 Power axe'],
  ],
  // Each Lifeward who exchanges his lasrifle for a sword also gets a laspistol.
  [
    'Legatine Command Section',
    [['Lifeward', 'Power sword', 3]],
    ['3 Power sword', '1 Lasrifle', '3 Laspistol'],
  ],
  [
    'Telemon Heavy Dreadnought',
    [['Telemon Heavy Dreadnought', 'Arachnus storm cannon', 2]],
    ['2 Arachnus storm cannon'],
  ],
  ['Venatari Sodality', [['Venatari', 'Neutronium cascade mine', 1]], ['3 Neutronium cascade mine']],
])('%s with %o carries the new items, and those that haven’t been exchanged', (name, picks, carries) => {
  const lines = carried(unit(name), taking(unit(name), picks))
  // Other lines may be present too, such as the gear of other models, so this doesn't prove that
  // nothing else is carried.
  expect(lines).toEqual(expect.arrayContaining(carries))
})

test('a sergeant’s claws don’t take away his squad’s swords', () => {
  const { units } = data.factions.find(({ id }) => id === 'salamanders')!
  const inductii = units.find(({ name }) => name === 'Inductii Squad')!
  const counts = { 'Inductii Master': 1, Inductii: 9 }
  const config = taking(inductii, [['Inductii Master', 'Pair of lightning claws', 1]], counts)
  expect(carried(inductii, config)).toContain('9 Chainsword')
})

test.each([
  ['Deliverers Squad', 'Deliverer', "Pair of Raven's Talons", 'Multi-melta'],
  ['Numerologist Cabal', 'Life Ward', 'Asphyx pistol', 'Rotor cannon'],
])('%s: a model can exchange its gun only once', (name, model, first, second) => {
  const issues = (count: number) =>
    validateConfig(
      unit(name),
      taking(unit(name), [
        [model, first, count],
        [model, second, 1],
      ]),
    )
  // Both options use up the same gun. 3 + 1 exchanges are just allowed, while 4 + 1 exceed the 4
  // that the unit may make.
  expect([issues(3), issues(4)]).toEqual([[], [expect.stringContaining('may make 4')]])
})

test.each([
  ['Centurion', ['Bolt pistol', 'Terranic greatsword']],
  ['Centurion in Terminator Armour', ['Combi-bolter', 'Terranic greatsword']],
])('the greatsword of a Paladin replaces a weapon: %s', (name, weapons) => {
  const force = emptyForceOf('dark-angels')
  const fill = { advantage: 'Paladin of the Hekatonystika' }
  const context = offerCtxFor(data, force, detachmentIn(force, 'primary'), fill)
  // No configuration is passed, so the greatsword comes from the advantage in the context and not
  // from a pick.
  const [block] = configuredLoadout(unit(name), undefined, context)
  // Lines without a weapon are dropped. The last two that remain show, in order, which weapon is
  // kept and that the greatsword follows it.
  expect(
    block!.lines
      .filter(({ weapon }) => weapon)
      .map((line) => line.name)
      .slice(-2),
  ).toEqual(weapons)
})

test.each([
  ['Archmagos', 'Faction Trait'],
  ['Ruinstorm Lesser Daemons', 'Ætheric Dominion'],
  ['Inner Circle Knights Cenobium', 'Orders of the Hekatonystika'],
])('%s: a missing choice is reported for “%s”', (name, choice) => {
  expect(unarmedIssues(unit(name), undefined, {})).toEqual([`${choice}: choose 1`])
})

test('a Moirax must take two weapons, or just the pair of claws', () => {
  const moirax = unit('Armiger Moirax')
  // Malagra is picked each time, so the weapons are all that differs between the cases. The pair
  // of claws counts as complete with 1, where the lightning lock needs 2.
  const issues = (option: string, count: number) =>
    unarmedIssues(
      moirax,
      taking(moirax, [
        ['Armiger Moirax', option, count],
        ['Armiger Moirax', 'Malagra', 1],
      ]),
      {},
    )
  expect(issues('Lightning lock', 1)).toHaveLength(1)
  expect(issues('Lightning lock', 2)).toEqual([])
  expect(issues('Paired Gyges siege claws and two Irad-cleansers', 1)).toEqual([])
})

test('a unit’s rule lists the models that have it, unless all models do', () => {
  // `models` is undefined if every model has the rule, as with "Bulky (2)" below. A rule that the
  // unit lacks would throw here instead of passing as undefined.
  const bearers = (name: string, rule: string) => unit(name).rules.find((each) => each.name === rule)!.models
  expect(bearers('Myrmidon Secutor Host', 'Battle Meditation')).toEqual(['Secutor Lord'])
  expect(bearers('Sentinel Guard Sodality', 'Shield')).toEqual(['Sentinel Guard'])
  expect(bearers('Sentinel Guard Sodality', 'Bulky (2)')).toBeUndefined()
})

// The number after `#` tells a model's groups apart, and it can change along with the data, so a
// pick may need a new key even if its name stays. In the last row one pick for the whole squad
// becomes 1 for the Sergeant and 9 for the Legionaries, the number in `modelCounts`.
test.each<[list: string, name: string, stored: HH3FillConfig, now: HH3FillConfig]>([
  [
    'blood-angels',
    'Sanguinary Guard',
    {
      choices: {
        'Sanguinary Guard#2': {
          'One Model in this Unit may have its perdition weapon and bolt pistol exchanged for': 1,
        },
        'Sanguinary Guard#3': { 'Legion standard': 1, 'Power axe': 1 },
      },
    },
    { choices: { 'Sanguinary Guard#2': { 'Legion standard': 1 }, 'Sanguinary Guard#4': { 'Power axe': 1 } } },
  ],
  [
    'alpha-legion',
    'Headhunter Kill Team',
    { upgrades: { 'Every Model in this Unit may have melta bombs': true } },
    { upgrades: { 'Melta bombs': true } },
  ],
  [
    'blood-angels',
    'Sanguinary Guard',
    {
      choices: {
        'Sanguinary Guard#2': {
          'One Model in this Unit may have its perdition weapon and bolt pistol exchanged for': 1,
        },
        'Sanguinary Guard#3': { 'Legion standard': 2 },
      },
    },
    { choices: { 'Sanguinary Guard#2': { 'Legion standard': 2 } } },
  ],
  [
    'legiones-astartes',
    'Leviathan Dreadnought',
    { choices: { 'Leviathan Dreadnought#1': { '2 Illiastus assault Cannon': 1 } } },
    { choices: { 'Leviathan Dreadnought#1': { 'Two Iliastus Assault Cannons': 1 } } },
  ],
  // The shock maul still replaces nothing, and the shotgun still replaces a pistol.
  [
    'imperialis-militia',
    'Cavalry Troop',
    { choices: { 'Militia Outrider Sergeant#6': { 'Shock maul': 1 } } },
    { choices: { 'Militia Outrider Sergeant#14': { 'Shock maul': 1 } } },
  ],
  [
    'imperialis-militia',
    'Command Troop',
    { choices: { 'Militia Lieutenant#8': { 'Militia shotgun': 1 } } },
    { choices: { 'Militia Lieutenant#15': { 'Militia shotgun': 1 } } },
  ],
  // An exchange that the whole squad used to make together is now made by each model.
  [
    'legiones-astartes',
    'Tactical Support Squad',
    {
      choices: { '@upgrade:May exchange bolt pistol for:#4': { 'Shrapnel pistol': 1 } },
      modelCounts: { Legionary: 9 },
    },
    {
      choices: { 'Sergeant#2': { 'Shrapnel pistol': 1 }, 'Legionary#2': { 'Shrapnel pistol': 9 } },
      modelCounts: { Legionary: 9 },
    },
  ],
])(
  'a pick saved by an earlier version gets its current name and group: %s, %s',
  (factionId, name, stored, now) => {
    const force = emptyForceOf(factionId)
    const [primary] = force.detachments
    const fill = { slotKey: 'Elites#0', role: 'Elites', prime: false, factionId, unitId: unit(name).id }
    // The force is cut down to one detachment with one fill, so the result can be read at index 0
    // of both.
    const before = { ...force, detachments: [{ ...primary!, fills: [{ ...fill, config: stored }] }] }
    expect(migrateNames(data, before).detachments[0]!.fills[0]!.config).toEqual(now)
  },
)
