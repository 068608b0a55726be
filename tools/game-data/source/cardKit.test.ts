/*
 * Builds small cards in code, has cardKit read them, and checks the choices, limits and problems
 * that come out. Later tests pass the composition on to kitMigrationsOf, and some of them on to
 * clampComp, to check that picks saved under older names arrive at today's options. `read` also
 * returns the problems, while `kit` insists that there are none, so tests of unreadable sentences
 * use `read`. Names in sentences are only recognised if they are among the weapons or gear passed
 * in.
 */
import { expect, test } from 'vitest'
import type { WeaponProfile } from '../../../src/w40k/data/records.ts'
import { clampComp } from '../../../src/w40k/lists/loadout/clamp.ts'
import { cardKit } from './cardKit.ts'
import type { PrintedKit } from './cards.ts'
import { kitMigrationsOf } from './formerKits.ts'

/**
 * cardKit looks up weapons by name, so the other fields can stay blank.
 */
const weapon = (name: string): WeaponProfile => ({
  name,
  kind: 'ranged',
  skill: '',
  range: '',
  a: '',
  s: '',
  ap: '',
  d: '',
  keywords: [],
})

/** Reads a unit whose only weapons and abilities are those named on its card. */
const read = (weapons: string[], card: Partial<PrintedKit>, sizes: number[], gear: string[] = []) =>
  cardKit(
    {
      name: 'Unit',
      keywords: [],
      factionKeywords: [],
      statlines: [],
      weapons: weapons.map(weapon),
      abilities: gear.map((name) => ({
        name,
        text: name === 'Drone' ? 'The bearer is equipped with the following weapon:' : 'This model has +1 W.',
      })),
      size: { min: sizes[0]!, max: sizes.at(-1)! },
      wargear: [],
      base: '',
      kit: { gear, composition: [], loadout: [], wargear: [], ...card },
    },
    sizes,
  )

function kit(...unit: Parameters<typeof read>) {
  const { composition, problems } = read(...unit)
  // Checked before anything else, because cardKit drops a sentence that raised a problem. A later
  // assertion would then fail without showing the cause.
  expect(problems).toEqual([])
  return composition
}

/**
 * In units of 5 to 10 the Fighters have the most room, so they fill the unit, and the Boss holds
 * whatever is offered to the unit as a whole.
 */
const squad = {
  composition: ['1 Boss', '4-9 Fighters'],
  loadout: ['Every model is equipped with: 1 Gun; 1 Knife.'],
}

// The limit belongs to the sentence, so Cannon and Flamer count towards one cap. With one for
// every 5 models it is 1 for five models and 2 for ten, which becomes a maximum of 1 with a rule
// for size 10.
test.each<[string, string, object]>([
  [
    'one for every 5 models',
    'For every 5 models in this unit, 1 Fighter model can have their Gun replaced with one of the following: 1 Cannon; 1 Flamer.',
    { max: 1, sizeRules: [{ op: 'atLeast', models: 10, setMax: 2 }] },
  ],
  ['one in the whole unit', '1 Fighter model can have their Gun replaced with 1 Cannon.', { max: 1 }],
])('options in one sentence on a card share its limit: %s', (_, sentence, cap) => {
  const { sharedCaps } = kit(['Gun', 'Knife', 'Cannon', 'Flamer'], { ...squad, wargear: [sentence] }, [5, 10])
  expect(sharedCaps).toMatchObject([cap])
})

