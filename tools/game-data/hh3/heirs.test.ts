/*
 * Checks offers, issues, rules, costs and loadouts of the list builder against the served game
 * data. Each test looks up units by name, describes picks as `choices` keyed by weapon group, and
 * hands them to the functions under test, either directly or inside a force. `DESPERATE` is the
 * force shared by the tests of one oath, and `reclaimed` fills the weapon lists that this oath
 * opens. The later tests need no oath: they compare prices, a renamed option in a saved force, and
 * the weapons left after an exchange.
 */
import { expect, test } from 'vitest'
import { validateConfig } from '@/hh3/lists/configChecks'
import { withDetachment } from '@/hh3/lists/force'
import { offerCtxFor } from '@/hh3/lists/gates'
import { configuredLoadout } from '@/hh3/lists/loadout'
import { migrateNames } from '@/hh3/lists/nameChanges'
import { offeredGroups, unarmedIssues } from '@/hh3/lists/offers'
import { groupKeyOf } from '@/hh3/lists/optionGroups'
import type { HH3CountsByName, HH3FillConfig, HH3Roster } from '@/hh3/lists/records'
import { rosterTotals } from '@/hh3/lists/rosterTotals'
import { effectiveRules } from '@/hh3/lists/rulesInEffect'
import { unitCost } from '@/hh3/lists/unitCost'
import { detachmentIn } from '@/hh3/testing/forces'
import { data, emptyForceOf, groupKeyOffering, unit } from './testing/served.ts'

// Survivors of shattered Legions and the warbands of Blackshields: what they inherit, and what their oaths bring.

const contextOf = (force: HH3Roster) => offerCtxFor(data, force, detachmentIn(force, 'primary'))

// A row that leaves out `heirs` expects Blackshields to be offered the item, because the parameter
// defaults to true. `legion` is the id of a list, while `oathLegion` is the label that the force
// stores beside its oath.
test.each<[name: string, item: string, legion: string, oathLegion: string, heirs?: boolean]>([
  ['Tactical Squad', 'Shrapnel bolter', 'iron-warriors', 'IV – Iron Warriors'],
  ['Veteran Assault Squad', 'Asphyx pistol', 'thousand-sons', 'XV – Thousand Sons'],
  ['Seeker Squad', 'Banestrike bolter', 'sons-of-horus', 'XVI – Sons of Horus'],
  ['Tactical Support Squad', 'Graviton gun', 'iron-hands', 'X – Iron Hands'],
  ['Delegatus', 'Corvid Pattern Jump Pack', 'raven-guard', 'XIX – Raven Guard'],
  ['Praetor in Terminator Armour', 'Gorgon Pattern Terminator Armour', 'iron-hands', 'X – Iron Hands'],
  // Blackshields only inherit items that replace another one. The next two items don't.
  ['Mounted Praetor', 'Burning Lore', 'word-bearers', 'XVII – Word Bearers', false],
  ['Rhino', 'Armatus Necrotechnika', 'iron-hands', 'X – Iron Hands', false],
])(
  '%s: the %s of a Legion is only offered to that Legion, its survivors and, if it replaces something, its heirs',
  (name, item, legion, oathLegion, heirs = true) => {
    // The config is empty, so this sees what can be chosen before any pick is made. One group of
    // any model that offers the item is enough.
    const isOffered = (list: string, more: Partial<HH3Roster> = {}) =>
      offeredGroups(unit(name), {}, contextOf({ ...emptyForceOf(list), ...more })).some(({ choosable }) =>
        choosable.some((option) => option.name === item),
      )
    // Blackshields need both parts: the oath, and the Legion it refers to. The second expectation
    // below leaves out both, then names another Legion.
    const panoply = { oaths: ['Panoply of Old'], oathLegion }
    // Survivors take the bare name of their Legion as an oath: "X – Iron Hands" splits into "X"
    // and "Iron Hands". The separator is an en dash between spaces, so a label with a plain hyphen
    // would leave the oath undefined.
    const survivors = oathLegion.split(' – ')[1]!
    expect([
      isOffered(legion),
      isOffered('blackshields', panoply),
      isOffered('shattered-legions', { oaths: [survivors] }),
    ]).toEqual([true, heirs, true])
    // The counterpart for the same item: another Legion, Blackshields without an oath,
    // Blackshields sworn to another Legion, and survivors of another Legion must all go without
    // it.
    expect([
      isOffered('space-wolves'),
      isOffered('blackshields'),
      isOffered('blackshields', { ...panoply, oathLegion: 'VI – Space Wolves' }),
      isOffered('shattered-legions', { oaths: ['Space Wolves'] }),
    ]).toEqual([false, false, false, false])
  },
)

