/*
 * Exercises how wargear picks are offered, checked, priced, moved and listed, on small units built
 * in place. A configuration keys its choices by owner and group position, as in `Trooper#0`. From
 * it `offeredGroups` works out the open groups and their caps, `validateConfig` and
 * `unavailableOptionIssues` turn breaches into messages, `unitCost` prices the picks and
 * `configuredLoadout` lists the resulting kit. Groups affect one another through exchange slots,
 * shared caps and `zeroedBy`, so many expected numbers are counts of models left over. Where
 * messages are compared as a whole array, their order matters too.
 */
import { expect, test } from 'vitest'
import type { HH3Model, HH3OptionGroup, HH3Unit } from '../data/records'
import { TEST_PACK } from '../testing/pack'
import { deepFreeze, group, model, unit, weapon } from '../testing/records'
import { itemNamed } from './advantageKit'
import { validateConfig } from './configChecks'
import { exclusivePicks } from './exclusions'
import { unavailableOptionIssues } from './fillChecks'
import { gateAllows, type HH3OfferContext, modelCtx, nodeOpen, unitCtx } from './gates'
import { hh3GroupHidden } from './hiddenGroups'
import { configuredLoadout } from './loadout'
import { drawsOneOf, offeredGroups, optionHeadroom } from './offers'
import { setSubUnitCount } from './optionGroups'
import { chooseOne, dropLeftoverPick, leftoverPicks, withPicksInOpenGroups } from './picks'
import type { HH3CountsByName, HH3FillConfig } from './records'
import { unitCost, unitMinCost } from './unitCost'

/**
 * The fixed size of five is the 5 in the sums below, unless a test overrides it. `more` changes
 * the Trooper, while `fields` is spread last, so `models` given there replace the Trooper
 * altogether.
 */
const squad = (groups: HH3OptionGroup[], more: Partial<HH3Model> = {}, fields: Partial<HH3Unit> = {}) =>
  deepFreeze({
    ...unit('Squad', 'Troops'),
    models: [model('Trooper', { min: 5, max: 5, weaponGroups: groups, ...more })],
    ...fields,
  })

/** A configuration with these picks in the first model's first group, second group and so on. */
const picking = (...picks: HH3CountsByName[]): HH3FillConfig =>
  deepFreeze({ choices: Object.fromEntries(picks.map((counts, at) => [`Trooper#${at}`, counts])) })

/**
 * Gives undefined when the group isn't offered at all, which is how the tests tell a closed group
 * from one with a cap.
 */
const offerOf = (of: HH3Unit, config: HH3FillConfig | undefined, name: string, context?: HH3OfferContext) =>
  offeredGroups(of, config, context).find((offer) => offer.group.name === name)

test('a model can exchange its weapon in only one group, and not at all if a pick in another group takes the weapon away', () => {
  const exchange = { default: 'Bolter', exchangeSlot: 'bolter', max: 1 }
  const line = squad([
    group('Special', ['Bolter', 'Flamer'], { ...exchange, zeroedBy: ['Heavy blade'] }),
    group('Heavy', ['Bolter', 'Autocannon'], exchange),
    group('Blades', ['Heavy blade'], { max: 1 }),
  ])
  // Five models, less two with an Autocannon from the same slot and two whose Heavy blade takes
  // the bolter away, leave one for Special. A third blade leaves none, and the group then
  // disappears instead of having a cap of 0.
  expect(offerOf(line, picking({}, { Autocannon: 2 }, { 'Heavy blade': 2 }), 'Special')?.cap).toBe(1)
  expect(offerOf(line, picking({}, { Autocannon: 2 }, { 'Heavy blade': 3 }), 'Special')).toBeUndefined()
  expect(validateConfig(line, picking({ Flamer: 3 }, { Autocannon: 3 }))).toEqual([
    'Special: 6 picks across its lists, and its models may make 5',
  ])
  // These picks need 1 + 3 + 2 = 6 models out of five. The conflict is reported on Heavy although
  // only Special names the blade in `zeroedBy`, because the two lists share one exchange slot.
  expect(validateConfig(line, picking({ Flamer: 1 }, { Autocannon: 3 }, { 'Heavy blade': 2 }))).toEqual([
    'Heavy: cannot be taken alongside Heavy blade',
  ])
})

