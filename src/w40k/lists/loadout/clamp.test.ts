/*
 * Checks on small hand-made units how a saved loadout is made legal, which dropped picks are
 * reported, how defaults are built and how old names become current ones. Helpers build options,
 * groups and loadouts, and two tables of saved and expected loadouts each run through one short
 * body. Both bodies also feed a finished loadout back in, because clamping and migrating must
 * leave a finished loadout as it is. The expected values therefore record the order in which
 * types, groups and migrations are handled, and changing that order changes them.
 */
import { describe, expect, test } from 'vitest'
import type { Composition } from '@/w40k/data/records'
import { group, model, option, unit, weapon } from '@/w40k/data/testing'
import type { UnitComp } from '../records'
import { clampComp } from './clamp'
import { distributeToInstances } from './clampInstance'
import { defaultComp } from './defaults'
import { migrateSavedPicks, unresolvedPicks } from './migrate'
import { pickOverflow, rangedCapOverflow } from './overflow'

/**
 * Builds a new option on each call, so cases can add limits such as `optMax` without affecting
 * each other.
 */
const plasma = (more = {}) => option('plasma gun', more)
/**
 * Allows two plasma guns over A and B together. If the types are chosen as a whole, A is clamped
 * while B's two saved guns still count, so A gets none and B then keeps both. If they are chosen
 * model by model, a running tally grows as models are handled, so A's two guns fill the cap and B
 * gets bolt rifles.
 */
const capped = {
  key: 'plasma',
  max: 2,
  options: ['A', 'B'].map((name) => ({ model: name, option: 'plasma gun' })),
}
/**
 * The bolt rifle comes first, so it is what models get when the plasma gun has no room. For nine
 * Troopers with 3 plasma guns saved and a limit of 2, the clamp hands out the 2 first and then
 * gives 7 rifles.
 */
const rifles = (more = {}) => [group('Gun', ['bolt rifle', plasma(more)])]
/**
 * Leaves `inst` out if it isn't given, as `clampComp` does for units that have no models chosen
 * one by one.
 */
const comp = (counts: UnitComp['counts'], weapons: UnitComp['weapons'] = {}, inst?: UnitComp['inst']) =>
  inst ? { counts, weapons, inst } : { counts, weapons }
/**
 * Both entries are the same object, so these picks must not be changed in place.
 */
const two = (picks: Record<string, number>) => [picks, picks]

/**
 * The icon needs a bolt rifle, which the saved loadouts in the table don't mention. It is kept
 * because models without a saved gun receive the rifle: with five Troopers and 2 plasma guns,
 * three rifles remain to meet the requirement.
 */
const bearers = [
  ...rifles(),
  group('Gear', [option('icon', { requires: ['bolt rifle'] })], { kind: 'optional' }),
]
/**
 * Equal `min` and `max` mean that a Walker has exactly two arms, and a multi group lets both be
 * the same.
 */
const arms = { kind: 'multi' as const, min: 2, max: 2, defaults: ['cannon', 'cannon'] }
/**
 * Growing from one Walker with 2 lances to three needs 6 arms, so 4 cannons are added. Shrinking
 * from two Walkers to one leaves room for 2 arms, and the default cannons go before the chosen
 * lances.
 */
const walkers = unit([model('Walker', [group('Arms', ['cannon', 'lance'], arms)], { fill: true })])

