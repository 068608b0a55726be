/*
 * Checks what the loadout helpers derive from a composition and a player's saved choices: name
 * keys, weapon counts and summary lines, rules and points from wargear, groups of identical
 * models, and unit sizes. The tests build small units with the data helpers, pass in counts by
 * model type and picks by option, and compare the whole result. Many cases describe the same item
 * in two places, as a fixed weapon and an option or as wargear and a rule, and expect it to be
 * listed or charged once.
 */
import { describe, expect, test } from 'vitest'
import { datasheet, group, model, option, unit, weapon } from '@/w40k/data/testing'
import { carriedCountFor, carriedWeaponCounts, defaultModelWeaponCounts } from './carriedWeapons'
import { modelLoadouts } from './instances'
import { wargearCost } from './kitCost'
import { abilityBearers, chosenWargearAbilities, wargearRowCoversAbility } from './kitRules'
import { carriedBaseKey, displayWeaponKey, foldModelName, weaponKey } from './nameKeys'
import { loadoutSummary } from './summary'
import { minimumLegalSize, modelsFielded, rosterShape, tierMakeupLabel, tierOrder } from './unitSizes'

test.each([
  ['➤ Bolt Rifle - Focused Fire', 'bolt rifle', 'bolt rifle focused fire', 'base:bolt rifle'],
  ['Bolt pistols', 'bolt pistol', 'bolt pistols', 'base:bolt pistols'],
  ['» The Storm & Shield', '» the storm & shield', 'storm and shield', 'base:storm and shield'],
  ['Power Fist – Sweep', 'power fist', 'power fist sweep', 'base:power fist'],
])(
  '%s has the right keys for counting, for display and for all its profiles',
  (name, counts, display, base) => {
    // The three keys aren't interchangeable. Only the counting key makes “pistols” singular, and
    // only it keeps “»”, “the” and “&” in the third row. Both the counting key and the base key
    // drop the profile after the dash, while the display key keeps it.
    expect([weaponKey(name), displayWeaponKey(name), carriedBaseKey(name)]).toEqual([counts, display, base])
  },
)

test('the key of a saved model name spells out “w/” and leaves out “[Legends]”', () => {
  expect(foldModelName('Sergeant w/Chainsword [Legends]')).toBe('sergeant with chainsword')
})

/**
 * Two profiles of one weapon: they share the base “Fist” and differ only after the dash.
 */
const fists = [weapon('➤ Fist - Punch', 'melee'), weapon('➤ Fist - Sweep', 'melee')]
/**
 * “Bolt rifle” is both a fixed weapon and the first option of the group, so picking it adds
 * nothing to what the model already carries.
 */
const squad = unit([
  model('Trooper', [group('Gun', ['Bolt rifle', 'plasma gun', '2 bolt pistols'])], {
    fill: true,
    fixedWeapons: [weapon('Bolt rifle'), ...fists],
  }),
])
const armed = {
  counts: { Trooper: 5 },
  weapons: { Trooper: { 'Bolt rifle': 1, 'plasma gun': 3, '2 bolt pistols': 1 } },
}

test('a weapon is listed once, even if it has several profiles or is also the first option of a group', () => {
  // Without fixed weapons, the pick of “Bolt rifle” disappears too, because it only restates one.
  // “2 bolt pistols” is picked once, so its 2 is part of the name and not a count.
  expect(loadoutSummary(squad, 5, armed)).toEqual(['2 Bolt Pistols', '3× Plasma Gun'])
  // The rifle shows 5, one for each Trooper, and not 5 + 1. Ranged lines come before melee ones,
  // which puts “Fist” last.
  expect(loadoutSummary(squad, 5, armed, true)).toEqual([
    '2 Bolt Pistols',
    '5× Bolt Rifle',
    '3× Plasma Gun',
    '5× Fist',
  ])
  // Either a profile name or the bare weapon name finds the count. The two profiles of the fist
  // give 5 together, not 10.
  const counts = carriedWeaponCounts(squad, armed, 5)
  expect([
    carriedCountFor(counts, 'Fist - Sweep'),
    carriedCountFor(counts, 'fist'),
    counts.get('plasma gun'),
  ]).toEqual([5, 5, 3])
})

test('gear is listed with the weapons, and a weapon that also has a rule is listed once', () => {
  const fixedAbilities = ['Icon (Aura)', 'Bone Shaper'].map((name) => ({ name, text: 'Heals.' }))
  const bearer = model('Bearer', [], { fill: true, fixedWeapons: [weapon('Bone shaper')], fixedAbilities })
  // “Bone Shaper” matches the fixed weapon despite the different capitals, so the ability adds no
  // second line. “Icon” loses its “(Aura)” ending.
  expect(loadoutSummary(unit([bearer]), 1, null, true)).toEqual(['Bone Shaper', 'Icon'])
})

