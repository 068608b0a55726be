/*
 * Checks the attack calculation with small hand-made weapons, targets and units, so that the
 * expected averages can be worked out on paper. Some tests hand these straight to `resolveAttack`
 * or `resolveHH3Sequence`. Others start from a unit, turn it into weapon choices or targets, and
 * check the profiles or figures that come out. The rest cover the readers of dice and
 * characteristics, and the changes to the player's setup. Tests share the fixtures and spread them
 * into new objects when they need a variation, so none depends on another having run.
 */
import { expect, test } from 'vitest'
import type { HH3Model, HH3Unit, HH3WeaponMode } from '../data/records'
import { averageRoll, bearerMod, parseSave, specialCharacteristics } from './readings'
import {
  type HH3AttackerProfile,
  type HH3AttackToggles,
  type HH3DefenderProfile,
  MELEE_HIT,
  rangedHit,
  resolveAttack,
} from './resolver'
import { type HH3Volley, resolveHH3Sequence } from './sequence'
import { BLANK_HH3_THREAT, hh3AddAttacker, hh3SwapSides, hh3WithAttacker } from './state'
import {
  collectHH3DefenderModels,
  collectHH3Weapons,
  type HH3AttackSwitch,
  hh3AttackerFrom,
  hh3DefenderFrom,
  hh3LiveToggles,
} from './weapons'

/**
 * The figures are strings because the game data holds text such as "D3" or "-", which is parsed
 * later.
 */
const gun = (fp: string, rs: string, ap: string, d = '1', special = '', traits = ''): HH3WeaponMode => ({
  kind: 'ranged',
  fp,
  rs,
  ap,
  d,
  special,
  traits,
})
const marines = (models: number): HH3AttackerProfile => ({ models, bs: 4, ws: 4, s: 4, a: 1 })
const tank = (av: number, hp: number, superHeavyOrFlyer = false): HH3DefenderProfile => ({
  kind: 'vehicle',
  av,
  hp,
  superHeavyOrFlyer,
})
/**
 * With Strength 4 and Ballistic Skill 4 against this squad, 2/3 of the shots hit, 1/2 of the hits
 * wound and, unless the AP beats the save, 1/3 of the wounds go through.
 */
const squad: HH3DefenderProfile = { kind: 'infantry', t: 4, w: 1, ws: 4, sav: '3+', inv: '-', models: 10 }
const cataphractii: HH3DefenderProfile = { ...squad, t: 5, w: 2, sav: '2+', inv: '4+', models: 5 }

const bolter = gun('2', '4', '5')
const lascannon = gun('2', '9', '2', '1', 'Heavy (D), Armourbane')
const melta = gun('1', '8', '2', '3', 'Heavy (RS), Melta (8)')
const beam = gun('2', '10', '2', '2', 'Ordnance (D), Armourbane')
const caliver = gun('2', '6', '5', '1', 'Deflagrate (6)')

type Figures = Partial<
  Record<'attacks' | 'hits' | 'wounds' | 'unsaved' | 'slain' | 'glances' | 'hullPoints', number>
>

