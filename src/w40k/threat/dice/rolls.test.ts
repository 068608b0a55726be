/*
 * Checks the dice rules that turn a weapon and a defender into chances: reading dice notation, hit
 * and wound rolls, saves, damage reduction and Feel No Pain. The tests start from one plain weapon
 * and one plain target and override single fields, so each expected value shows the effect of the
 * rule under test. Chances are mostly written as fractions of die faces and compared with a
 * tolerance.
 */
import { expect, test } from 'vitest'
import { woundThreshold } from '@/basics/dice'
import type { DefenderInput, RerollMode, WeaponInput } from '../records'
import { constant, convolveN, parseDice, parseThreshold } from './distributions'
import {
  addFnp,
  effectiveSkill,
  fnpAgainst,
  mitigate,
  neededFace,
  rollNets,
  rollOutcomes,
  savedChance,
  savesOfModel,
  thinFnp,
} from './rolls'

const gun: WeaponInput = {
  name: 'gun',
  count: 1,
  attacks: constant(1),
  skill: 3,
  strength: 4,
  ap: 0,
  damage: constant(1),
  kind: 'ranged',
}
const unit: DefenderInput = { toughness: 4, save: 3, woundTrack: [1] }

test('dice and thresholds are read as datasheets print them', () => {
  expect(parseDice('2D3')).toEqual([0, 0, 1, 2, 3, 2, 1].map((part) => expect.closeTo(part / 9, 12)))
  expect(parseDice('D6+1')).toEqual([0, 0, ...new Array(6).fill(1 / 6)])
  expect(parseDice('3')).toEqual([0, 0, 0, 1])
  expect(() => parseDice('*')).toThrow()
  expect(['3+', '7+', 'N/A', '-', ''].map(parseThreshold)).toEqual([3, 7, null, null, null])
  // No dice at all give a certain total of 0.
  expect(convolveN([0.5, 0.5], 0)).toEqual([1])
})

test('against Toughness 4, Strength 1 wounds on 6+, Strength 4 on 4+ and Strength 8 on 2+', () => {
  expect([1, 2, 3, 4, 5, 6, 7, 8, 9].map((s) => woundThreshold(s, 4))).toEqual([6, 6, 5, 4, 3, 3, 3, 2, 2])
})

// Columns: threshold, modifier, critical face, re-roll, highest face that misses, then the chances
// of fail, normal and critical. For 3+ re-rolling ones, two faces fail and one of them is rolled
// again, so failing has 1/6 + 1/6 × 2/6 = 2/9.
test.each<[number, number, number, RerollMode, number, number[]]>([
  [3, 0, 6, 'none', 0, [1 / 3, 1 / 2, 1 / 6]],
  [3, 0, 6, 'ones', 0, [2 / 9, 7 / 12, 7 / 36]],
  [3, 0, 6, 'failed', 0, [1 / 9, 2 / 3, 2 / 9]],
  [3, 0, 6, 'noncrit', 0, [5 / 18, 5 / 12, 11 / 36]],
  [4, 2, 6, 'none', 0, [1 / 3, 1 / 2, 1 / 6]],
  [3, 0, 5, 'none', 0, [1 / 3, 1 / 3, 1 / 3]],
  [2, 0, 6, 'none', 5, [5 / 6, 0, 1 / 6]],
  [4, 0, 4, 'failed', 0, [1 / 4, 0, 3 / 4]],
])(
  'the chances are right for a roll of %i+ with %i, critical on %i+, re-rolls "%s", missing up to %i',
  (...row) => {
    const [threshold, modifier, critical, reroll, missBelow, expected] = row
    const { fail, normal, crit } = rollOutcomes({ threshold, modifier, critical, reroll, missBelow }).plain
    expect([fail, normal, crit]).toEqual(expected.map((part) => expect.closeTo(part, 12)))
  },
)

test('the lowest successful face takes modifiers, critical results and automatic misses into account', () => {
  // A 6 succeeds even when the threshold is 7, and a critical face succeeds whatever the
  // threshold.
  expect([neededFace(3, -1), neededFace(6, -1), neededFace(7, 0), neededFace(4, 0, 4)]).toEqual([4, 6, 6, 4])
  // A 1 fails despite the +1. Misses are checked before critical results, so missing up to 6
  // leaves no successful face.
  expect([neededFace(2, 1), neededFace(3, 0, 6, 6)]).toEqual([2, null])
})