test('a weapon whose name already contains a number is listed without a count', () => {
  const sponsons = option('Two bolters', { weapons: [weapon('Bolter')], weaponCounts: { bolter: 2 } })
  const tank = unit([model('Tank', [group('Sponsons', [sponsons])], { fill: true })])
  // The line shows the option's own name, without “2×” in front, while the count of carried
  // weapons below still finds both bolters.
  expect(loadoutSummary(tank, 1)).toEqual(['Two Bolters'])
  expect(carriedCountFor(carriedWeaponCounts(tank, null, 1), 'bolter')).toBe(2)
})

test('a default weapon that each model has twice counts as two', () => {
  const walker = unit([
    model(
      'Walker',
      [group('Arms', [option('claw', { weaponCounts: { claw: 2 } })], { kind: 'multi', defaults: ['claw'] })],
      {
        fill: true,
      },
    ),
  ])
  // The result is per model: 2 claws, not 2 × 3 = 6 for the unit.
  expect(defaultModelWeaponCounts(walker, 3).get('claw')).toBe(2)
})

describe('wargear that gives rules', () => {
  // This text describes a swap and not a rule. The test below expects the description from the
  // list of abilities instead.
  const icon = option('icon of wrath', { weapons: [], text: 'Each model in this unit may swap its gun.' })
  const medic = option('kit', { weapons: [], grantsAbility: ['Medic'] })
  const bearers = unit([
    model('Bearer', [group('Kit', [icon, medic], { kind: 'multi' })], {
      fill: true,
      fixedAbilities: [
        { name: 'Banner', text: 'While a friendly unit is within 6" of this model, it is brave.' },
      ],
    }),
  ])
  const taken = { counts: { Bearer: 2 }, weapons: { Bearer: { 'icon of wrath': 1, kit: 2 } } }
  // “(Aura)” follows the text, not the given name: “Rerolls.” loses the mark, while the Banner
  // gains it for its “within 6"” wording. Medic has no description in the list passed in, and the
  // result leaves it out.
  test('rules of wargear are listed with capitalised names, and auras are marked', () => {
    expect(
      chosenWargearAbilities({ composition: bearers, comp: taken, size: 2 }, [
        { name: 'Icon of Wrath (Aura)', description: ' Rerolls. ' },
      ]),
    ).toEqual([
      { name: 'Icon of Wrath', text: 'Rerolls.' },
      { name: 'Banner (Aura)', text: 'While a friendly unit is within 6" of this model, it is brave.' },
    ])
  })
  test('an ability is counted by the models whose wargear gives it', () => {
    const count = (name: string) => abilityBearers(bearers, taken, 2, name)
    // Both Bearers have the fixed Banner, one picked the icon, and both picked the kit, which
    // counts under the name of the rule it grants.
    expect([count('banner'), count('Icon of Wrath'), count('medic'), count('none')]).toEqual([2, 1, 2, 0])
  })
  // Wargear that nobody took still counts as covered, so it doesn't turn up among the abilities.
  // Only a grant from another choice, without the wargear itself, makes the result false.
  test.each([
    ['taken', ['storm shield'], [], true],
    ['not taken', [], [], true],
    ['given by another choice', [], ['storm shield'], false],
  ])('a wargear ability is shown either as wargear or as an ability: %s', (_, equipped, granted, covered) => {
    expect(
      wargearRowCoversAbility('Storm Shield', new Set(['storm shield']), new Set(equipped), new Set(granted)),
    ).toBe(covered)
  })
})

test('a weapon listed both as fixed and as an option costs points only for models that pick it; a fixed ability costs points for every model', () => {
  const type = model('T', [group('Gun', ['melta', 'flamer'])], {
    fill: true,
    fixedWeapons: [weapon('Melta')],
    fixedAbilities: [{ name: 'Icon', text: '' }],
  })
  const prices = [
    { name: 'MELTA', points: 5 },
    { name: 'icon', points: 10 },
  ]
  // One picked melta costs 5 and three fixed icons cost 3 × 10, which makes 35. The fixed meltas
  // add nothing. Prices match names whatever their capitals.
  expect(
    wargearCost(unit([type]), { counts: { T: 3 }, weapons: { T: { melta: 1, flamer: 2 } } }, prices),
  ).toBe(35)
})