// Each row gives the number of attackers, the weapon, the target, the switches and only those
// figures that matter to the case. In the first row, 10 models with Firepower 2 make 20 attacks;
// 2/3 hit (13.33), 1/3 of those wound Toughness 5 (4.44), and the 2+ save lets 1/6 through (0.74).
// One damage is half of a Terminator's two Wounds, hence 0.37 slain.
test.each<[string, number, HH3WeaponMode, HH3DefenderProfile, HH3AttackToggles, Figures]>([
  [
    'bolters at Terminators',
    10,
    bolter,
    cataphractii,
    {},
    { attacks: 20, hits: 13.33, wounds: 4.44, unsaved: 0.74, slain: 0.37 },
  ],
  ['follow-on hits', 5, caliver, squad, {}, { unsaved: 2.37 }],
  [
    'snap shots at a flyer',
    10,
    bolter,
    tank(10, 3, true),
    { snapShots: true },
    { hullPoints: 1.11, glances: 1.11 },
  ],
  ['a blast', 1, gun('1', '4', '-', '1', 'Blast (3")'), squad, {}, { hits: 2 }],
  [
    'a blast at one tank',
    1,
    gun('1', '9', '-', '1', 'Blast (3")'),
    tank(12, 9),
    {},
    { hits: 0.67, hullPoints: 0.33 },
  ],
  [
    'a template that covered five models, at the last two of a squad',
    1,
    gun('1', '4', '-', '1', 'Template'),
    { ...squad, models: 2 },
    { modelsUnderTemplate: 5 },
    { hits: 2 },
  ],
  ['templates', 2, gun('1', '4', '-', '1', 'Template'), squad, {}, { attacks: 6, hits: 6 }],
  [
    'two characteristics raised by one rule',
    2,
    gun('2', '5', '4', '1', 'Heavy (FP & AP)'),
    squad,
    { stationary: true },
    { attacks: 6, unsaved: 2.67 },
  ],
  ['a lascannon at the side of a tank', 1, lascannon, tank(12, 5), {}, { hullPoints: 0.89 }],
  [
    'a lascannon standing still, at the side of a tank',
    1,
    lascannon,
    tank(12, 5),
    { stationary: true },
    { hullPoints: 1.78 },
  ],
  ['Strength 12 at a Land Raider', 1, gun('1', '12', '3', '3'), tank(14, 10), {}, { hullPoints: 1.33 }],
  ['ordnance on the move', 1, beam, tank(14, 20), {}, { hullPoints: 1.33 }],
  ['ordnance standing still', 1, beam, tank(14, 20), { stationary: true }, { hullPoints: 2.67 }],
  ['a lascannon at the front of a tank', 1, lascannon, tank(13, 5), {}, { hullPoints: 0.67 }],
  ['a melta close by', 1, melta, tank(14, 10), { stationary: true, meltaRange: true }, { hullPoints: 1.33 }],
  ['a melta from afar', 1, melta, tank(14, 10), {}, { hullPoints: 0, glances: 0.11 }],
])('average result of an attack: %s', (_, models, mode, defender, toggles, figures) => {
  const result = resolveAttack(marines(models), mode, defender, toggles)
  // Rows hold figures rounded to two decimals, so they are compared with a tolerance;
  // `toMatchObject` then ignores every figure that a row leaves out.
  const rounded = Object.entries(figures).map(([key, value]) => [key, expect.closeTo(value, 2)])
  expect(result).toMatchObject(Object.fromEntries(rounded))
})

test('with Ballistic Skill 10 every attack is a critical hit', () => {
  // Both attacks wound without a roll, and a 3+ save fails for 0.667 of them. The critical hit
  // raises the damage from 1 to 2, which makes 1.333 damage, but a model with one Wound can only
  // be slain once, so the slain stay at 0.667.
  const { wounds, damage, slain } = resolveAttack({ models: 1, bs: 10 }, gun('2', '4', '-'), squad)
  expect([wounds, damage, slain]).toEqual([2, expect.closeTo(1.333, 3), expect.closeTo(0.667, 3)])
})

test('the switch for standing still is only offered if it changes the result, not for a mortar that just shoots further', () => {
  // Any "Heavy (…)" rule turns the switch on by its text alone, whereas Ordnance has to make the
  // attack itself stronger.
  const offered = ['Ordnance (D)', 'Ordnance (R)', 'Heavy (FP)'].map((rule) =>
    hh3LiveToggles(gun('1', '4', '5', '1', rule)).switches.has('stationary'),
  )
  expect(offered).toEqual([true, false, true])
})

test('the result of an attack has notes on what it simplifies, and on why nothing can be wounded', () => {
  // The 1.85 comes from 10 shots, 6.67 hits, 5.56 wounds on 2+ and a third of those unsaved. The
  // follow-on hits don't cause further ones.
  expect(resolveAttack(marines(5), caliver, squad).notes).toEqual([
    'Deflagrate (6): 1.85 follow-on hits resolved once.',
    'Expected slain treats each unsaved wound as min(D, W); mid-model carryover is not modelled.',
  ])
  expect(resolveAttack(marines(1), bolter, { ...squad, t: 8 }).notes[0]).toBe('S4 cannot wound T8.')
  expect(resolveAttack({ models: 1, bs: 1 }, bolter, squad, { snapShots: true })).toMatchObject({ hits: 0 })
})