test('if two groups of options exclude each other, an untouched default in one doesn’t rule out the other', () => {
  // An entry in `zeroedBy` can name an option or a whole group, and a leading `Or: ` is ignored,
  // so `Or: Blades` means the Blades group.
  const pair = squad(
    [
      group('Guns', ['Bolter', 'Flamer'], { default: 'Bolter', zeroedBy: ['Or: Blades'] }),
      group('Blades', ['Sword', 'Axe'], { default: 'Sword', zeroedBy: ['Guns', 'Bolter'] }),
      group('Banners', ['Banner'], { zeroedBy: ['Bolter'] }),
    ],
    { min: 1, max: 1 },
  )
  // Banners is missing because the default Bolter closes it without being picked. Blades names the
  // Bolter too, but Guns and Blades exclude each other, and counting untouched defaults there
  // would close both from the start.
  expect(offeredGroups(pair, undefined).map((offer) => offer.group.name)).toEqual(['Guns', 'Blades'])
  expect(offerOf(pair, picking({}, { Axe: 1 }), 'Guns')).toBeUndefined()
  expect(validateConfig(pair, picking({ Flamer: 1 }, { Axe: 1 }))).toEqual([
    'Guns: cannot be taken alongside Blades',
    'Blades: cannot be taken alongside Guns or Bolter',
  ])
})

test('if two models can take a sword, only a model’s own sword rules out its shield', () => {
  const blade = group('Blades', ['Sword'], { max: 1 })
  const shield = group('Shields', ['Shield'], { zeroedBy: ['Sword', 'Lance'] })
  const pair = deepFreeze({
    ...unit('Pair', 'Troops'),
    models: [
      model('Knight', { weaponGroups: [blade, shield] }),
      model('Squire', { weaponGroups: [{ ...blade }, group('Lances', ['Lance'])] }),
    ],
  })
  const [, own] = pair.models[0]!.weaponGroups!
  const closing = (choices: HH3FillConfig['choices']) => exclusivePicks(pair, { choices }, own!.zeroedBy, own)
  // The Knight can take a Sword itself, so the Squire's Sword counts 0 against its shield. No list
  // of the Knight has a Lance, so that name can only mean another model's, and the Squire's Lance
  // counts 1.
  expect(closing({ 'Squire#0': { Sword: 1 } })).toBe(0)
  expect(closing({ 'Knight#0': { Sword: 1 } })).toBe(1)
  expect(closing({ 'Squire#1': { Lance: 1 } })).toBe(1)
})

test('a pick in another group closes an option for one model, or for all if every model has that pick', () => {
  const line = squad([
    group('Pistols', [{ name: 'Plasma pistol', zeroedBy: ['Heavy blade', 'Shields'] }], { max: 1 }),
    group('Blades', ['Heavy blade'], { max: 1 }),
    group('For the unit', [{ name: 'Shields', points: 2, perModel: true }], { max: 1 }),
  ])
  const issues = (...picks: HH3CountsByName[]) => validateConfig(line, picking(...picks))
  // Four pistols and one blade fit on five different models. A fifth pistol would have to go to
  // the model with the blade.
  expect(issues({ 'Plasma pistol': 4 }, { 'Heavy blade': 1 })).toEqual([])
  expect(issues({ 'Plasma pistol': 5 }, { 'Heavy blade': 1 })).toEqual(['Plasma pistol: at most 4'])
  // Shields is marked `perModel`, so a single pick covers all five models and leaves none for even
  // one pistol.
  expect(issues({ 'Plasma pistol': 1 }, {}, { Shields: 1 })).toEqual([
    'Plasma pistol: cannot be taken alongside Shields',
  ])
})