// The weapon itself has a possessive name, so the sentence must be split at the right apostrophe:
// the one whose preceding text names a model. A number of bearers gives a cap, while "Any number
// of", "Each" and "The" don't.
test.each<[string, string[], object[]]>([
  ["The Boss's Boss's Gun can be replaced with: 1 Cannon.", ['Boss'], []],
  ["1 Fighter's Boss's Gun can be replaced with 1 Cannon.", ['Fighters'], [{ max: 1 }]],
  ["Up to 2 Fighters can each have their Boss's Gun replaced with 1 Cannon.", ['Fighters'], [{ max: 2 }]],
  ["Any number of Fighters can each have their Boss's Gun replaced with 1 Cannon.", ['Fighters'], []],
  ["Each model's Boss's Gun can be replaced with 1 Cannon.", ['Boss', 'Fighters'], []],
  [
    "For every 5 models in the unit, 1 model can replace its Boss's Gun with 1 Cannon.",
    ['Boss', 'Fighters'],
    [{ max: 1, sizeRules: [{ op: 'atLeast', models: 10, setMax: 2 }] }],
  ],
])('the models that can take an option, and its limit, are read from: %s', (sentence, bearers, caps) => {
  const { models, sharedCaps = [] } = kit(
    ["Boss's Gun", 'Cannon'],
    { ...squad, loadout: ["Each model is equipped with: 1 Boss's Gun."], wargear: [sentence] },
    [5, 10],
  )
  // Models without a choice are in the composition too, so only those with a weapon group count as
  // being offered the Cannon.
  const offers = models.filter(({ weaponGroups }) => weaponGroups.length)
  expect(offers.map(({ name }) => name)).toEqual(bearers)
  expect(sharedCaps).toMatchObject(caps)
  expect(sharedCaps).toHaveLength(caps.length)
})

// The rows fail for different reasons: no pattern accepts "can each be replaced" after a
// possessive; the first sentence's limit would cover the second as well; saved picks would all go
// to the first of two equal options; the Drone's text names no known weapon; and an addition may
// only forbid exchanging items that it requires.
test.each([
  ['weapons that can each be replaced', ["This model's Guns can each be replaced with 1 Cannon."], []],
  [
    'two sentences that offer the same item, each with a limit',
    ["1 Fighter's Gun can be replaced with 1 Cannon.", "1 Fighter's Gun can be replaced with 1 Cannon."],
    [],
  ],
  [
    'two sentences that offer the same item to models with different weapons',
    [
      '1 Fighter equipped with a Gun can be equipped with 1 Cannon.',
      '1 Fighter equipped with a Knife can be equipped with 1 Cannon.',
    ],
    [],
  ],
  ['wargear with a weapon that isn’t named', ['1 Fighter can be equipped with 1 Drone.'], ['Drone']],
  [
    'an item whose bearer must keep its gun',
    ["1 Fighter can be equipped with 1 Cannon (this model's Gun cannot be replaced)."],
    [],
  ],
])('a sentence that would be read wrongly is reported as not understood: %s', (_, wargear, gear) => {
  const { problems } = read(['Gun', 'Knife', 'Cannon'], { ...squad, wargear }, [5], gear)
  // Exactly one problem is expected, so the same mistake mustn't be reported again by a later
  // step.
  expect(problems).toEqual([expect.stringMatching(/^not understood: /)])
})

test('an exchange of an unknown weapon is ignored, and what replaces it isn’t offered as an addition', () => {
  const wargear = ["1 Fighter's Rifle can be replaced with 1 Cannon."]
  const { composition, problems } = read(['Gun', 'Knife', 'Cannon'], { ...squad, wargear }, [5])
  expect(problems).toEqual([expect.stringMatching(/^nothing is called "Rifle"/)])
  // With the Rifle unknown, the list of items given up is empty, which otherwise marks an
  // addition. The Cannon would become an extra if the sentence weren't dropped as a whole.
  expect(composition.models.flatMap(({ weaponGroups }) => weaponGroups)).toEqual([])
})

test('a unit sold in a larger size than its card allows is reported', () => {
  const { problems } = read(['Gun', 'Knife'], { ...squad, composition: ['1 Boss', '2 Fighters'] }, [3, 6])
  // The maxima add up to 1 + 2 = 3, which is compared with the largest size, 6. This is only
  // checked if nothing before it raised a problem.
  expect(problems).toEqual(['sold as 6, and its card has up to 3'])
})

