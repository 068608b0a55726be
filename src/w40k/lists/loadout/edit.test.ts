/*
 * Checks how an edit to one count or weapon spreads to the rest of a unit: the fill type takes up
 * or gives up places, team partners move together, and weapons are swapped so that models stay
 * armed. The units are small ones from the testing helpers, with just the limits that a case
 * needs. The last cases cover single models and pricing tiers.
 */
import { describe, expect, test } from 'vitest'
import { group, model, option, unit } from '@/w40k/data/testing'
import type { UnitComp } from '../records'
import { clampComp } from './clamp'
import { defaultComp } from './defaults'
import {
  applyModelFloors,
  compositionAtTier,
  instSharedRoom,
  modelCountRange,
  setCount,
  setWeaponCount,
} from './edit'

/**
 * The boltgun comes first and has no limit, so it is the default that models fall back to; the
 * other two are limited to one for the unit.
 */
const guns = group('Gun', ['boltgun', option('plasma', { optMax: 1 }), option('melta', { optMax: 1 })])

describe('changing the number of models of a type', () => {
  const squad = unit([
    model('Sergeant', [], { min: 1, max: 1 }),
    model('Heavy', [group('Gun', ['cannon', 'missile'])], { max: 1 }),
    model('Trooper', [guns], { fill: true }),
  ])
  // Heavy has a max of 1, so 5 is cut to 1. Its weapon is the cannon because nobody carries one
  // yet and a tie goes to the first option.
  test.each([1, 5])('asking for %i heavy gunners adds the one that is allowed, with a weapon', (n) => {
    const comp = setCount({ composition: squad, size: 10, comp: defaultComp(squad, 10) }, 'Heavy', n)
    expect(comp.counts).toEqual({ Sergeant: 1, Heavy: 1, Trooper: 8 })
    expect(comp.weapons.Heavy).toEqual({ cannon: 1 })
  })
  test('the number of models can’t be set for the type that fills up the unit', () => {
    const comp = defaultComp(squad, 10)
    // toBe checks that the very same object comes back, not an equal copy.
    expect(setCount({ composition: squad, size: 10, comp: comp }, 'Trooper', 3)).toBe(comp)
  })
  test('a weapons team needs room for both of its models', () => {
    const team = unit([
      model('Sergeant', [], { min: 1, max: 1 }),
      model('Gunner'),
      model('Loader', [], { team: 'Gunner' }),
      model('Trooper', [], { fill: true }),
    ])
    // The Sergeant leaves 9 places, which hold 4 pairs, and the odd place goes to a Trooper.
    const { counts } = setCount({ composition: team, size: 10, comp: defaultComp(team, 10) }, 'Loader', 9)
    expect(counts).toEqual({ Sergeant: 1, Gunner: 4, Loader: 4, Trooper: 1 })
    // Only one place is left, too few for another gunner and loader.
    const full = { composition: team, size: 10, comp: { counts, weapons: {} } }
    expect(modelCountRange(full, team.models[2]!).max).toBe(4)
  })
  test('both models of a weapons team count against a cap that they share', () => {
    const models = ['Scout', 'Gunner', 'Loader']
    const squad = unit(
      [
        model('Scout', [], { max: 2 }),
        model('Gunner', [], { max: 1 }),
        model('Loader', [], { max: 1, team: 'Gunner' }),
        model('Trooper', [], { fill: true }),
      ],
      { sharedCaps: [{ key: 'special', max: 3, models }] },
    )
    // The cap of 3 less 1 Scout leaves 2, enough for one pair; less 2 Scouts it leaves 1, which is
    // too few.
    const offered = (Scout: number) =>
      modelCountRange(
        { composition: squad, size: 10, comp: { counts: { Scout }, weapons: {} } },
        squad.models[2]!,
      ).max
    expect([offered(1), offered(2)]).toEqual([1, 0])
  })
  test('added models get the most common weapon, and when models leave, the rarer one is removed first', () => {
    const type = unit([model('A', [group('Gun', ['a', 'b'])]), model('B', [], { fill: true })])
    const comp = { counts: { A: 6, B: 4 }, weapons: { A: { a: 3, b: 3 } } }
    // The tie at 3 makes a the primary weapon, so it gains the 2 new models; b is taken from first
    // on the way down.
    expect(setCount({ composition: type, size: 10, comp: comp }, 'A', 8).weapons.A).toEqual({ a: 5, b: 3 })
    expect(setCount({ composition: type, size: 10, comp: comp }, 'A', 4).weapons.A).toEqual({ a: 3, b: 1 })
  })
  test('models that were armed one by one keep their weapons, and added ones get the default loadout', () => {
    const type = [
      group('Gun', ['rifle', 'plasma']),
      group('Kit', ['knife'], { kind: 'optional', defaults: ['knife'] }),
    ]
    const each = unit([
      model('A', type, { perModel: true }),
      model('B', type, { fill: true, perModel: true }),
    ])
    const chosen: UnitComp = {
      counts: { A: 1, B: 2 },
      weapons: {},
      inst: { A: [{ plasma: 1 }], B: [{ plasma: 1 }, { rifle: 1 }] },
    }
    // setCount cuts B to 1 model but leaves its list at two entries; clampComp then drops the
    // second.
    const more = clampComp(each, 3, setCount({ composition: each, size: 3, comp: chosen }, 'A', 2))
    expect(more.inst).toEqual({ A: [{ plasma: 1 }, { rifle: 1, knife: 1 }], B: [{ plasma: 1 }] })
  })
})