const DESPERATE: HH3Roster = { ...emptyForceOf('blackshields'), oaths: ['The Weapons of Desperation'] }

/** Which of the two requirements of The Weapons of Desperation a unit doesn't meet. */
function breaches(name: string, config: HH3FillConfig): string[] {
  const { id, roles } = unit(name)
  const fill = {
    slotKey: 'Troops#0',
    role: roles[0]!,
    factionId: 'legiones-astartes',
    unitId: id,
    prime: false,
    config,
  }
  const force = withDetachment(DESPERATE, 'primary', (detachment) => ({ ...detachment, fills: [fill] }))
  // Issues are gathered for the whole force, so those about anything else are dropped here. Of a
  // matching issue only the word "swaps" or "bars" remains, in the order reported, and two
  // matching issues would give two words.
  return rosterTotals(data, force).issues.flatMap(
    (issue) => /Desperation (swaps|bars)/.exec(issue)?.[1] ?? [],
  )
}

/** Makes the same picks in each of a model's lists of reclaimed weapons. */
const reclaimed = (name: string, ...picks: [model: string, each: HH3CountsByName][]): HH3FillConfig => ({
  choices: Object.fromEntries(
    picks.flatMap(([model, each]) => {
      // `groupKeyOf` needs the position in the full list of weapon groups. Other groups are
      // therefore skipped inside `flatMap`, since filtering them out first would shift `at` and
      // produce the keys of the wrong groups. A model name that the unit doesn't have makes the
      // test throw.
      const groups = unit(name).models.find((other) => other.name === model)!.weaponGroups!
      return groups.flatMap(({ oathGate }, at) =>
        oathGate === 'The Weapons of Desperation' ? [[groupKeyOf(model, at), each]] : [],
      )
    }),
  ),
})

const PAIR_OF_CLAWS = 'Pair of lightning claws'
/**
 * This key is spelled out, unlike the others in the table, which are looked up by model and
 * weapon. It has to match the key derived from the data, including the wording of the option and
 * the number at the end.
 */
const SHIELDS = '@upgrade:Every Model in this unit may have its Bolt pistol exchanged for a combat shield#2'
const SHOTGUN = { 'Reclaimed Shotgun': 1 }

// `told` lists the expected breaches in order. The Scout Squad shows the boundary: with the
// Sergeant's shotgun, three Scouts with shotguns still leave "swaps", and the fourth clears it.
// Four Nemesis bolters break both requirements, as those Scouts take a weapon that isn't
// reclaimed, while a unit can also fail on "bars" alone, as the Optae do.
test.each<[name: string, told: string[], config: HH3FillConfig]>([
  ['Rhino', ['swaps'], {}],
  ['Rhino', [], reclaimed('Rhino', ['Rhino', SHOTGUN])],
  ['Master of Descent', [], reclaimed('Master of Descent', ['Master of Descent', SHOTGUN])],
  ['Attack Bike Squadron', ['swaps'], {}],
  [
    'Scout Squad',
    ['swaps'],
    reclaimed('Scout Squad', ['Scout Sergeant', SHOTGUN], ['Scout', { 'Reclaimed Shotgun': 3 }]),
  ],
  [
    'Scout Squad',
    [],
    reclaimed('Scout Squad', ['Scout Sergeant', SHOTGUN], ['Scout', { 'Reclaimed Shotgun': 4 }]),
  ],
  [
    'Scout Squad',
    ['swaps', 'bars'],
    {
      choices: {
        [groupKeyOffering(unit('Scout Squad'), 'Scout', 'Nemesis bolter')]: { 'Nemesis bolter': 4 },
      },
    },
  ],
  [
    'Optae',
    ['bars'],
    { choices: { [groupKeyOffering(unit('Optae'), 'Optae', PAIR_OF_CLAWS)]: { [PAIR_OF_CLAWS]: 1 } } },
  ],
  ['Assault Squad', ['bars'], { choices: { [SHIELDS]: { 'Combat shields for all models': 1 } } }],
])(
  '%s: under The Weapons of Desperation, each bolter must be exchanged, and only for a reclaimed weapon (issues: %j)',
  (name, told, config) => {
    expect(breaches(name, config)).toEqual(told)
  },
)