// Whatever an exchange requires is also locked by it. Taking the Axe locks the Gun, and once the
// Gun is gone the Axe can't be taken, so "Axe and cannon" is out of reach in either order.
test('a model that needs its gun to exchange its knife can’t exchange both', () => {
  const wargear = [
    '1 Hero equipped with a Gun can have their Knife replaced with 1 Axe.',
    "The Hero's Gun can be replaced with 1 Cannon.",
  ]
  const { models } = kit(
    ['Gun', 'Knife', 'Axe', 'Cannon'],
    { ...squad, composition: ['1 Hero'], wargear },
    [1],
  )
  expect(models[0]!.weaponGroups.map(({ options }) => options.map(({ name }) => name))).toEqual([
    ['Gun and knife', 'Gun and axe', 'Knife and cannon'],
  ])
})

// The Hero starts with neither weapon, so both count as options and are listed in `requires`. A
// needed item that the model starts with and can't exchange would be left out of that list.
test('an option for a model with a cannon and an axe requires both weapons', () => {
  const wargear = [
    "The Hero's Gun can be replaced with 1 Cannon.",
    "The Hero's Knife can be replaced with 1 Axe.",
    'If this model is equipped with a Cannon and an Axe, it can be equipped with 1 Sight.',
  ]
  const { models } = kit(
    ['Gun', 'Knife', 'Axe', 'Cannon', 'Sight'],
    { ...squad, composition: ['1 Hero'], wargear },
    [1],
  )
  // Additions come after all exchanges, so the Sight is in the last group.
  expect(models[0]!.weaponGroups.at(-1)!.options).toMatchObject([
    { name: 'Sight', requires: ['Cannon', 'Axe'] },
  ])
})

// Both sentences give up the Knife, which joins them into one group. After either exchange the
// Knife is gone, so neither can follow the other, and three sets of items remain.
test('sentences about the same items are combined into one choice', () => {
  const { models, singleModel } = kit(
    ['Gun', 'Knife', 'Axe', 'Sight'],
    {
      composition: ['1 Hero'],
      loadout: ['This model is equipped with: 1 Gun; 1 Knife.'],
      wargear: [
        'This model can have their Knife replaced with 1 Axe.',
        'This model can have their Gun and Knife replaced with 1 Axe and 1 Shield.',
      ],
    },
    [1],
    ['Shield'],
  )
  const [hero] = models
  expect(singleModel).toBe(true)
  expect(hero!.weaponGroups.map(({ options }) => options.map(({ name }) => name))).toEqual([
    ['Gun and knife', 'Gun and axe', 'Axe and shield'],
  ])
  // The gear made by `read` has the text "+1 W", from which the added wound is taken.
  expect(hero!.weaponGroups[0]!.options[2]).toMatchObject({ grantsAbility: ['Shield'], addWounds: 1 })
})

// An item printed without a number has the count 0, and an exchange then takes away one: 2 pistols
// less 1, plus the Hammer. A sentence applies once per set of items, so the second Pistol stays.
test('"their Pistol" means one of the model’s two pistols', () => {
  const { models } = kit(
    ['Pistol', 'Hammer'],
    {
      composition: ['1 Hero'],
      loadout: ['This model is equipped with: 2 Pistol.'],
      wargear: ['This model can have their Pistol replaced with 1 Hammer.'],
    },
    [1],
  )
  expect(models[0]!.weaponGroups[0]!.options.map(({ name }) => name)).toEqual([
    '2 Pistol',
    'Pistol and hammer',
  ])
})

// "Fist and shield" must be unreachable from both sides. Taking the Shield locks the Sword, and
// taking the Fist removes the Sword that the Shield sentence insists on.
test('an exchange that forbids replacing the sword isn’t offered if the sword has already been replaced', () => {
  const { models } = kit(
    ['Gun', 'Sword', 'Fist'],
    {
      composition: ['1 Hero'],
      loadout: ['This model is equipped with: 1 Gun; 1 Sword.'],
      wargear: [
        "This model's Gun can be replaced with 1 Shield (this model's Sword cannot be replaced).",
        "This model's Sword can be replaced with 1 Fist.",
      ],
    },
    [1],
    ['Shield'],
  )
  expect(models[0]!.weaponGroups[0]!.options.map(({ name }) => name)).toEqual([
    'Gun and sword',
    'Sword and shield',
    'Gun and fist',
  ])
})

