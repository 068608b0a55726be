/*
 * Checks the path from a model's raw characteristics to what a datasheet prints: first how an
 * advantage changes them, then how profiles, type lines and rows of variants are derived, and last
 * which variants remain for a Legion or for an equipped unit. Small hand-made models stand in for
 * game data. Those passed to `withAdvantageStats` are frozen, so a change made in place would fail
 * instead of spoiling the comparison.
 */
import { expect, test } from 'vitest'
import type { HH3Characteristics, HH3Model, HH3StatMod } from '../data/records'
import { withAdvantageStats } from '../lists/statMods'
import { deepFreeze, group, model, unit } from '../testing/records'
import { deriveModelProfile, modelsAsEquipped, modelsForLegion, statRows, unitTypeLines } from './profiles'

/**
 * `Type` is written after the spread, so the third argument wins over a `Type` in the statline.
 */
const infantry = (name: string, statline: HH3Characteristics, type = 'Infantry') =>
  model(name, { statline: { ...statline, Type: type } })
const vehicle = (cells: HH3Characteristics): HH3Model => ({
  name: 'Tank',
  vehicle: { Type: 'Vehicle', ...cells },
})
const mod = (stat: string, more: Partial<HH3StatMod> = {}): HH3StatMod => ({ stat, ...more })

// With `max` 10 and `add` 1, 8 becomes 9, while 10 and 12 stay as they are. The same ceiling
// without `add` does pull 12 down to 10.
test.each<[string, HH3StatMod, string, string]>([
  ['raises up to its ceiling', mod('LD', { add: 1, max: 10 }), '8', '9'],
  ['doesn’t raise a value at the ceiling', mod('LD', { add: 1, max: 10 }), '10', '10'],
  ['doesn’t lower a value above the ceiling', mod('LD', { add: 1, max: 10 }), '12', '12'],
  ['lowers a value to the ceiling if it raises nothing', mod('LD', { max: 10 }), '12', '10'],
  ['doesn’t raise a dash', mod('LD', { add: 1 }), '-', '-'],
  ['sets even a dash', mod('LD', { set: '5+' }), '-', '5+'],
])('how an advantage changes a characteristic: it %s', (_, statMod, before, after) => {
  const models = deepFreeze([infantry('A', { LD: before })])
  const [changed] = withAdvantageStats(models, { name: 'X', statMods: [statMod] })
  expect(changed!.statline!.LD).toBe(after)
})

test('an advantage changes only the models in its scope, and adds no characteristic that they lack', () => {
  const models = deepFreeze([
    infantry('Trooper', { A: '1' }),
    {
      ...infantry('Sergeant', { A: '1' }, 'Infantry (Sergeant)'),
      variants: [{ label: 'Jump Pack', statline: { A: '3' } }],
    },
    vehicle({ HP: '5' }),
  ])
  // The last change names W, which none of the three models has, so it must leave no trace.
  const statMods = [mod('A', { scope: 'sergeant', add: 1 }), mod('HP', { scope: 'all', add: 2 }), mod('W')]
  const changed = withAdvantageStats(models, { name: 'X', statMods })
  // The Trooper is outside the scope of the first change and has no HP for the second, which
  // reaches every model.
  expect(changed[0]!.statline).toEqual(models[0]!.statline)
  // The change reaches the Sergeant's variant as well: 1 becomes 2 in his own row and 3 becomes 4
  // in that of the Jump Pack.
  expect(statRows([changed[1]!]).map(({ statline }) => statline.A)).toEqual(['2', '4'])
  expect(changed[2]!.vehicle).toEqual({ Type: 'Vehicle', HP: '7' })
  // `toBe` compares identity: without `statMods` the very same array comes back, not a copy.
  expect(withAdvantageStats(models, { name: 'X' })).toBe(models)
})

test('a Sergeant who already is a Champion gains one more Leadership as Master Sergeant', () => {
  // The change itself adds 1, so 8 becomes 9. The Champion who is a Sergeant gets to 10 through
  // the advantage's name and his type, and the mere Champion is out of scope and keeps 8.
  const statMods = [mod('LD', { scope: 'sergeant', add: 1 })]
  const types = ['Infantry (Sergeant)', 'Infantry (Champion, Sergeant)', 'Infantry (Champion)']
  const models = deepFreeze(types.map((type) => infantry(type, { LD: '8' }, type)))
  const changed = withAdvantageStats(models, { name: 'Master Sergeant', statMods })
  expect(changed.map(({ statline }) => statline?.LD)).toEqual(['9', '10', '8'])
})