test('rolls to hit match the printed rules, and characteristics such as “2D6” or “+2” are read as numbers', () => {
  // Both pairs differ by four points but need different rolls, so the table can't be replaced by a
  // simple difference.
  expect([MELEE_HIT[8]![4], MELEE_HIT[9]![5]]).toEqual([2, 3])
  expect([10, 9, 5, 1].map((bs) => rangedHit(bs).tn)).toEqual([2, 2, 2, 6])
  // A 7 can't be rolled on a D6, so it stands for no critical hits at all.
  expect([10, 6, 5].map((bs) => rangedHit(bs).critOn)).toEqual([1, 6, 7])
  expect([10, 5, 2].map((bs) => rangedHit(bs, true).tn)).toEqual([2, 5, 6])
  expect(['2D6', 'D3', 'D6+1', '1+D3', 'Template', '-'].map(averageRoll)).toEqual([7, 2, 4.5, 3, 0, 0])
  // The second argument is the bearer's own value. "-5" stops at 0 instead of going negative,
  // "6+D3" uses the average of 2 for the die, and unreadable text such as "*" falls back to the
  // bearer's 4.
  expect(['A', '+2', 'x2', '-5', '6', '6+D3', '*'].map((text) => bearerMod(text, 4))).toEqual([
    4, 6, 8, 0, 6, 8, 4,
  ])
  expect(['3+', '2', '1+', '7+', '-'].map(parseSave)).toEqual([3, 2, undefined, undefined, undefined])
})

test('each attacker attacks what those before it have left of the target', () => {
  const volley = (models: number): HH3Volley => ({
    attacker: marines(models),
    mode: gun('1', '4', '5'),
    toggles: {},
  })
  // Each volley makes 30 attacks, 20 hits, 10 wounds and 3.33 unsaved, so three of them use up the
  // ten models. Subtracting fractions may leave a tiny remainder, which must still count as
  // nothing left for the fourth to be idle.
  const { steps, lost, start } = resolveHH3Sequence([30, 30, 30, 30].map(volley), squad)
  expect(steps.map((step) => step!.lost.toFixed(2))).toEqual(['3.33', '3.33', '3.33', '0.00'])
  expect(steps.map((step) => step!.idle)).toEqual([false, false, false, true])
  expect([lost.toFixed(2), start]).toEqual(['10.00', 10])
  // A missing volley keeps its place as undefined, so that steps still line up with the attackers.
  expect(resolveHH3Sequence([volley(6), undefined, volley(6)], squad).steps[1]).toBeUndefined()
})

/**
 * The "-" for Wounds is deliberate: a value that isn't a number must be read as the usual one,
 * here 1.
 */
const line = { BS: '4', WS: '4', S: '4', A: '2', T: '4', W: '-', SAV: '3+' }
const model = (name: string, more: Partial<HH3Model> = {}): HH3Model => ({ name, statline: line, ...more })
const blade = { name: 'Blade', modes: [{ kind: 'melee' as const, am: 'A', sm: 'S' }] }
const spear = { name: 'Spear', modes: [gun('2', '4', '5'), ...blade.modes] }
const unit = (...models: HH3Model[]) => ({ id: 'u', name: 'U', roles: [], rules: [], models }) as HH3Unit