test('two pieces of the same wargear are one option, and larger units can take more of them', () => {
  const { models, sharedCaps } = kit(
    ['Gun'],
    {
      composition: ['1 Boss', '4-9 Fighters'],
      loadout: ['The Boss is equipped with: 2 Charm.', 'Every Fighter is equipped with: 1 Gun.'],
      wargear: ['For every 5 models in this unit, this unit can be equipped with 2 Bomb.'],
    },
    [5, 10],
    ['Bomb', 'Charm'],
  )
  // The Bombs go to the Boss, as the offer is to the unit. Ten models allow 10 / 5 = 2 picks of
  // the pair, so the group is a multiple choice, and the shared cap lowers this to 1 for five
  // models. The two Charms become a group with a single option.
  expect(models[0]!.weaponGroups).toMatchObject([
    { kind: 'multi', max: 2, options: [{ name: '2 Bomb' }] },
    { kind: 'one', options: [{ name: '2 Charm', grantsAbility: ['Charm'] }] },
  ])
  expect(sharedCaps).toMatchObject([{ max: 1, sizeRules: [{ op: 'atLeast', models: 10, setMax: 2 }] }])
})

// No sentence exchanges the Gun, so it is fixed and the choice is just between Knife and
// Master-crafted axe. The first saved model has the default items, the second has today's option,
// and the third has a Bomb that this card doesn't know.
test('picks from before a codex are migrated to today’s names, and picks that no longer exist keep theirs', () => {
  const now = kit(
    ['Gun', 'Knife', 'Master-crafted axe'],
    { ...squad, wargear: ['Any number of models can have their Knife replaced with 1 Master-crafted axe.'] },
    [5],
  )
  const { modelMigrations } = kitMigrationsOf(
    [
      { name: 'Fighter w/ Gun', items: ['Gun', 'Knife'], groups: [] },
      { name: 'Fighter w/ Axe', items: ['Gun', 'Master-crafted axe'], groups: [] },
      { name: 'Fighter w/ Bomb', items: ['Gun', 'Bomb'], groups: [] },
    ],
    now,
  )
  expect(modelMigrations.map(({ to, asOption, mergePicks }) => [to, asOption ?? mergePicks])).toEqual([
    ['Fighters', true],
    ['Fighters', 'Master-crafted axe'],
    ['Fighters', ['Bomb']],
  ])
})

test('if every model comes with a rifle today, a saved model with one rifle doesn’t get the option for a second rifle', () => {
  const now = kit(
    ['Rifle', 'Bomb'],
    {
      composition: ['1 Boss', '4 Fighters'],
      loadout: ['Every model is equipped with: 1 Rifle.'],
      wargear: ['1 Fighter model can be equipped with one of the following: 1 Rifle; 1 Bomb.'],
    },
    [5],
  )
  // The first two have the same items, so only their names tell one rifle from two. The first must
  // become the default model and the second the one with the added Rifle.
  const former = ['Rifle', 'Two rifles', 'Bomb'].map((name) => ({
    name: `Fighter w/ ${name}`,
    items: name === 'Bomb' ? ['Rifle', 'Bomb'] : ['Rifle'],
    groups: [],
  }))
  const { modelMigrations } = kitMigrationsOf(former, now)
  expect(modelMigrations.map(({ asOption, mergePicks }) => asOption ?? mergePicks)).toEqual([
    true,
    'Rifle',
    'Bomb',
  ])
})