test('a weapon that ignores penalties to a roll keeps its bonuses', () => {
  const covered = { ...unit, cover: true, hitMod: -1 }
  const worse = { ...gun, skillDelta: -1 }
  // The target's `hitMod` changes the roll and not the skill, so cover alone makes 3+ into 4+
  // here.
  expect([effectiveSkill(gun, covered), effectiveSkill(worse, unit)]).toEqual([4, 4])
  expect(effectiveSkill({ ...worse, ignoreDebuffs: true }, covered)).toBe(3)
  // Cover is subtracted before the limit of +1 applies: 2 - 1 = 1, which gives 2+.
  expect(effectiveSkill({ ...gun, skillDelta: 2 }, covered)).toBe(2)
  expect(rollNets({ ...gun, hitMod: 1, ignoreHitRollDebuffsOnly: true }, covered).hit).toBe(1)
  expect(effectiveSkill({ ...gun, kind: 'melee' }, covered)).toBe(3)
})

// In the first row, AP -1 makes the 3+ save a 4+, and +2, limited to +1, brings it back to 3+:
// four faces of six. The last row asks for slot 0, whose entry in `defSaveMod` is 0.
test.each<[string, Partial<WeaponInput>, Partial<DefenderInput>, number]>([
  ['+2 counts as +1', { ap: -1 }, { saveMod: 2 }, 2 / 3],
  ['the changes of both sides count as +1', { ap: -1, defSaveMod: 1 }, { saveMod: 1 }, 2 / 3],
  ['a 1 always fails', {}, { save: 2, saveMod: 1 }, 5 / 6],
  ['AP is worsened up to 0', { ap: -2 }, { apWorsen: 1 }, 1 / 2],
  ['the better save counts', { ap: -3 }, { invuln: 4 }, 1 / 2],
  ['a change counts only for models that have it', { ap: -1, defSaveMod: [0, 1] }, {}, 1 / 2],
])('a model’s chance to save an attack follows the rules: %s', (_, weapon, target, expected) => {
  const defender = { ...unit, ...target }
  const chance = savedChance({ ...gun, ...weapon }, defender, 0, savesOfModel(defender, 0))
  expect(chance).toBeCloseTo(expected, 12)
})

test('damage is halved, then reduced, then capped; Feel No Pain comes last', () => {
  // 3 is halved to 1.5, rounded up to 2, then reduced to 1.
  expect(mitigate(constant(3), { ...unit, damageHalve: true, damageMinus: 1 })).toEqual(constant(1))
  // Reduction cannot bring damage that was at least 1 below 1.
  expect(mitigate(constant(1), { ...unit, damageMinus: 1 })).toEqual(constant(1))
  expect(mitigate(parseDice('D6'), { ...unit, damageCap: 2 })[2]).toBeCloseTo(5 / 6, 12)
  // On 5+, each point of damage gets through with a chance of 4/6, so both do in 4/9 of cases.
  expect(thinFnp(constant(2), 5)).toEqual([1 / 9, 4 / 9, 4 / 9].map((part) => expect.closeTo(part, 12)))
})

test('a model uses its best Feel No Pain, and one against mortal wounds only if it is better than the general one', () => {
  const general = addFnp({}, 5)
  expect(addFnp(general, 6, true)).toEqual(general)
  const both = addFnp(general, 4, true)
  expect(both).toEqual({ fnp: 5, fnpMortalsOnly: false, fnpVsMortals: 4 })
  // The general roll is now as good as the one against mortal wounds, so the separate entry is
  // dropped.
  expect(addFnp(both, 4)).toEqual({ fnp: 4, fnpMortalsOnly: false, fnpVsMortals: null })
  expect(addFnp(addFnp({}, 5, true), 6)).toEqual({ fnp: 6, fnpMortalsOnly: false, fnpVsMortals: 5 })
})

test('a Feel No Pain against one weapon is only used if it is better than the model’s own', () => {
  const model = { save: 3, invuln: null, fnp: 5, fnpMortalsOnly: false, fnpVsMortals: 4 }
  expect(fnpAgainst({ ...gun, fnpAgainst: 6 }, 0, model)).toEqual({ damage: 5, mortals: 4 })
  // A roll against the weapon covers its mortal wounds too, so 3 replaces both the 5 and the 4.
  expect(fnpAgainst({ ...gun, fnpAgainst: 3 }, 0, model)).toEqual({ damage: 3, mortals: 3 })
})