test('models without a pick keep the default weapon, unless another item replaces it or the whole unit has exchanged it', () => {
  const swap = { name: 'Shields for pistols', perModel: true as const }
  const slot = { exchangeSlot: 'pistol', max: 1 }
  const pistol = { name: 'Pistol', zeroedBy: [swap.name] }
  const line = squad([
    group('Pistols', [pistol, 'Flamer'], { ...slot, default: 'Pistol', zeroedBy: ['Heavy axe'] }),
    group('Pistols (Shields)', ['Shield'], { ...slot, default: 'Shield', requiresOption: swap.name }),
    group('Both hands', ['Heavy axe'], { max: 1 }),
    group('For the unit', [swap], { max: 1 }),
  ])
  const kept = (...picks: HH3CountsByName[]) => offerOf(line, picking(...picks), 'Pistols')?.kept
  // Of five models, one has the Flamer and two have the Heavy axe, so 5 - 1 - 2 = 2 keep the
  // default.
  expect(kept({ Flamer: 1 }, {}, { 'Heavy axe': 2 })).toEqual({ name: 'Pistol', count: 2 })
  // The swap rules out the Pistol and opens the second list of the same slot. The offer for
  // Pistols then reports that list's default as kept, by the 5 - 2 = 3 models without an axe.
  expect(kept({}, {}, { 'Heavy axe': 2 }, { [swap.name]: 1 })).toEqual({ name: 'Shield', count: 3 })
})

// The bar sits on the option in the first row and on the whole group in the second, where the two
// gun lists also exclude each other. Both must lead to the same moves.
test.each([
  ['it', [{ name: 'Shield', zeroedBy: ['Heavy'] }, 'Claw'], {}, {}],
  [
    'its whole list',
    ['Shield', 'Claw'],
    { zeroedBy: ['Armour', 'For the gun (Heavy)'] },
    { zeroedBy: ['For the gun:'] },
  ],
])(
  'if other armour bars %s, the shield moves to the list that the model then has for it, and back again',
  (_, options, usual, other) => {
    const officer = squad(
      [
        group('Armour', ['Light', 'Heavy'], { max: 1, default: 'Light' }),
        group('For the gun:', options, { max: 1, ...usual }),
        group('For the gun (Heavy)', [{ name: 'Shield', points: 5 }], {
          max: 1,
          requiresOption: 'Heavy',
          ...other,
        }),
      ],
      { min: 1, max: 1 },
    )
    const light = picking({}, { Shield: 1 }, {})
    // The picks are rearranged after the change of armour, since the armour decides which gun list
    // is open. The emptied lists stay behind as empty records.
    const heavy = withPicksInOpenGroups(officer, chooseOne(light, 'Trooper#0', 'Heavy'))
    expect(heavy).toEqual(picking({ Heavy: 1 }, {}, { Shield: 1 }))
    // Without a name, `chooseOne` clears the Armour pick, and the model is back in its default
    // Light. Light isn't recorded as a pick, which matters in the second row, where the first gun
    // list is closed by picks from Armour.
    expect(withPicksInOpenGroups(officer, chooseOne(heavy, 'Trooper#0'))).toEqual(light)
  },
)

test('a pick can allow several picks in another group', () => {
  const crew = squad([
    group('Guns', ['Twin gun'], { max: 1 }),
    group('Shells', ['Flare'], { max: 5, capFromPicks: { 'Twin gun': 2 } }),
  ])
  expect(offerOf(crew, undefined, 'Shells')).toBeUndefined()
  // Each gun allows two shells, so three guns give a cap of 3 * 2 = 6. With no gun the cap is 0,
  // and the group isn't offered.
  expect(offerOf(crew, picking({ 'Twin gun': 3 }), 'Shells')?.cap).toBe(6)
  expect(validateConfig(crew, picking({}, { Flare: 1 }))).toContain('Shells: needs Twin gun picked first')
})

test('options that share a cap can’t exceed it together', () => {
  const shared = { capKey: 'Special weapons#1', capPer: 5 }
  const guns = ['Flamer', 'Meltagun'].map((name) => group(name, [{ name, ...shared }], { max: 1 }))
  // One special weapon per full five models gives twelve models 2 of them; the remaining two
  // models earn nothing.
  const line = squad(guns, { min: 12, max: 12 })
  const config = picking({ Flamer: 2 }, { Meltagun: 1 })
  const melta = offeredGroups(line, config)[1]!
  // Two Flamers and a Meltagun are already one over the shared cap, yet the headroom is 0 and not
  // negative. In the message below, the `#1` of the cap's key is left out.
  expect(optionHeadroom(line, config, melta, 'Meltagun')).toBe(0)
  expect(validateConfig(line, config)).toEqual(['Special weapons: at most 2 per unit (per 5 models)'])
  const offer = { group: guns[0]!, choosable: guns[0]!.options, bearers: 1 }
  // One bearer with one pick makes a plain choice of one. That no longer holds once two Flamers
  // are picked, or if the group allows two picks for a model.
  expect([drawsOneOf(offer), drawsOneOf(offer, { Flamer: 2 })]).toEqual([true, false])
  expect(drawsOneOf({ ...offer, group: { ...offer.group, max: 2 } })).toBe(false)
  const options = ['Flamer', 'Meltagun'].map((name) => ({ name, ...shared }))
  const both = squad([group('Guns', options, { max: 1 })], { min: 12, max: 12 })
  // Within a single list, the shared cap limits the list itself: 2, not the 12 that one pick per
  // model would give.
  expect(offerOf(both, undefined, 'Guns')?.cap).toBe(2)
})