// Each row gives the saved loadout before the legal one. Where B must have one model in a unit of
// 3, a place is reserved for it, so A drops from 3 to 2. Where A and B share a cap of 2 and each
// saved 2, A is limited first, while B's two still count, and gets 0. If each may have just one, B
// then falls to 1, and a second pass gives A one model back.
test.each<[string, Composition, number, UnitComp, UnitComp]>([
  [
    'a cap that grows with the unit size',
    unit([
      model('Sergeant', [], { min: 1, max: 1 }),
      model('Trooper', rifles({ optMax: 1, sizeRules: [{ op: 'atLeast', models: 10, setMax: 2 }] }), {
        fill: true,
      }),
    ]),
    10,
    comp({ Sergeant: 1, Trooper: 9 }, { Trooper: { 'plasma gun': 3 } }),
    comp({ Sergeant: 1, Trooper: 9 }, { Trooper: { 'bolt rifle': 7, 'plasma gun': 2 } }),
  ],
  [
    'a shared cap over two types chosen as a whole: the later one keeps its picks',
    unit([model('A', rifles(), { min: 2, max: 2 }), model('B', rifles(), { fill: true })], {
      sharedCaps: [capped],
    }),
    4,
    comp({ A: 2, B: 2 }, { A: { 'plasma gun': 2 }, B: { 'plasma gun': 2 } }),
    comp({ A: 2, B: 2 }, { A: { 'bolt rifle': 2 }, B: { 'plasma gun': 2 } }),
  ],
  [
    'a shared cap over two types chosen model by model: the earlier one keeps its picks',
    unit(
      [
        model('A', rifles(), { min: 2, max: 2, perModel: true }),
        model('B', rifles(), { fill: true, perModel: true }),
      ],
      { sharedCaps: [capped] },
    ),
    4,
    comp({ A: 2, B: 2 }, {}, { A: two({ 'plasma gun': 1 }), B: two({ 'plasma gun': 1 }) }),
    comp({ A: 2, B: 2 }, {}, { A: two({ 'plasma gun': 1 }), B: two({ 'bolt rifle': 1 }) }),
  ],
  [
    "a later type's minimum is kept free",
    unit([model('A', [], { min: 1 }), model('B', [], { min: 1 }), model('C', [], { fill: true })]),
    3,
    comp({ A: 3 }),
    comp({ A: 2, B: 1, C: 0 }),
  ],
  [
    'a compulsory type that the saved loadout lacks counts against its cap',
    unit([model('A', [], { max: 2 }), model('B', [], { min: 1, max: 2 }), model('C', [], { fill: true })], {
      sharedCaps: [{ key: 'AB', max: 2, models: ['A', 'B'] }],
    }),
    5,
    comp({ A: 2 }),
    comp({ A: 1, B: 1, C: 3 }),
  ],
  [
    'types that share a cap don’t push each other out',
    unit([model('A'), model('B'), model('C', [], { fill: true })], {
      sharedCaps: [{ key: 'AB', max: 2, models: ['A', 'B'] }],
    }),
    5,
    comp({ A: 2, B: 2 }),
    comp({ A: 0, B: 2, C: 3 }),
  ],
  [
    'two types that share a cap keep one model each if neither may have more',
    unit([model('A', [], { max: 1 }), model('B', [], { max: 1 }), model('C', [], { fill: true })], {
      sharedCaps: [{ key: 'AB', max: 2, models: ['A', 'B'] }],
    }),
    5,
    comp({ A: 2, B: 2 }),
    comp({ A: 1, B: 1, C: 3 }),
  ],
  [
    'a weapons team stays even, and models beyond the size take nobody away',
    unit([
      model('Gunner', [], { max: 2 }),
      model('Loader', [], { max: 2, team: 'Gunner' }),
      model('Drone', [], { max: 2, beyondSize: true }),
      model('Trooper', [], { fill: true }),
    ]),
    10,
    comp({ Gunner: 2, Loader: 1, Drone: 5 }),
    comp({ Gunner: 1, Loader: 1, Drone: 2, Trooper: 8 }),
  ],
  [
    'every model carries one option though the first is limited',
    unit([
      model('T', [group('Gun', [option('a', { optMax: 1 }), option('b', { optMax: 1 }), 'c'])], {
        fill: true,
      }),
    ]),
    4,
    comp({ T: 4 }, { T: { gone: 4 } }),
    comp({ T: 4 }, { T: { a: 1, b: 1, c: 2 } }),
  ],
  [
    'models that join a unit bring their printed weapons',
    walkers,
    3,
    comp({ Walker: 1 }, { Walker: { lance: 2 } }),
    comp({ Walker: 3 }, { Walker: { cannon: 4, lance: 2 } }),
  ],
  [
    'models with printed weapons leave a unit first',
    walkers,
    1,
    comp({ Walker: 2 }, { Walker: { cannon: 2, lance: 2 } }),
    comp({ Walker: 1 }, { Walker: { lance: 2 } }),
  ],
  [
    'an option is replaced if what it requires is missing',
    unit(
      [
        model('Hero', [
          group('Gun', ['pistol', option('shield', { requires: ['sword'] })]),
          group('Blade', ['axe', 'sword']),
        ]),
      ],
      { singleModel: true },
    ),
    1,
    comp({ Hero: 1 }, { Hero: { shield: 1, axe: 1 } }),
    comp({ Hero: 1 }, { Hero: { pistol: 1, axe: 1 } }),
  ],
  [
    'what an option requires can be what the models come with',
    unit([model('Trooper', bearers, { fill: true })]),
    5,
    comp({ Trooper: 5 }, { Trooper: { 'plasma gun': 2, icon: 1 } }),
    comp({ Trooper: 5 }, { Trooper: { 'bolt rifle': 3, 'plasma gun': 2, icon: 1 } }),
  ],
  [
    'what an option requires can be what a single model comes with',
    unit([model('Hero', bearers)], { singleModel: true }),
    1,
    comp({ Hero: 1 }, { Hero: { icon: 1 } }),
    comp({ Hero: 1 }, { Hero: { 'bolt rifle': 1, icon: 1 } }),
  ],
])('a saved loadout is made legal: %s', (_, composition, size, saved, legal) => {
  expect(clampComp(composition, size, saved)).toEqual(legal)
  // The expected loadout must pass through unchanged, which shows that the row itself is legal and
  // that one clamp is enough. It is a different object from the first result, so the cache entry
  // stored for that result can't answer here.
  expect(clampComp(composition, size, { ...legal })).toEqual(legal)
})