test('a unit’s models are listed with their weapons, and as targets', () => {
  // The same blade is both fixed and an option. Both get the same key, so it must be listed once.
  const twice = {
    fixedWeapons: [blade],
    weaponGroups: [{ name: 'g', options: [{ name: 'Blade', weapon: blade }] }],
  }
  // `statline` is cleared explicitly because `model` would otherwise supply the infantry line,
  // which takes precedence over the vehicle's cells for an attacker.
  const tanks = {
    statline: undefined,
    vehicle: { BS: '4', HP: '6', 'Front Armour': '13', 'Side Armour': '-' },
  }
  const own = unit(model('Sergeant', twice), model('Tank', { ...tanks, ...twice }))
  const weapons = collectHH3Weapons(own)
  expect(weapons.map(({ key }) => key)).toEqual(['Sergeant::Blade::Blade', 'Tank::Blade::Blade'])
  // The tank has no WS, so it gets no profile for a melee weapon.
  expect(weapons.map((choice) => hh3AttackerFrom(choice, 3))).toEqual([
    { models: 3, bs: 4, ws: 4, s: 4, a: 2 },
    undefined,
  ])
  const guard = unit(model('Guard', { fixedWeapons: [spear] }))
  // Both profiles are called "Spear"; the second survives the removal of duplicates only because
  // its key ends in its kind.
  expect(collectHH3Weapons(guard).map(({ mode }) => mode.kind)).toEqual(['ranged', 'melee'])
  const targets = collectHH3DefenderModels(own)
  expect(hh3DefenderFrom(targets[0], 'Front', '-', 10)).toMatchObject({ w: 1, cover: undefined })
  // The side armour is "-", so the front armour of 13 is used instead.
  expect(hh3DefenderFrom(targets[1], 'Side', '5+', 10)).toMatchObject({ av: 13, hp: 6, cover: '5+' })
  const jump = (W: string) => ({ variants: [{ label: 'Jump Pack', statline: { W } }] })
  // Two models share the label "Jump Pack", so each variant's name must include its model's to
  // stay distinct.
  const jumpers = collectHH3DefenderModels(unit(model('Sergeant', jump('2')), model('Trooper', jump('1'))))
  expect(new Set(jumpers.map(({ name }) => name)).size).toBe(4)
  // `Primary` counts for every facing, which is why the rear below also has 14. With a WS, this
  // vehicle can fight in melee.
  const vehicle = { Primary: '14', Exposed: '10', WS: '4', S: '8', A: '3' }
  const [walker] = collectHH3Weapons(unit(model('Walker', { ...tanks, ...twice, vehicle })))
  expect(hh3AttackerFrom(walker, 1)).toMatchObject({ ws: 4, s: 8, a: 3 })
  expect(hh3DefenderFrom(walker!.bearer, 'Rear', '-', 1)).toMatchObject({ av: 14 })
})

test('a unit’s Impact rule is added to its melee weapons’ own rules, but not to a weapon with a fixed value', () => {
  const hammer = { name: 'Hammer', modes: [{ ...blade.modes[0]!, special: 'Impact (IM)' }] }
  const claw = { name: 'Claw', modes: [{ ...blade.modes[0]!, sm: '7' }] }
  const chargers = (name: string) => ({
    ...unit(model('Butcher', { fixedWeapons: [blade, hammer, spear, claw] })),
    rules: [{ name }],
  })
  // The results follow the order of the weapons: blade, hammer, the spear's shot, the spear's
  // thrust, claw. The claw's Strength is a fixed 7, so it only takes the rule for Attacks.
  const words = (name: string) =>
    collectHH3Weapons(chargers(name)).map(({ mode }) => specialCharacteristics(mode, 'Impact').join())
  expect(words('Impact (S)')).toEqual(['S', 'IM,S', '', 'S', ''])
  expect(words('Impact (A)')).toEqual(['A', 'IM,A', '', 'A', 'A'])
  // The calculation doesn't use Initiative, so the unit's Impact (I) adds nothing. The hammer has its own Impact (IM).
  expect(words('Impact (I)')).toEqual(['', 'IM', '', '', ''])
})