test('two pistols are replaced by two reclaimed weapons', () => {
  const squad = unit('Mortalis Destroyer Squad')
  const model = 'Mortalis Destroyer'
  // The empty pick only serves to get the keys, one for each list that the oath opens, in the
  // order of the model's weapon groups. `config` then matches its picks to these lists by
  // position.
  const lists = Object.keys(reclaimed(squad.name, [model, {}]).choices!)
  const config = (...picks: HH3CountsByName[]) => ({
    choices: Object.fromEntries(picks.map((each, at) => [lists[at]!, each])),
  })
  // Only the end of each issue is compared, which here is the number of models concerned.
  const missing = (...picks: HH3CountsByName[]) =>
    unarmedIssues(squad, config(...picks), contextOf(DESPERATE)).map((issue) => issue.at(-1))
  const four = { 'Reclaimed lasgun': 4 }
  // No picks at all raise nothing. Four lasguns from the first list alone leave four models with
  // an exchange still to make, and four from each list settle it.
  expect([missing(), missing(four), missing(four, four)]).toEqual([[], ['4'], []])
})

test('one model in three can have a reclaimed blade, counted over all kinds of models and all weapons exchanged for it', () => {
  const squad = unit('Tactical Squad')
  // `reclaimed` puts the same blade in each of a model's gated lists, so one entry here can count
  // for several blades. The Legionary's lists alone stay within the limit of 3, and the Sergeant's
  // take the total above it.
  const issues = (...picks: [string, HH3CountsByName][]) =>
    validateConfig(squad, reclaimed(squad.name, ...picks))
  const blade = { 'Reclaimed melee weapon': 1 }
  expect(issues(['Legionary', blade])).toEqual([])
  expect(issues(['Sergeant', blade], ['Legionary', blade])).toEqual([
    'Reclaimed melee weapon: at most 3 per unit (per 3 models)',
  ])
})

test('under The Legacy of Nikaea, the leaders of a warband are Psykers with a psychic weapon', () => {
  const squad = unit('Tactical Squad')
  const force: HH3Roster = { ...emptyForceOf('blackshields'), oaths: ['The Legacy of Nikaea'] }
  // Gives one value for each entry of the loadout: the number of modes of the weapon, or undefined
  // where the entry has no such line. With the oath only the first entry has it, with 2 modes.
  const torrent = (each: HH3Roster) =>
    configuredLoadout(squad, {}, contextOf(each)).map(
      ({ lines }) => lines.find(({ name }) => name === 'Warp Torrent')?.weapon?.modes.length,
    )
  expect(torrent(force)).toEqual([2, undefined, undefined])
  expect(torrent(emptyForceOf('blackshields'))).toEqual([undefined, undefined, undefined])
  const fill = {
    slotKey: 'Troops#0',
    role: 'Troops',
    factionId: 'legiones-astartes',
    unitId: squad.id,
    prime: false,
  }
  // The fill is passed directly and isn't stored in the force, which only supplies the oath and
  // the detachment.
  const rules = effectiveRules({ data, force, detachment: detachmentIn(force, 'primary'), fill, unit: squad })
  const theirs = ['Psyker', 'Malignant'].map((name) => rules.find((rule) => rule.name === name)?.models)
  expect(theirs).toEqual([['Sergeant'], ['Sergeant']])
})