test('options are offered only to the legions, armouries and model types that they name', () => {
  const gated = { legionGate: ['iron-hands'], panoplyGate: ['iron-hands'] }
  // The legion and the armoury are alternatives: a match with either opens the option, and an
  // empty context matches neither. `gateAllows` is given just a legion here, so an armoury can't
  // help.
  expect(nodeOpen(gated, {})).toBe(false)
  expect(nodeOpen(gated, { legion: 'iron-hands' })).toBe(true)
  expect(nodeOpen(gated, { legion: 'blackshields', panoply: 'iron-hands' })).toBe(true)
  expect(gateAllows(gated, 'blackshields')).toBe(false)
  const heavy = { subTypeGate: ['Heavy'], modelTypeGate: ['Infantry'] }
  const foot = model('Foot')
  // With no model in the context, the type gates don't close anything.
  expect(nodeOpen(heavy, {})).toBe(true)
  expect(nodeOpen(heavy, modelCtx({}, foot))).toBe(false)
  const rider = model('Rider', {}, 'Cavalry (Heavy)')
  expect(nodeOpen(heavy, modelCtx({}, rider))).toBe(false)
  // For a unit, different models can meet the two gates: Rider brings Heavy and Foot brings
  // Infantry, though neither passes alone.
  expect(nodeOpen(heavy, unitCtx({}, [foot, rider]))).toBe(true)
})

test('a model of the Shattered Legions has wargear from only one armoury, while others in its unit may use another', () => {
  // `panoplyGate` names the armouries that have the item. One with two names, such as the Old axe,
  // suits a model that uses either.
  const of = (name: string, ...panoplyGate: string[]) => ({
    name,
    legionGate: ['shattered-legions'],
    panoplyGate,
  })
  const line = squad([
    group('Guns', ['Bolter', of('Shrapnel bolter', 'iron-warriors')], { max: 1, default: 'Bolter' }),
    group('Pistols', [of('Inferno pistol', 'blood-angels'), of('Shrapnel pistol', 'iron-warriors')], {
      max: 1,
    }),
    group('Blades', [of('Old axe', 'blood-angels', 'iron-warriors'), 'Sword'], { max: 1 }),
  ])
  const context = { legion: 'shattered-legions', survivors: ['blood-angels', 'iron-warriors'] }
  const offered = (...picks: HH3CountsByName[]) =>
    offeredGroups(line, picking(...picks), context).flatMap(({ choosable }) =>
      choosable.map(({ name }) => name),
    )
  // The default Bolter isn't among the choosable options, so the first name is the Shrapnel
  // bolter.
  const [gun, inferno, ...others] = offered()
  expect([gun, inferno, others]).toEqual([
    'Shrapnel bolter',
    'Inferno pistol',
    ['Shrapnel pistol', 'Old axe', 'Sword'],
  ])
  // Four Shrapnel bolters leave one model free to use the other armoury. Five tie every model to
  // `iron-warriors`, which removes the Inferno pistol but not the Old axe, since both armouries
  // have that.
  expect(offered({ 'Shrapnel bolter': 4 })).toContain(inferno)
  expect(offered({ 'Shrapnel bolter': 5 })).toEqual([gun, ...others])
  const issues = (...picks: HH3CountsByName[]) => unavailableOptionIssues(line, picking(...picks), context)
  expect(
    issues({ 'Shrapnel bolter': 4 }, { 'Shrapnel pistol': 4, 'Inferno pistol': 1 }, { 'Old axe': 5 }),
  ).toEqual([])
  // Only 5 - 4 = 1 model can still use the other armoury. When none can, as in the next case, the
  // message names the conflicting pick instead of a limit of 0.
  expect(issues({ 'Shrapnel bolter': 4 }, { 'Inferno pistol': 3 })).toEqual([
    'Squad: Inferno pistol: at most 1',
  ])
  expect(issues({ 'Shrapnel bolter': 5 }, { 'Inferno pistol': 1 })).toEqual([
    'Squad: Inferno pistol: cannot be taken alongside Shrapnel bolter',
  ])
})