test('saved models from before a codex become today’s models with the same weapons, even if “Close combat weapon” has a new name', () => {
  const now = kit(
    ['Rifle', 'Hammer', 'Cannon', 'Knives and Fists'],
    {
      composition: ['2-4 Brother with Hammer models', '2-4 Brother with Rifle models'],
      loadout: [
        'Every Brother with Hammer is equipped with: 1 Hammer.',
        'Every Brother with Rifle is equipped with: 1 Rifle; 1 Knives and Fists.',
      ],
      wargear: [
        'Any number of Brother with Hammer models can have their Hammer replaced with 1 Cannon and 1 Knives and Fists.',
      ],
    },
    [4],
  )
  // Today's card has no Bolt pistol, yet the first model must still match the default of the Rifle
  // kind. In the third, "Close combat weapon" must be recognised as "Knives and Fists" to find the
  // combined option with the Cannon.
  const { modelMigrations } = kitMigrationsOf(
    [
      { name: 'Brother w/ rifle', items: ['Rifle', 'Bolt pistol', 'Close combat weapon'], groups: [] },
      { name: 'Brother w/ hammer', items: ['Hammer'], groups: [] },
      { name: 'Brother w/ cannon and CCW', items: ['Cannon', 'Close combat weapon'], groups: [] },
    ],
    now,
  )
  expect(modelMigrations.map(({ to, asOption, mergePicks }) => [to, asOption ?? mergePicks])).toEqual([
    ['Brother with Rifle', true],
    ['Brother with Hammer', true],
    ['Brother with Hammer', 'Cannon and Knives and Fists'],
  ])
})

test('a model that has another name on its card today is found by its weapon', () => {
  const now = kit(
    ['Rifle', 'Incinerator'],
    {
      composition: [
        '2-4 Kill Team Intercessor with Rifle models',
        '2 Deathwatch Intercessor with Incinerator models',
      ],
      loadout: [
        'Every Kill Team Intercessor with Rifle is equipped with: 1 Rifle.',
        'Every Deathwatch Intercessor with Incinerator is equipped with: 1 Incinerator.',
      ],
      wargear: [],
    },
    [4],
  )
  // By name this is closest to the first kind, with which it shares "Kill Team Intercessor". Its
  // only weapon belongs to the second, so the weapon must outweigh the name.
  const former = { name: 'Kill Team Intercessor w/ incinerator', items: ['Incinerator'], groups: [] }
  expect(kitMigrationsOf([former], now).modelMigrations).toMatchObject([
    { to: 'Deathwatch Intercessor with Incinerator', mergePicks: true },
  ])
})

test('a saved pick of “Close combat weapon” is dropped if today’s card has bare hands by default, so it can’t displace another weapon', () => {
  const now = kit(
    ['Pistol', 'Sword', 'Ceramite Fists'],
    {
      composition: ['1 Hero'],
      loadout: ['This model is equipped with: 1 Pistol; 1 Ceramite Fists.'],
      wargear: ['This model can have their Ceramite Fists replaced with 1 Sword.'],
    },
    [1],
  )
  // An entry pairs the name under which a pick was saved with the items that it stands for. The
  // two can differ, as in the next test.
  const hands: [string, string[]] = ['Close combat weapon', ['Close combat weapon']]
  const { optionMigrations } = kitMigrationsOf([{ name: 'Hero', items: ['Pistol'], groups: [[hands]] }], now)
  expect(optionMigrations).toEqual([{ from: ['Close combat weapon'], to: [] }])
})

test('a saved weapon that its model can no longer have is replaced by one with a similar name, unless other models of the unit still have the old weapon', () => {
  const now = kit(
    ['Rifle', 'Long-barrelled Rifle', 'Initiate Chainsword'],
    {
      composition: ['1 Sergeant', '4 Brothers'],
      loadout: [
        'The Sergeant is equipped with: 1 Rifle.',
        'Every Brother is equipped with: 1 Long-barrelled Rifle.',
      ],
      wargear: ['Any number of Sergeant models can have their Rifle replaced with 1 Initiate Chainsword.'],
    },
    [5],
  )
  const groups: [string, string[]][][] = [
    [
      ['Blade', ['Astartes chainsword']],
      ['Long gun', ['Long-barrelled Rifle']],
    ],
  ]
  const { optionMigrations } = kitMigrationsOf([{ name: 'Sergeant', items: [], groups }], now)
  // "Blade" is translated by its item, the Astartes chainsword. "Long gun" has no migration
  // because the Brothers still carry that rifle, although the Sergeant's own Rifle has a similar
  // name.
  expect(optionMigrations.map(({ from, to }) => [...from, to])).toEqual([['Blade', ['Initiate Chainsword']]])
})