test('the picks of a model type are spread over its models in the order of the options', () => {
  const type = model('T', [group('Gun', ['a', 'b'])])
  // The first three models take `a` and the next two take `b`, so the 5 picks give each model
  // exactly one.
  expect(distributeToInstances(type, { a: 3, b: 2 }, 5)).toEqual([
    { a: 1 },
    { a: 1 },
    { a: 1 },
    { b: 1 },
    { b: 1 },
  ])
})

test('an icon and a horn are carried by two models, as long as there are two', () => {
  const type = model('T', [
    group('Icon', ['icon'], { kind: 'optional' }),
    group('Horn', ['horn'], { kind: 'optional' }),
  ])
  // The horn goes to a model that has no icon yet, although the first model could carry both.
  expect(distributeToInstances(type, { icon: 1, horn: 1 }, 3)).toEqual([{ icon: 1 }, { horn: 1 }, {}])
  // With a single model both items land on it, because they belong to different groups and don't
  // exclude each other.
  expect(distributeToInstances(type, { icon: 1, horn: 1 }, 1)).toEqual([{ icon: 1, horn: 1 }])
})

test('if a saved loadout exceeds its limits, the options that will be dropped are reported with their numbers', () => {
  // A model may have two arms but just one ranged weapon. The fist is given a melee weapon so that
  // it stays outside that limit.
  const arms = group('Arms', ['gun', option('fist', { weapons: [weapon('fist', 'melee')] })], {
    kind: 'multi',
    max: 2,
    rangedMax: 1,
  })
  const walkers = unit([model('Walker', [arms], { fill: true })])
  // Three Walkers may have 3 guns between them, so one of the 4 is dropped. `held` is the total of
  // the type, `max` is the limit for one model, and the index -1 stands for the type as a whole
  // instead of one of its models.
  expect(rangedCapOverflow(walkers, 3, comp({ Walker: 3 }, { Walker: { gun: 4, fist: 1 } }))).toEqual([
    { model: 'Walker', index: -1, held: 4, max: 1, dropped: [{ name: 'gun', n: 1 }] },
  ])
  // Three guns on three models just reach the limit, which is not an overflow.
  expect(rangedCapOverflow(walkers, 3, comp({ Walker: 3 }, { Walker: { gun: 3 } }))).toEqual([])

  // The fist is offered on both sides, so the second needs a key of its own, while `crossMax`
  // counts the two together.
  const hero = unit(
    [
      model(
        'Hero',
        [group('Left', ['bolter', 'fist']), group('Right', ['sword', option('fist', { key: 'fist#2' })])],
        {
          crossMax: { fist: 1 },
        },
      ),
    ],
    { singleModel: true },
  )
  const both = comp({ Hero: 1 }, { Hero: { fist: 1, 'fist#2': 1 } })
  // The left group is handled first and uses up the one fist allowed, so the right side falls back
  // to its first option, the sword.
  expect(clampComp(hero, 1, both).weapons).toEqual({ Hero: { fist: 1, sword: 1 } })
  // The dropped pick is reported by the option's name, not by its key `fist#2`.
  expect(pickOverflow(hero, 1, both)).toEqual([
    { model: 'Hero', index: -1, dropped: [{ name: 'fist', n: 1 }] },
  ])

  const blades = group('Blade', ['knife', 'axe', 'fist'])
  const squad = unit([
    model('Sergeant', [blades], { min: 1, max: 1 }),
    model('Veteran', [blades], { max: 1 }),
    model('Trooper', rifles(), { fill: true }),
  ])
  // Describes ten models, but the unit is checked at a size of 5. The Sergeant has two blades for
  // one model, whereas the Veterans and Troopers have one pick for each saved model.
  const armed = comp(
    { Sergeant: 1, Veteran: 2, Trooper: 7 },
    { Sergeant: { axe: 1, fist: 1 }, Veteran: { axe: 1, fist: 1 }, Trooper: { 'plasma gun': 7 } },
  )
  // The axe precedes the fist in the group, so the Sergeant keeps the axe. What the other types
  // lose by having fewer models is not reported.
  expect(pickOverflow(squad, 5, armed)).toEqual([
    { model: 'Sergeant', index: -1, dropped: [{ name: 'fist', n: 1 }] },
  ])
  const gunners = comp({ Trooper: 5 }, { Trooper: { 'bolt rifle': 2, 'plasma gun': 3 } })
  // At size 5 the limit of 1 drops two of the 3 plasma guns. At size 3 the type itself shrinks
  // from five models, and the report is empty, as for the shrinking types above.
  const told = [5, 3].map((size) =>
    pickOverflow(unit([model('Trooper', rifles({ optMax: 1 }), { fill: true })]), size, gunners),
  )
  expect(told).toEqual([[{ model: 'Trooper', index: -1, dropped: [{ name: 'plasma gun', n: 2 }] }], []])
})