test('models with the same weapons and gear are grouped', () => {
  const type = model('Trooper', [group('Gun', ['rifle', 'plasma'], {})], {
    fill: true,
    fixedWeapons: [weapon('rifle'), weapon('➤ Fist - Punch', 'melee'), weapon('➤ Fist - Throw', 'ranged')],
    fixedWeaponCounts: { fist: 2 },
  })
  const sheet = datasheet('s', { composition: unit([type]), pricing: [{ models: 5, points: 10 }] })
  const comp = { counts: { Trooper: 5 }, weapons: { Trooper: { rifle: 3, plasma: 2 } } }
  // The fist has a melee and a ranged profile, so it appears under both headings, each time with
  // the fixed count of 2.
  const fist = { melee: ['2× Fist'], gear: [], name: 'Trooper' }
  // Models that picked the rifle show it once, although it is fixed as well. Those with plasma
  // keep the fixed rifle.
  expect(modelLoadouts(sheet, { tierIndex: 0, comp }, 5)).toEqual([
    { ...fist, count: 3, ranged: ['2× Fist', 'Rifle'] },
    { ...fist, count: 2, ranged: ['2× Fist', 'Plasma', 'Rifle'] },
  ])
})

test('a piece of wargear and the rule that it gives are listed once', () => {
  const bare = (name: string, rule: string) => option(name, { weapons: [], grantsAbility: [rule] })
  const beamer = { ...weapon('Beamer'), keywords: ['Conversion'] }
  const rider = model('Rider', [
    group('Stone', [bare('2 Stone', 'Stone')]),
    group('Icon', [bare('Icon', 'Icon (Aura)')]),
    group('Gun', [option('Beamer', { weapons: [beamer], grantsAbility: ['Conversion'] })]),
    group('Crest', [bare('Crest', 'Deep Strike')]),
  ])
  const sheet = datasheet('s', { composition: unit([rider]), pricing: [{ models: 1, points: 10 }] })
  const comp = { counts: { Rider: 1 }, weapons: { Rider: { '2 Stone': 1, Icon: 1, Beamer: 1, Crest: 1 } } }
  // “2 Stone” covers the rule “Stone” despite its number, and “Icon” covers “Icon (Aura)”. The
  // Beamer is a weapon and its rule is already one of its keywords, so neither counts as gear.
  expect(modelLoadouts(sheet, { tierIndex: 0, comp }, 1)[0]?.gear).toEqual(['2 Stone', 'Icon', 'Crest'])
})

test('the size and make-up of a unit follow from its pricing tier', () => {
  const composition = unit([
    model('Leader', [], { min: 1 }),
    model('Trooper', [], { fill: true, min: 4 }),
    model('Drone', [], { beyondSize: true, max: 2 }),
  ])
  const tiers = [
    { models: 10, points: 200, counts: { Leader: 1, Trooper: 9, Drone: 0 } },
    { models: 5, points: 100 },
  ]
  const sheet = datasheet('s', { composition, pricing: tiers, alliedPricing: [{ models: 6, points: 1 }] })
  // The sizes come from the second own tier, the first allied tier, and no tier at all. Index 9
  // doesn't exist, so the size falls back to the minimums, 1 + 4 = 5.
  expect([rosterShape(sheet, 1).size, rosterShape(sheet, 0, true).size, rosterShape(sheet, 9).size]).toEqual([
    5, 6, 5,
  ])
  expect(rosterShape(undefined)).toMatchObject({ composition: null, size: 0 })
  // Drones with a count of 0 are left out of “1+9”. A tier without counts shows just its number of
  // models.
  expect([tierMakeupLabel(sheet, tiers[0]), tierMakeupLabel(sheet, tiers[1])]).toEqual(['1+9', '5'])
  // Tiers are sorted, here by size, only if one of them has counts. The second list has none and
  // keeps its order, although its dearer tier comes first.
  expect([tierOrder(tiers), tierOrder([{ points: 2 }, { points: 1 }])]).toEqual([
    [1, 0],
    [0, 1],
  ])
  // A unit with models has at least one, even if no minimum is set; only an empty composition
  // gives 0.
  expect([minimumLegalSize(unit([model('A')])), minimumLegalSize(unit([]))]).toEqual([1, 0])
  const fielded = {
    uid: 'u',
    unitId: 's',
    name: 's',
    tierIndex: 1,
    points: 0,
    comp: { counts: { Drone: 3 }, weapons: {} },
  }
  // Tier 1 has 5 models. The 3 saved Drones are capped at their maximum of 2 and added on top,
  // which makes 7.
  expect(modelsFielded(sheet, fielded)).toBe(7)
})