/**
 * The third sentence gives up both weapons and so ties the other two into one choice of five sets:
 * Pistol and Axe, Flamer and Axe, Pistol and Fist, Claws, and Flamer and Fist.
 */
const pairs = [
  "This model's Pistol can be replaced with 1 Flamer.",
  "This model's Axe can be replaced with 1 Fist.",
  "This model's Pistol and Axe can be replaced with 1 Claws.",
]

// Rows hold the card's sentences, the former choices, further fields of the former model, the
// saved picks and the picks expected today. In the third row the Axe's choice comes first and
// takes the plain name "Claws", so the same item in place of the Pistol needs the key "Pistol:
// Claws".
test.each<[string, string[], string[][], object, Record<string, number>, object]>([
  [
    'in two choices that are now one',
    pairs,
    [
      ['Pistol', 'Flamer'],
      ['Axe', 'Fist'],
    ],
    {},
    { Flamer: 1, Fist: 1 },
    { 'Flamer and fist': 1 },
  ],
  [
    'as two items of one choice that are now a single option',
    pairs,
    [['Pistol', 'Flamer', 'Axe', 'Fist']],
    { pools: [0] },
    { Flamer: 1, Fist: 1 },
    { 'Flamer and fist': 1 },
  ],
  [
    'in place of the pistol, even if the card also offers it in place of the axe',
    [
      "This model's Axe can be replaced with one of the following: 1 Claws; 1 Fist.",
      "This model's Pistol can be replaced with one of the following: 1 Claws; 1 Flamer.",
    ],
    [
      ['Pistol', 'Flamer', 'Astartes Claws'],
      ['Axe', 'Fist'],
    ],
    {},
    { 'Astartes Claws': 1, Fist: 1 },
    { Fist: 1, 'Pistol: Claws': 1 },
  ],
  [
    'as a pair that now counts as two items',
    ['This model can be equipped with up to 2 Claws.'],
    [['2 Claws']],
    {},
    { '2 Claws': 1 },
    { Claws: 2 },
  ],
])(
  'a saved list keeps its weapons when a new card changes the choices: picked %s',
  (_, wargear, choices, more, picks, now) => {
    const card = kit(
      ['Pistol', 'Flamer', 'Axe', 'Fist', 'Claws'],
      { composition: ['1 Hero'], loadout: ['This model is equipped with: 1 Pistol; 1 Axe.'], wargear },
      [1],
    )
    // The number is only in the option's name: "2 Claws" is saved with the single item "Claws",
    // and must still count as two picks today.
    const groups = choices.map((names) =>
      names.map((name): [string, string[]] => [name, [name.replace('2 ', '')]]),
    )
    // The migrations are merged into the composition because clampComp gets nothing else that
    // links old names to new ones.
    const hero = { ...card, ...kitMigrationsOf([{ name: 'Hero', items: [], groups, ...more }], card) }
    expect(clampComp(hero, 1, { counts: { Hero: 1 }, weapons: { Hero: picks } }).weapons).toEqual({
      Hero: now,
    })
  },
)

test('“Astartes Claws” in a list from another tool become today’s “Claws”, even if the card offers these in place of either of two weapons', () => {
  const card = kit(
    ['Pistol', 'Axe', 'Claws'],
    {
      composition: ['1 Hero'],
      loadout: ['This model is equipped with: 1 Pistol; 1 Axe.'],
      wargear: ['Axe', 'Pistol'].map((own) => `This model's ${own} can be replaced with 1 Claws.`),
    },
    [1],
  )
  const groups: [string, string[]][][] = [['Pistol', 'Astartes Claws'].map((name) => [name, [name]])]
  const { optionMigrations } = kitMigrationsOf([{ name: 'Hero', items: [], groups }], card)
  // The sentence about the Axe is read first, so its option is plain "Claws". Both options are
  // expected as targets, beginning with the one from the Pistol's choice, where the saved pick
  // was.
  expect(optionMigrations.flatMap(({ to }) => to)).toEqual(['Pistol: Claws', 'Claws'])
})