test('a tank’s profile has armour and notes, a carriage’s also has its gun, and a titan’s has a table of its parts', () => {
  // The blank `Shields` still gets a chip, with a dash, and comes last as a key without a fixed
  // place. The dash in `Transport Capacity` makes the note fall back on `Transport`.
  expect(
    deriveModelProfile(
      vehicle({ HP: '5', 'Front Armour': '12', Shields: '', 'Transport Capacity': '-', Transport: '12' }),
    ),
  ).toEqual({
    type: 'Vehicle',
    chipRows: [
      {
        chips: [
          { label: 'FRONT', value: '12' },
          { label: 'HP', value: '5' },
          { label: 'SHIELDS', value: '-' },
        ],
      },
    ],
    notes: ['Transport capacity 12'],
  })
  // `Primary` is what turns the vehicle into a carriage here. The gun's "Not Specified" must not
  // become a note.
  const carriage = { ...vehicle({ Primary: '14' }), gun: { HP: '3', 'Access Points': 'Not Specified' } }
  expect(deriveModelProfile(carriage)).toMatchObject({
    chipRows: [{ label: 'CARRIAGE' }, { label: 'GUN' }],
    notes: [],
  })
  // Both parts share this text, yet the notes must have it once.
  const access = { 'Access Points': 'One at the rear' }
  const titan: HH3Model = {
    name: 'Titan',
    blocks: [
      { label: 'Head', cells: { Type: 'Titan', HP: '8', ...access } },
      { label: 'Legs', cells: { HP: '9', ...access } },
    ],
  }
  expect(deriveModelProfile(titan)).toMatchObject({
    type: 'Titan',
    chipRows: [],
    structures: [{ label: 'Head', cells: [{ label: 'HP', value: '8' }] }, { label: 'Legs' }],
    notes: ['One at the rear'],
  })
})

test('a type is listed once if all models share it, otherwise for each model; variants are listed below their model', () => {
  const [one, two] = [infantry('One', {}), infantry('Two', {})]
  // The gun has no type at all, so it neither adds a line nor keeps the other two from sharing
  // theirs.
  expect(unitTypeLines([one, two, { name: 'Gun' }])).toEqual([{ type: 'Infantry' }])
  expect(unitTypeLines([one, vehicle({})]).map(({ label }) => label)).toEqual(['One', 'Tank'])
  const variants = [{ label: 'Angry', statline: { A: '9' } }]
  // The tank has the same variants but no statline, so it yields no row, not even for them.
  expect(
    statRows([
      { ...one, variants },
      { ...vehicle({}), variants },
    ]).map(({ label }) => label),
  ).toEqual(['One', 'Angry'])
})

test('a datasheet lists every profile its Legion may take, a force only those its models use', () => {
  const packs = ['Jump Pack', { name: 'Raven Pack', legionGate: ['raven-guard'] }]
  const variants = ['Jump Pack', 'Raven Pack'].map((label) => ({ label, statline: { M: '12' } }))
  // Exactly two Troopers, so that a single Jump Pack below is worn by some but not by all.
  const squad = {
    ...unit('Squad', 'Troops'),
    models: [model('Trooper', { min: 2, max: 2, variants, weaponGroups: [group('Packs', packs)] })],
  }
  const labels = (models: readonly HH3Model[]) => statRows(models).map(({ label }) => label)
  expect(labels(modelsForLegion(squad, 'space-wolves'))).toEqual(['Trooper', 'Jump Pack'])
  expect(labels(modelsForLegion(squad, 'raven-guard'))).toHaveLength(3)
  expect(labels(modelsAsEquipped(squad, undefined))).toEqual(['Trooper'])
  // The key joins the model's name and the index of its weapon group. With one wearer out of two,
  // the Jump Pack keeps a row of its own instead of being merged into the Trooper's.
  const one = { choices: { 'Trooper#0': { 'Jump Pack': 1 } } }
  expect(labels(modelsAsEquipped(squad, one))).toEqual(['Trooper', 'Jump Pack'])
})
