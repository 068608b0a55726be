/*
 * Checks the records that `wargearOptionsView` and `optionTabs` produce from small invented
 * datasheets. `viewOf` puts a composition on a card sold in sizes 5 and 10, and a test can
 * override any field of that card. Several tests share `squad`, whereas the others build a unit
 * with just the slots and limits they need. Many expectations use `toMatchObject`, which ignores
 * extra properties but still compares the length of arrays.
 */
import { expect, test } from 'vitest'
import type { Composition, Datasheet } from '@/w40k/data/records'
import { datasheet, group, model, option, unit, weapon } from '@/w40k/data/testing'
import { optionTabs, wargearOptionsView } from './view'

/**
 * Gives each size a price of ten points per model, so 5 models cost 50.
 */
const sizes = (...models: number[]) => models.map((n) => ({ models: n, points: n * 10 }))
/**
 * `more` is spread last, so its `pricing` replaces the default sizes. The `!` only quiets the type
 * checker: the result can still be undefined, and one test below expects that.
 */
const viewOf = (composition: Composition | undefined, more: Partial<Datasheet> = {}) =>
  wargearOptionsView(datasheet('Card', { composition, pricing: sizes(5, 10), ...more }))!

/**
 * All three model types of `squad` carry it, so it cancels out when their kits are compared.
 */
const pistol = weapon('Pistol')
/**
 * Troopers fill the unit around exactly one Sergeant and up to one Cannon model, or up to two from
 * 10 models.
 */
const squad = unit([
  model('Sergeant', [group('Arm', ['Sword', 'Axe'])], { min: 1, max: 1, fixedWeapons: [pistol] }),
  model('Trooper', [], { fill: true, fixedWeapons: [pistol, weapon('Rifle')] }),
  model('Trooper w/ Cannon', [], {
    min: 0,
    max: 1,
    sizeRules: [{ op: 'atLeast', models: 10, setMax: 2 }],
    fixedWeapons: [pistol, weapon('Cannon')],
  }),
])

test('each model type shows how many there can be, and a variant shows what it swaps', () => {
  const [sergeant, trooper, gunner] = viewOf(squad).models
  // `bySize` is empty because the bounds are 1 to 1 at both sizes.
  expect(sergeant).toMatchObject({ min: 1, max: 1, bySize: [], fill: false, optional: false })
  // At size 5 the Sergeant leaves room for 4 Troopers, or 3 with one Cannon model. At size 10 it
  // leaves 9, or 7 with two.
  expect(trooper).toMatchObject({
    fill: true,
    bySize: [
      { models: 5, min: 3, max: 4 },
      { models: 10, min: 7, max: 9 },
    ],
  })
  // Adding this model takes away one Trooper and changes no other count, hence `inPlaceOf`. Both
  // carry a Pistol, so only Rifle and Cannon remain in `fold`.
  expect(gunner).toMatchObject({
    optional: true,
    inPlaceOf: 'Trooper',
    fold: {
      removed: [{ name: 'Rifle', count: 1 }],
      added: [{ name: 'Cannon', count: 1, weapons: ['Cannon'] }],
    },
  })
})

test('a model type that only larger units can have shows their size', () => {
  // Sets the maximum to 0 below 10 models, so the type can't be fielded at size 5 and that size is
  // missing from `bySize`.
  const rules = [{ op: 'lessThan' as const, models: 10, setMax: 0 }]
  const large = model('Heavy', [], { min: 0, max: 1, sizeRules: rules, fixedWeapons: [pistol] })
  const view = viewOf(unit([model('Trooper', [], { fill: true, fixedWeapons: [pistol] }), large]))
  expect(view.models[1]?.bySize).toEqual([{ models: 10, min: 0, max: 1 }])
})

test('prices are shown with their choices, and wargear that no model carries is listed separately', () => {
  // The names are in lower case on purpose: "axe" must still match the option "Axe", and "banner"
  // must be shown as "Banner".
  const wargear = [
    { name: 'axe', points: 5 },
    { name: 'banner', points: 10 },
  ]
  const view = viewOf(squad, { wargear })
  // Sword comes first in its slot, so the Sergeant starts with it.
  expect(
    view.models[0]?.slots[0]?.choices.map(({ label, points, startsWith }) => [label, points, startsWith]),
  ).toEqual([
    ['Sword', undefined, 1],
    ['Axe', 5, 0],
  ])
  // The axe is absent because its price was already requested for the choice.
  expect(view.extras).toEqual([{ name: 'Banner', points: 10 }])
  // Without a composition there are no choices to claim a price, so both items are extras.
  expect(viewOf(undefined, { wargear })).toMatchObject({
    models: [],
    extras: [{ points: 5 }, { points: 10 }],
  })
})

test('a datasheet without choices has no wargear options', () => {
  // The only slot has a single option, so it counts as fixed kit.
  const alone = unit([model('Hero', [group('Arm', ['Sword'])], { fixedWeapons: [pistol] })], {
    singleModel: true,
  })
  expect(viewOf(alone)).toBeUndefined()
  // Here there is neither a composition nor priced wargear. With wargear alone, as in the test
  // above, there is still a view.
  expect(viewOf(undefined)).toBeUndefined()
})