test('an option without the oath that it needs is reported once per unit, and is removed from all its groups at once', () => {
  const oathGate = 'Old Arms'
  const arms = [group('Hand #1', ['Axe'], { oathGate }), group('Hand #2', ['Axe', 'Saw'], { oathGate })]
  const line = squad(arms)
  const config = picking({ Axe: 1 }, { Axe: 1 })
  const issues = (taken: HH3FillConfig) => unavailableOptionIssues(line, taken, {})
  expect(issues(config)).toEqual([`${line.name}: Axe needs the Old Arms Oath of Moment sworn`])
  expect(issues(picking({ Axe: 1 }, { Saw: 1 }))).toEqual([
    `${line.name}: Axe, Saw need the Old Arms Oath of Moment sworn`,
  ])
  // An empty map means that nothing is offered, so the Axe is left over in both groups. It comes
  // back as a single entry, and dropping that must empty both, or the second Axe would stay
  // behind.
  const [left, ...others] = leftoverPicks(line, config, { options: new Map(), upgrades: [] })
  expect([left?.owner, others]).toEqual(['Trooper', []])
  expect(dropLeftoverPick(config, left!)).toEqual(picking({}, {}))
})

// Capitals and outer spaces in the name don't matter, as the first row shows. The name alone isn't
// enough for `Choose one`, which stays visible with just Clone in it, while a legion gate keeps
// even a group with an always hidden name visible.
test.each([
  ['all the listed options', group(' Choose One ', ['Clone', 'Aberrant', 'Other']), true],
  ['one of them', group('Choose one', ['Clone']), false],
  ['a name that is always hidden', group('Prosperine Arcana', []), true],
  ['a legion’s own', group('Prosperine Arcana', [], { legionGate: ['thousand-sons'] }), false],
])(
  'whether an option group is hidden depends on its name, its options and its legion: %s',
  (_, hidden, answer) => {
    expect(hh3GroupHidden(hidden)).toBe(answer)
  },
)

test('a configuration that breaks every limit reports each of them', () => {
  const line = squad(
    [group('Guns', [{ name: 'Flamer', max: 1, unitMax: 2 }, 'Bolter'], { max: 1, unitMax: 6 })],
    { max: 10 },
    { subUnits: [{ name: 'Gun', max: 1, models: [model('Gunner')] }] },
  )
  // Every plain object inherits a `constructor`, so this upgrade checks that names are looked up
  // among the unit's own upgrades and not on a prototype.
  const config = deepFreeze({
    modelCounts: { Trooper: 11 },
    choices: { 'Trooper#0': { Flamer: 12, Bolter: -1, Spoon: 2 }, 'Nobody#0': { Spoon: 1 } },
    upgrades: { constructor: true as const },
    subCounts: { Gun: 2, Horse: 1 },
  })
  // Flamers are limited by the 11 models configured, not the 10 allowed, and separately by their
  // unit limit. The 12 picks are the Flamers alone: the negative Bolter and the unknown Spoon
  // don't count towards the cap. Picks for `Nobody#0` give no message.
  expect(validateConfig(line, config)).toEqual([
    'Trooper: at most 10 allowed',
    'Flamer: at most 11 (1 per model)',
    'Flamer: at most 2 per unit',
    'Guns: negative count for Bolter',
    'Guns: unknown option Spoon',
    'Guns: 12 picks exceed the cap of 6',
    'unknown upgrade constructor',
    'unknown sub-unit Horse',
    'Gun: at most 1 allowed',
  ])
})