describe('default loadouts', () => {
  const gauntlets = [group('Gauntlets', ['flamestorm gauntlets', 'boltstorm gauntlets'])]
  // The Sergeant takes one of the 6 places and the filling type gets the other five, which is also
  // its maximum.
  const aggressors = unit([
    model('Aggressor Sergeant', gauntlets, { min: 1, max: 1 }),
    model('Aggressor', gauntlets, { fill: true, min: 2, max: 5 }),
  ])
  test('the unit is filled up to its size, and every model has the first option of its group', () => {
    expect(defaultComp(aggressors, 6)).toEqual(
      comp(
        { 'Aggressor Sergeant': 1, Aggressor: 5 },
        { 'Aggressor Sergeant': { 'flamestorm gauntlets': 1 }, Aggressor: { 'flamestorm gauntlets': 5 } },
      ),
    )
  })
  test('models that need two weapons get two of the one that the datasheet names', () => {
    // The default is listed once although two arms are needed, so it is repeated: two Walkers with
    // 2 cannons each make 4.
    const arms = group('Arms', ['cannon', 'lance'], { kind: 'multi', min: 2, max: 2, defaults: ['cannon'] })
    expect(defaultComp(unit([model('Walker', [arms], { fill: true })]), 2).weapons).toEqual({
      Walker: { cannon: 4 },
    })
  })
})