// `points` is text because an item can have more than one price in a unit. Different prices are
// joined in the order in which the models list them, such as "10 or 5".
test.each([
  ['Librarian In Terminator Armour', 'Banestrike combi-bolter', '10 or 5'],
  ['Praetor in Terminator Armour', "Raven's Talons", '5'],
  ['Praetor', "Raven's Talons", '10'],
  ['Warmonger In Terminator Armour', "Pair of Raven's Talons", '5'],
  ['Cataphractii Terminator Squad', 'Frost claw', '10'],
  ['Indomitus Terminator Squad', 'Graviton crusher', '0'],
  ['Scout Squad', 'Solarite Power Gauntlet', '20'],
])('%s: the %s costs %s points, as for similar units', (name, item, points) => {
  // Groups marked `gateUnresolved` give no price. An option without points counts as 0, whereas an
  // item that isn't found gives an empty text, which no row expects, so a misspelt name can't pass
  // as free.
  const prices = unit(name).models.flatMap(({ weaponGroups = [] }) =>
    weaponGroups.flatMap(({ gateUnresolved, options }) =>
      (gateUnresolved ? [] : options).flatMap((option) => (option.name === item ? (option.points ?? 0) : [])),
    ),
  )
  expect([...new Set(prices)].join(' or ')).toBe(points)
})

test('the fist of a saved Castra Ferrum Dreadnought gets its new name, which no longer says which gun it has', () => {
  const { id, roles, models } = unit('Castra Ferrum Dreadnought')
  const key = groupKeyOf(models[0]!.name, 0)
  const choices = { [key]: { 'Gravis power fist and one combi-bolter': 1 } }
  const fill = {
    slotKey: 'x',
    role: roles[0]!,
    factionId: 'legiones-astartes',
    unitId: id,
    prime: false,
    config: { choices },
  }
  const force = withDetachment(emptyForceOf('salamanders'), 'primary', (detachment) => ({
    ...detachment,
    fills: [fill],
  }))
  // Only the name of the option changes. The key of the group and the count of 1 must survive, or
  // the saved pick would be lost.
  const [stored] = detachmentIn(migrateNames(data, force), 'primary').fills
  expect(stored!.config!.choices![key]).toEqual({ 'Gravis power fist with in-built ranged weapon': 1 })
})

test('each model of a Support Squad pays for its own pistol', () => {
  const squad = unit('Tactical Support Squad')
  const choices = { [groupKeyOffering(squad, 'Legionary', 'Shrapnel pistol')]: { 'Shrapnel pistol': 4 } }
  // Subtracting the cost without picks leaves only the pistols: 8 points for four, so 2 for each
  // model.
  expect(unitCost(squad, { choices }) - unitCost(squad, {})).toBe(8)
})

test('a Dreadnought has a gun in each of its fists', () => {
  const dreadnought = unit('Contemptor Dreadnought')
  const fist = 'Gravis power fist with in-built ranged weapon'
  // Each arm is a weapon group of its own, at positions 0 and 1, so `arms` sets how many of them
  // take the fist. The guns are expected to add up in a single line.
  const guns = (arms: number) =>
    configuredLoadout(dreadnought, {
      choices: Object.fromEntries(
        Array.from({ length: arms }, (_, arm) => [
          groupKeyOf(dreadnought.models[0]!.name, arm),
          { [fist]: 1 },
        ]),
      ),
    })[0]!.lines.find(({ name }) => name === 'Combi-bolter')
  // A line may come without a count when there is one gun, which is read as 1. For two guns the
  // count has to be there.
  expect([guns(1)?.count ?? 1, guns(2)?.count]).toEqual([1, 2])
})

test('a pair of talons replaces both weapons, as a pair of claws does', () => {
  const officer = unit('Delegatus')
  const pair = "Pair of Raven's Talons"
  const choices = { [groupKeyOffering(officer, 'Delegatus', pair)]: { [pair]: 1 } }
  const [delegatus] = configuredLoadout(officer, { choices }, { legion: 'raven-guard' })
  // Grenades aren't part of the exchange, so they are left out. What remains must be the pair
  // alone, which shows that both former weapons are gone.
  const arms = delegatus!.lines.map(({ name }) => name).filter((name) => !name.endsWith('grenades'))
  expect(arms).toEqual([pair])
})