test('a model’s options are offered and charged only while the unit includes that model', () => {
  const arms = group('Arms', [{ name: 'Thruster', points: 10 }])
  const led = squad([], {}, { models: [model('Trooper'), model('Leader', { min: 0, weaponGroups: [arms] })] })
  const seen = (Leader: number) => {
    const config = { modelCounts: { Leader }, choices: { 'Leader#0': { Thruster: 1 } } }
    const offers = offeredGroups(led, config)
    const options = new Map(offers.map(({ key, choosable }) => [key, choosable]))
    const left = leftoverPicks(led, config, { options, upgrades: [] }).map(({ name }) => name)
    return [offers.length, unitCost(led, config), left, validateConfig(led, config)]
  }
  // The pick stays in the configuration in both runs. Without a Leader it costs nothing and is
  // reported as left over, but validation doesn't object to it.
  expect([seen(1), seen(0)]).toEqual([
    [1, 110, [], []],
    [0, 100, ['Thruster'], []],
  ])
})

test('a price per model is charged for every model, including those of sub-units', () => {
  const crew = squad(
    [group('Packs', [{ name: 'Jump pack', points: 3, perModel: true }])],
    { min: 4, max: 4, points: 10 },
    { points: 20, subUnits: [{ name: 'Gun', min: 1, max: 1, points: 7, models: [model('Gunner')] }] },
  )
  // The gun's 7 points count although nobody chose it, because its minimum is 1.
  const base = 20 + 4 * 10 + 7
  expect(unitCost(crew)).toBe(base)
  // Two picks for each of five models, the Gunner included, make 10 charges of 3 points.
  expect(unitCost(crew, picking({ 'Jump pack': 2 }))).toBe(base + 10 * 3)
})

test('the minimum cost of a ten-model unit counts one model of each kind and fills up with the first kind', () => {
  const pool = squad(
    [],
    {},
    {
      models: [
        model('Lead', { min: 1, max: 10, points: 10 }),
        model('Other', { min: 1, max: 10, points: 3 }),
      ],
      modelPools: [{ models: ['Lead', 'Other'], min: 10 }],
    },
  )
  // The unit itself costs 100. The two minimums cover two of the ten models, and Lead makes up the
  // other eight, so there are nine at 10 points and one Other at 3.
  expect(unitMinCost(pool)).toBe(100 + 9 * 10 + 3)
  expect(unitCost(pool)).toBe(unitMinCost(pool))
})

/**
 * Flattens each block to its model's name and its items. An item without a count appears as a bare
 * name, so the tests also pin down when a number is shown.
 */
const lines = (of: HH3Unit, config?: HH3FillConfig, context?: HH3OfferContext) =>
  configuredLoadout(of, config, context).map(({ model: name, lines: all }) => [
    name,
    ...all.map((line) => (line.count === undefined ? line.name : `${line.count} ${line.name}`)),
  ])

test('exchanged weapons are taken off the count of the original ones', () => {
  const line = squad([group('May exchange bolter for:', ['Bolter', 'Flamer'], { default: 'Bolter' })], {
    fixedWeapons: [weapon('bolter'), weapon('Grenades')],
  })
  expect(lines(line)).toEqual([['Trooper', 'bolter', 'Grenades']])
  // The default Bolter and the fixed bolter are the same weapon whatever the capitals, so it is
  // listed once. Two Flamers leave 5 - 2 = 3 of it, and five remove its line.
  expect(lines(line, picking({ Flamer: 2 }))).toEqual([['Trooper', '3 bolter', 'Grenades', '2 Flamer']])
  expect(lines(line, picking({ Flamer: 5 }))).toEqual([['Trooper', 'Grenades', '5 Flamer']])
})

test('defaults and printed kit are listed until something replaces them', () => {
  const line = squad(
    [
      group('Pistols', ['Bolt pistol', 'Hand flamer'], { default: 'Bolt pistol', kind: 'one' }),
      group('Tools', ['Spade', 'Saw'], { printedKit: { items: { Spade: 1 } } }),
      group('Never', ['Spoon'], { max: 0 }),
    ],
    {},
    { upgrades: [{ name: 'Vox', fixed: true }] },
  )
  expect(lines(line)).toEqual([
    ['Trooper', 'Bolt pistol', '5 Spade'],
    ['Upgrades', 'Vox'],
  ])
  // A default gives way model by model, so one Hand flamer leaves four Bolt pistols. Printed kit
  // goes as a whole: a single Saw removes all five Spades. The Spoon isn't listed, since its group
  // has a maximum of 0.
  expect(lines(line, picking({ 'Hand flamer': 1 }, { Saw: 1 }, { Spoon: 1 }))).toEqual([
    ['Trooper', '1 Hand flamer', '4 Bolt pistol', '1 Saw'],
    ['Upgrades', 'Vox'],
  ])
})