// ---- Old names ----

const AUTO = 'auto boltstorm gauntlets and fragstorm grenade launcher'
/**
 * Names two weapons but is a single old option, so the migration lists it as one entry and a count
 * of 2 stays 2.
 */
const OLD = 'Boltstorm gauntlets & fragstorm launcher'

// Migrating moves and renames picks without making them legal: two Bannermen who join three
// Troopers give 5 models with 4 rifles and 2 banners. When a type is split, the picks decide the
// numbers: 1 Meltagun among five Troopers makes one Gunner and leaves four Troopers.
test.each<[string, Composition, UnitComp, UnitComp]>([
  [
    'a renamed type and option',
    unit([model('Aggressor', [group('Gauntlets', ['flamestorm gauntlets', AUTO])])], {
      modelMigrations: [{ from: 'Aggressors', to: 'Aggressor' }],
      optionMigrations: [{ from: [OLD], to: AUTO, model: 'Aggressor' }],
    }),
    comp({ Aggressors: 2 }, { Aggressors: { [OLD]: 2 } }, { Aggressors: two({ [OLD]: 1 }) }),
    comp({ Aggressor: 2 }, { Aggressor: { [AUTO]: 2 } }, { Aggressor: two({ [AUTO]: 1 }) }),
  ],
  [
    'spelling and letter case, without any migration',
    unit([model('Sergeant with Chainsword', [group('Gun', ['Bolt Pistol'])])]),
    comp(
      { 'Sergeant w/ Chainsword [Legends]': 1 },
      { 'Sergeant w/ Chainsword [Legends]': { 'bolt pistol': 1 } },
    ),
    comp({ 'Sergeant with Chainsword': 1 }, { 'Sergeant with Chainsword': { 'Bolt Pistol': 1 } }),
  ],
  [
    'a type that became an option of another',
    unit([model('Trooper', [group('Kit', ['rifle', 'banner'])])], {
      modelMigrations: [{ from: 'Bannerman', to: 'Trooper', asOption: 'banner' }],
    }),
    comp({ Trooper: 3, Bannerman: 2 }, { Trooper: { rifle: 3 }, Bannerman: { rifle: 1 } }),
    comp({ Trooper: 5 }, { Trooper: { rifle: 4, banner: 2 } }),
  ],
  [
    'models of a type that was split by what they carry',
    unit([model('Trooper', [group('Gun', ['rifle'])]), model('Gunner', [group('Gun', ['melta'])])], {
      modelMigrations: [
        { from: 'Troopers', to: 'Gunner', splitOption: { Meltagun: 'melta' } },
        { from: 'Troopers', to: 'Trooper' },
      ],
    }),
    comp({ Troopers: 5 }, { Troopers: { rifle: 4, Meltagun: 1 } }),
    comp({ Gunner: 1, Trooper: 4 }, { Gunner: { melta: 1 }, Trooper: { rifle: 4 } }),
  ],
  [
    'a leader that the saved unit lacks, where all others have a special weapon',
    unit(
      [
        model('Leader', [group('Gun', ['pistol', 'melta'])]),
        model('Gunner'),
        model('Trooper', [], { fill: true }),
      ],
      {
        modelMigrations: [{ from: 'Gunner', to: 'Leader', asOption: 'melta' }],
      },
    ),
    comp({ Gunner: 5, Trooper: 0 }),
    comp({ Gunner: 4, Trooper: 0, Leader: 1 }, { Leader: { melta: 1 } }),
  ],
  [
    'an item that moved to two other types, one of which has no models',
    unit(
      [
        model('Sergeant', []),
        ...['Rifleman', 'Gunner'].map((name) => model(name, [group('Icon', ['icon'])])),
      ],
      {
        optionMigrations: ['Rifleman', 'Gunner'].map((to) => ({
          from: ['icon'],
          to: 'icon',
          fromModel: 'Sergeant',
          model: to,
        })),
      },
    ),
    comp({ Sergeant: 1, Rifleman: 0, Gunner: 4 }, { Sergeant: { icon: 1 } }),
    comp({ Sergeant: 1, Rifleman: 0, Gunner: 4 }, { Sergeant: {}, Gunner: { icon: 1 } }),
  ],
  [
    'the migration with the most old names first, and an option in its first free group',
    unit(
      [
        model('T', [
          group('L', [option('claw', { key: 'claw#1' }), 'gun']),
          group('R', [option('claw', { key: 'claw#2' })]),
        ]),
      ],
      {
        optionMigrations: [
          { from: ['old a'], to: 'gun' },
          { from: ['old a', 'old b'], to: 'claw' },
        ],
      },
    ),
    comp({ T: 1 }, { T: { 'old a': 1, 'old b': 1, gun: 1 } }),
    comp({ T: 1 }, { T: { gun: 1, 'claw#2': 1 } }),
  ],
  [
    'a third copy of a weapon that every model now has twice',
    unit([model('Walker', [group('Arms', ['guns', 'gun and claw'])])], {
      optionMigrations: [
        { from: ['claw', 'claw', 'claw', 'gun'], to: 'gun and claw' },
        { from: ['claw'], to: [] },
        { from: ['gun'], to: 'guns' },
      ],
    }),
    comp({ Walker: 1 }, { Walker: { claw: 3, gun: 1 } }),
    comp({ Walker: 1 }, { Walker: { 'gun and claw': 1 } }),
  ],
  [
    'an option whose name now belongs to another group, in which it would exclude the other pick',
    unit(
      ['Sergeant', 'Veteran'].map((name) =>
        model(name, [
          group('Hand', ['axe', 'fist']),
          group('Gun', ['gun', option('axe', { key: 'gun: axe' })]),
        ]),
      ),
      { optionMigrations: [{ from: ['axe', 'fist'], to: ['gun: axe', 'fist'] }] },
    ),
    comp({ Sergeant: 1, Veteran: 1 }, { Sergeant: { axe: 1, fist: 1 }, Veteran: { axe: 1, gun: 1 } }),
    comp({ Sergeant: 1, Veteran: 1 }, { Sergeant: { 'gun: axe': 1, fist: 1 }, Veteran: { axe: 1, gun: 1 } }),
  ],
])('old names are brought up to date: %s', (_, composition, saved, current) => {
  // Longer combinations must be matched first. With 3 claws and a gun, the four-name migration
  // uses up all of them and gives one `gun and claw`; if the single names went first, the claws
  // would vanish and the gun would become `guns`. In the case with `old a` and `old b`, the claw
  // becomes `claw#2` because a gun already fills the left group.
  const migrated = migrateSavedPicks(composition, saved)
  expect(migrated).toEqual(current)
  // `toBe` demands the same object, not an equal one, so a loadout that is up to date must be
  // returned without being copied.
  expect(migrateSavedPicks(composition, migrated)).toBe(migrated)
  // Takes the loadout as saved: old names that a migration covers must not be reported as lost,
  // even if the migration just removes them.
  expect(unresolvedPicks(composition, saved)).toEqual([])
})

test('picks that the datasheet no longer offers are reported once, but not those that every model carries now', () => {
  const sheet = unit([model('T', [group('Gun', ['rifle'])], { fixedWeapons: [weapon('Glaive')] })])
  // `gone` appears both in the type's picks and in those of its two models, and `glaive` differs
  // from the fixed weapon in its capital letter.
  const saved = comp(
    { T: 2 },
    { T: { gone: 1, rifle: 1, glaive: 1 }, Old: { rifle: 1 } },
    { T: two({ gone: 1 }) },
  )
  // The rifle saved under `Old` is reported although T offers a rifle, because the unit has no
  // type of that name and no migration leads from it.
  expect(unresolvedPicks(sheet, saved)).toEqual([
    { model: 'T', key: 'gone' },
    { model: 'Old', key: 'rifle' },
  ])
})