test('weapons that a single model can carry in either of two slots share one note', () => {
  // Each cap names a single option of a single model, which is what lets it be read as "in either
  // slot, but not in both".
  const shared = (name: string) => ({ key: name, max: 1, options: [{ model: 'Hero', option: name }] })
  // Fist comes first so that neither arm starts with one of the limited weapons.
  const arm = (name: string, ...more: string[]) => group(name, ['Fist', ...more, 'Claw', 'Whip'])
  const hero = model('Hero', [arm('left arm'), arm('right arm', 'Shield')])
  const view = viewOf(unit([hero], { singleModel: true, sharedCaps: [shared('Claw'), shared('Whip')] }))
  const [left, right] = view.models[0]?.slots ?? []
  // `wholeSlot` is false because Claw and Whip are two of the left arm's three choices.
  expect(left?.pools).toEqual([
    { allowance: '', bySize: [], choices: ['Claw', 'Whip'], otherSlot: 'Right Arm', wholeSlot: false },
  ])
  // Seen from the right arm, the other slot is the left one. `oneSlot` keeps the raw name, unlike
  // the title-cased `otherSlot` of a pool.
  expect(right?.choices.find(({ label }) => label === 'Claw')?.shared).toMatchObject([
    { oneSlot: 'left arm', pooled: true },
  ])
})

test('a choice shows what it removes from other slots, and what it makes available there', () => {
  // The Hero starts with the Great axe, the first option of Main, so Side and Belt start empty
  // while Back starts with the Cape.
  const hero = model('Hero', [
    group('Main', [
      option('Great axe', { clearsGroups: ['Side', 'Belt'] }),
      option('Sword'),
      option('Wings', { clearsGroups: ['Back'] }),
    ]),
    group('Side', ['Pistol', 'Shield']),
    group('Back', ['Cape', 'Pack']),
    group('Belt', ['Orb'], { kind: 'optional' }),
  ])
  const [main, side, , belt] = viewOf(unit([hero], { singleModel: true })).models[0]?.slots ?? []
  for (const slot of [side, belt])
    expect(slot?.opensWith).toEqual({ slot: 'Main', choices: ['Sword', 'Wings'] })
  // Sword clears nothing, so Side becomes available with its first option. Belt is optional and
  // therefore adds nothing to `reopens`.
  expect(main?.choices[1]).toMatchObject({ alsoReplaces: [], reopens: [{ name: 'Pistol', count: 1 }] })
  // Back has starting kit, so Wings reports the lost Cape instead of listing options under
  // `rulesOut`.
  expect(main?.choices[2]?.alsoReplaces).toMatchObject([{ name: 'Cape' }])
  // Side and Belt have no starting kit to lose, and few enough options to be named.
  expect(main?.choices[0]?.rulesOut).toEqual(['Pistol or Shield', 'Orb'])
})

test('a limit that several choices of a slot share is shown once for all of them, with its number for each unit size', () => {
  // One cap counts Cannon and Flamer together, which makes it a pool of the slot.
  const heavy = {
    key: 'heavy',
    max: 1,
    options: [
      { model: 'Trooper', option: 'Cannon' },
      { model: 'Trooper', option: 'Flamer' },
    ],
  }
  const trooper = model('Trooper', [group('Arm', ['Rifle', 'Cannon', 'Flamer'])], { fill: true })
  const rules = [{ op: 'atLeast' as const, models: 10, setMax: 2 }]
  const slot = viewOf(unit([trooper], { sharedCaps: [{ ...heavy, sizeRules: rules }] })).models[0]?.slots[0]
  expect(slot?.pools).toMatchObject([
    { allowance: '1 in a unit of 5, 2 in a unit of 10', choices: ['Cannon', 'Flamer'] },
  ])
  // Cannon has no stricter limit of its own: its 1 and 2 equal the pool's numbers at both sizes.
  expect(slot?.choices[1]).toMatchObject({
    limitIsPool: true,
    limits: [
      { models: 5, max: 1 },
      { models: 10, max: 2 },
    ],
  })
})

test('a slot lists the unit sizes at which it can’t be filled completely', () => {
  const tokens = {
    key: 'tokens',
    max: 1,
    options: [{ model: 'Sergeant', option: 'Token' }],
    sizeRules: [{ op: 'atLeast' as const, models: 10, setMax: 2 }],
  }
  const sergeant = model('Sergeant', [group('Tokens', ['Token'], { kind: 'multi', max: 2 })], {
    min: 1,
    max: 1,
  })
  const view = viewOf(unit([sergeant, model('Trooper', [], { fill: true })], { sharedCaps: [tokens] }))
  // The slot holds 2 tokens, but the cap allows 1 at size 5. At size 10 the cap rises to 2, so
  // that size isn't listed.
  expect(view.models[0]?.slots[0]).toMatchObject({ max: 2, tighter: [{ models: 5, max: 1 }] })
})

test('a slot for several items shows which of them a model can take only once', () => {
  const drones = group('Drones', ['Gun', 'Shield'], { kind: 'multi', max: 2 })
  const [gun, shield] = drones.options
  // Only Gun gets an `optMax`, set on a copy of the group. Shield can be taken twice and must stay
  // out of the pool.
  const suit = model('Suit', [{ ...drones, options: [{ ...gun!, optMax: 1 }, shield!] }])
  const slot = viewOf(unit([suit], { singleModel: true })).models[0]?.slots[0]
  expect(slot?.pools).toEqual([{ allowance: '', bySize: [], choices: ['Gun'] }])
})

test('a unit priced by its make-up has a tab for each make-up', () => {
  // The larger make-up is listed first to show that the tabs are put in order of size.
  const view = viewOf(squad, {
    pricing: [
      { models: 10, points: 200, counts: { Sergeant: 1, Trooper: 9 } },
      { models: 5, points: 100, counts: { Sergeant: 1, Trooper: 4 } },
    ],
  })
  expect(optionTabs(view).map(({ label, points }) => `${label} ${points}`)).toEqual([
    '1+4 models 100',
    '1+9 models 200',
  ])
  // With plain prices there is one tab for each size, again smallest first although 10 is given
  // before 5.
  expect(optionTabs(viewOf(squad, { pricing: sizes(10, 5) })).map(({ label }) => label)).toEqual([
    '5 models',
    '10 models',
  ])
})