test('wargear without a profile shows its rules text, on a model and on the whole unit', () => {
  const shield = { ...weapon('Shield'), modes: [], wargearText: 'It saves.' }
  const upgrades = [{ name: 'Shield', fixed: true as const, weapon: shield }]
  const texts = configuredLoadout(squad([], { fixedWeapons: [shield] }, { upgrades }), undefined)
  // One text comes from the Trooper's block and the other from the unit's upgrades.
  expect(texts.flatMap((block) => block.lines.map((line) => line.wargearText))).toEqual([
    'It saves.',
    'It saves.',
  ])
})

test('what a sub-unit exchanges is listed with the model that carries it', () => {
  const crew = squad(
    [],
    { min: 1, max: 1 },
    {
      subUnits: [
        {
          name: 'Crew',
          min: 1,
          max: 1,
          models: [
            model('Gunner', {
              min: 4,
              max: 4,
              fixedWeapons: [weapon('Bolter')],
              weaponGroups: [group('Guns', ['Bolter', 'Flamer'], { default: 'Bolter' })],
            }),
          ],
          upgrades: [{ name: 'Arms', group: group('Arms', ['Bolter', 'Axe'], { default: 'Bolter' }) }],
        },
      ],
    },
  )
  const choices = { '@sub:Crew/Gunner#0': { Flamer: 1 }, '@sub:Crew/@upgrade:Arms#0': { Axe: 1 } }
  // Both exchanges draw on the same four Bolters, so 4 - 1 - 1 = 2 remain. The Axe is listed under
  // Gunner, not in a block of upgrades.
  expect(lines(crew, { choices })).toEqual([['Trooper'], ['Gunner', '2 Bolter', 'Axe', '1 Flamer']])
})

test('two exchange lists of a sub-unit together replace no more weapons than its models carry', () => {
  const guns = { exchangeSlot: 'Bolter', default: 'Bolter' }
  const lists = [
    group('Guns', ['Bolter', 'Flamer'], guns),
    group('Old guns', ['Musket'], { exchangeSlot: 'Bolter' }),
  ]
  const gunner = model('Gunner', { min: 2, max: 2, weaponGroups: lists })
  const crew = squad([], {}, { subUnits: [{ name: 'Crew', min: 1, max: 2, models: [gunner] }] })
  const armed = (Flamer: number, Musket: number) => ({
    subCounts: { Crew: 2 },
    choices: { '@sub:Crew/Gunner#0': { Flamer }, '@sub:Crew/Gunner#1': { Musket } },
  })
  // Two Crews of two Gunners carry four Bolters, so 3 + 1 exchanges fit and 4 + 1 don't.
  expect(validateConfig(crew, armed(3, 1))).toEqual([])
  expect(validateConfig(crew, armed(4, 1))).not.toEqual([])
  // One Crew has two Bolters for the four exchanges picked. The first list is emptied and the
  // second keeps both its Muskets, instead of each losing one.
  expect(setSubUnitCount(crew, armed(2, 2), 'Crew', 1).choices).toEqual({
    '@sub:Crew/Gunner#0': {},
    '@sub:Crew/Gunner#1': { Musket: 2 },
  })
})

test('an item is found by its name, preferably one that has a profile', () => {
  const data = {
    ...TEST_PACK,
    factions: [
      {
        id: 'a',
        name: 'A',
        units: [
          squad([
            group('Kit', [
              { name: 'Power  Axe', wargearText: 'An axe.' },
              { name: 'Vox', wargearText: 'Talks.' },
            ]),
          ]),
          squad([], { fixedWeapons: [weapon('power axe')] }),
        ],
      },
    ],
  }
  // The option with two spaces in its name comes first and matches too, but it has only a text, so
  // the weapon from the second unit wins. Capitals and repeated spaces are ignored.
  expect(itemNamed(data, 'POWER axe')?.weapon?.name).toBe('power axe')
  expect(itemNamed(data, 'vox')).toEqual({ wargearText: 'Talks.' })
  // A name that objects inherit must not count as an item.
  expect(itemNamed(data, 'constructor')).toBeUndefined()
})