test('giving a model a special weapon replaces its boltgun, and removing the weapon gives the boltgun back', () => {
  const squad = unit([model('T', [guns], { fill: true })])
  const set = (picks: Record<string, number>, key: string, n: number) =>
    setWeaponCount(
      { composition: squad, size: 9, comp: { counts: { T: 9 }, weapons: { T: picks } } },
      { model: 'T', group: guns, key },
      n,
    ).weapons.T
  const melta = set({ boltgun: 8, plasma: 1 }, 'melta', 1)
  expect(melta).toEqual({ boltgun: 7, plasma: 1, melta: 1 })
  expect(set(melta!, 'plasma', 0)).toEqual({ boltgun: 8, melta: 1 })
  // Lowering the boltgun to 5 leaves 2 models unarmed, and as plasma and melta are at their limit,
  // both get it back.
  expect(set(melta!, 'boltgun', 5)).toEqual({ boltgun: 7, plasma: 1, melta: 1 })
})

test('if a model that must carry two weapons gives one up, it takes a different one instead', () => {
  const type = model('T', [group('Arms', ['a', 'b'], { kind: 'multi', min: 2, max: 2 })])
  // The option that was lowered may not refill the group, or a would simply return to 2.
  expect(applyModelFloors(type, { a: 2 }, { a: 1 })).toEqual({ a: 1, b: 1 })
})

test('if a unit may have one plasma gun, the model that has it can keep it, but no other model can take one', () => {
  const type = model('T', [guns], { perModel: true, fill: true })
  const squad = unit([type], {
    sharedCaps: [{ key: 'p', max: 1, options: [{ model: 'T', option: 'plasma' }] }],
  })
  const comp: UnitComp = { counts: { T: 2 }, weapons: {}, inst: { T: [{ plasma: 1 }, {}] } }
  // The plasma gun of model 0 is not counted against itself, so it sees a room of 1; model 1 sees
  // the cap used up.
  const room = (index: number) =>
    instSharedRoom({ composition: squad, size: 2, comp }, { model: 'T', index }, 'plasma')
  expect([room(0), room(1)]).toEqual([1, 0])
})

test('a pricing tier sets the number of models of each type, except for the type that fills up the unit; the result is cached', () => {
  const squad = unit([
    model('Leader', [], { min: 1, max: 3, sizeRules: [{ op: 'atLeast', models: 1, setMax: 1 }] }),
    model('Trooper', [], { fill: true, max: 9 }),
  ])
  const tier = { models: 6, points: 1, counts: { Leader: 2, Trooper: 4 } }
  const fixed = compositionAtTier(squad, tier)
  expect(fixed.models).toEqual([model('Leader', [], { min: 2, max: 2 }), squad.models[1]])
  expect(compositionAtTier(squad, tier)).toBe(fixed)
})