// One model makes one attack, which hits and wounds on 4+. Lightning Blows gives 1/6 from the
// sixes plus half of the other 1/3, so 0.33 instead of 0.25.
test.each<[string, HH3AttackToggles, Figures]>([
  ['Reaping Blow (2)', { outnumbered: true }, { attacks: 3 }],
  // Of the hits, those on a 6 always wound, and half of the others do.
  ['Lightning Blows', { charged: true }, { hits: 0.5, wounds: 0.33 }],
  ['Lightning Blows', {}, { wounds: 0.25 }],
])(
  'average result of a melee attack by a unit with %s, with these switches set: %o',
  (name, toggles, figures) => {
    const strikers = { ...unit(model('Butcher', { fixedWeapons: [blade] })), rules: [{ name }] }
    const { mode } = collectHH3Weapons(strikers)[0]!
    const offered = hh3LiveToggles(mode).switches
    // Every switch that a row sets must also be offered for the weapon, or the player could never
    // reach that result.
    expect(Object.keys(toggles).filter((key) => !offered.has(key as HH3AttackSwitch))).toEqual([])
    const rounded = Object.entries(figures).map(([key, value]) => [key, expect.closeTo(value, 2)])
    expect(resolveAttack(marines(1), mode, squad, toggles)).toMatchObject(Object.fromEntries(rounded))
  },
)

test('with Fury of the Legion, bolters fire more standing still; other weapons of the squad don’t', () => {
  // Both weapons have the same profile, so only the exact label "Bolter" can account for a
  // difference: 10 models fire 3 shots each instead of 2.
  const fixedWeapons = ['Bolter', 'Shrapnel bolter'].map((name) => ({ name, modes: [bolter] }))
  const squadWith = (...rules: string[]) => ({
    ...unit(model('Legionary', { fixedWeapons })),
    rules: rules.map((name) => ({ name })),
  })
  const shots = (shooters: HH3Unit) =>
    collectHH3Weapons(shooters).map(
      ({ mode }) => resolveAttack(marines(10), mode, squad, { stationary: true }).attacks,
    )
  expect(shots(squadWith('Fury of the Legion'))).toEqual([30, 20])
  expect(shots(squadWith())).toEqual([20, 20])
})

const fist = { ...blade.modes[0]!, mode: 'Paired fists' }
// A number counts only if a space follows it, so the "2)" that numbers a profile isn't a count.
// The fists share their weapon's name with two meltaguns, but a melee profile always counts as
// one.
test.each([
  [2, { name: 'Two lascannon', modes: [lascannon] }],
  [2, { name: '2 Heavy flamers', modes: [lascannon] }],
  [2, { name: 'Paired fists and two meltaguns', modes: [{ ...lascannon, mode: 'Meltagun' }] }],
  [1, { name: 'Paired fists and two meltaguns', modes: [fist] }],
  [1, { name: 'Conversion beamer', modes: [{ ...lascannon, mode: '2) Conversion beamer 15-30' }] }],
])('the number of guns is read from a weapon’s name: %i, %o', (guns, weapon) => {
  const [choice] = collectHH3Weapons(unit(model('Dreadnought', { fixedWeapons: [weapon] })))
  expect(hh3AttackerFrom(choice, 3)?.models).toBe(guns * 3)
})

test('opening the simulator for a unit makes it the only attacker, and swapping the sides twice restores them', () => {
  const one = hh3WithAttacker(BLANK_HH3_THREAT, 'legiones-astartes', 'a')
  const two = hh3AddAttacker(one)
  expect(two.others).toHaveLength(1)
  // Opening the same unit again returns the very same state, so the player's switches and other
  // attackers are kept.
  expect(hh3WithAttacker(one, 'legiones-astartes', 'a')).toBe(one)
  // The added attacker is the one being edited and has no unit yet, so this counts as a different
  // unit and the list starts afresh.
  expect(hh3WithAttacker(two, 'legiones-astartes', 'a').others).toHaveLength(0)
  const met = { ...one, def: { ...one.def, unitId: 'b' } }
  const swapped = hh3SwapSides(met)
  expect([swapped.atk.unitId, swapped.def.unitId]).toEqual(['b', 'a'])
  // `toEqual` treats undefined properties as absent, which matters because swapping writes some.
  // Swapping also clears the target's `modelName`, so a setup with one chosen wouldn't come back
  // whole.
  expect(hh3SwapSides(swapped)).toEqual(met)
})
