/*
 * Checks how effects change a weapon and a target, and which weapons, targets and units a rule's
 * conditions admit. Most cases start from the same plasma gun or the same defender and state what
 * differs afterwards, so changing those two shifts many expected numbers. Results that involve
 * dice are compared as means or single probabilities, with a tolerance for rounding.
 */
import { expect, test } from 'vitest'
import { datasheet } from '@/w40k/data/testing'
import {
  applyAttackEffects,
  applyDefenseEffects,
  damageRerollOnes,
  rerollBelowAverage,
  specMovesNumbers,
} from './applyEffects'
import { constant, mean, parseDice } from './dice/distributions'
import { analyzeKeywords, applyKeywords } from './keywords'
import { defenderIfMatches, type MatchableWeapon, ruleAdmits, weaponIfMatches } from './matchers'
import type { DefenderInput, EffectSpec, WeaponCondition, WeaponInput } from './records'

/**
 * The base for the expected numbers below: 2 attacks, D6 damage with a mean of 3.5, and Strength
 * 4.
 */
const gun: WeaponInput = {
  name: 'Plasma gun',
  count: 3,
  attacks: constant(2),
  skill: 3,
  strength: 4,
  ap: -1,
  damage: parseDice('D6'),
  kind: 'ranged',
}
const unit: DefenderInput = { toughness: 4, save: 3, woundTrack: [1] }

const attack = (change: Partial<EffectSpec>): EffectSpec => ({ side: 'attack', assumes: [], ...change })
const defense = (change: Partial<EffectSpec>): EffectSpec => ({ side: 'defense', assumes: [], ...change })

// The last column lists just the fields that differ from `gun`. In the second row one effect both
// adds 1 and sets 3: the sum is made first and then replaced, so the result is 3. In the first row
// the addition comes from a later effect, so it is 3 + 1 = 4.
test.each<[string, Partial<EffectSpec>[], Partial<WeaponInput>]>([
  [
    'a later change moves a fixed value',
    [{ attacksConst: 3 }, { attacksDelta: 1 }],
    { attacks: constant(4) },
  ],
  [
    'a fixed value beats the change beside it',
    [{ attacksConst: 3, attacksDelta: 1 }],
    { attacks: constant(3) },
  ],
  ['fewer attacks, but never none', [{ attacksDelta: -3 }], { attacks: constant(1) }],
  ['modifiers add up', [{ hitMod: 1 }, { hitMod: 1 }], { hitMod: 2 }],
  ['the better critical stays', [{ critHitOn: 4 }, { critHitOn: 5 }], { critHitOn: 4 }],
  ['the wider re-roll stays', [{ rerollHit: 'failed' }, { rerollHit: 'ones' }], { rerollHit: 'failed' }],
  ['an effect on melee weapons leaves others unchanged', [{ scopeKind: 'melee', hitMod: 1 }], {}],
  ['the unit shoots twice', [{ countTimes: 2 }], { count: 6 }],
  [
    'one rule gives one single re-roll',
    [
      { rerollOne: [['hit', 'wound']], rerollOneKey: 'Rule' },
      { rerollOne: [['hit', 'wound']], rerollOneKey: 'Rule' },
    ],
    { rerollOne: [{ id: 'Rule#0', rolls: ['hit', 'wound'] }] },
  ],
  ['a granted keyword counts', [{ addKeywords: ['LETHAL HITS'] }], { lethal: true }],
])('effects change a weapon by the rules: %s', (_, specs, change) => {
  expect(applyAttackEffects(gun, specs.map(attack))).toEqual({ ...gun, ...change })
})

// The gun has 2 attacks, and Rapid Fire 2 makes that 4 at half range. Granting Rapid Fire 1 leaves
// 4, granting Rapid Fire 3 gives 2 + 3 = 5, and raising the held value by 1 also gives 5.
test.each<[string, string[], Partial<EffectSpec>[], number]>([
  ['the higher value counts', ['Rapid Fire 2'], [{ addKeywords: ['RAPID FIRE 1'] }], 4],
  [
    'the higher value counts, even if it is the new one',
    ['Rapid Fire 2'],
    [{ addKeywords: ['RAPID FIRE 3'] }],
    5,
  ],
  ['two rules give it', [], [{ addKeywords: ['CLEAVE 1'] }, { addKeywords: ['CLEAVE 1'] }], 4],
  ['its value is raised', ['Rapid Fire 2'], [{ addKeywords: ['RAPID FIRE 1'], raisesHeld: 1 }], 5],
])(
  'a granted keyword is combined with the one that a weapon already has: %s',
  (_, printed, specs, attacks) => {
    const [held, situation] = [analyzeKeywords(printed), { halfRange: true, defenderModels: 10 }]
    // The printed keywords are applied first, and `held` then tells `applyAttackEffects` that they
    // are already counted. Without it, a granted Rapid Fire would come on top of the printed one.
    const fired = applyKeywords(gun, held, situation, [])
    expect(applyAttackEffects(fired, specs.map(attack), situation, [], held).attacks).toEqual(
      constant(attacks),
    )
  },
)

test('single re-rolls aren’t spent on damage if an effect re-rolls low damage anyway', () => {
  const both = [attack({ rerollOne: [['hit', 'damage'], ['damage']] }), attack({ rerollDamage: true })]
  const after = applyAttackEffects(gun, both)
  // Rolls of 1 to 3 are made again: 4, 5 and 6 contribute 15/6 = 2.5, and the half that is
  // re-rolled contributes 0.5 × 3.5 = 1.75, together 4.25.
  expect(mean(after.damage)).toBeCloseTo(4.25, 12)
  // The first re-roll loses `damage` and keeps `hit`; the second had nothing else and disappears.
  expect(after.rerollOne?.map(({ rolls }) => rolls)).toEqual([['hit']])
  // A 1 comes up one time in six and is replaced by an average of 3.5, a gain of 2.5 each time.
  expect(mean(damageRerollOnes(parseDice('D6')))).toBeCloseTo(3.5 + 2.5 / 6, 12)
  // A fixed damage has no low die to re-roll, even though 2 is its lowest value.
  expect(damageRerollOnes(constant(2))).toEqual(constant(2))
})

test('an effect can re-roll the dice for a weapon’s number of attacks if the result is below the average', () => {
  const flamer = { ...gun, attacks: parseDice('D6') }
  expect(mean(applyAttackEffects(flamer, [attack({ rerollAttacks: true })]).attacks)).toBeCloseTo(4.25, 12)
})

test('an average roll isn’t re-rolled, even if the computed mean has a rounding error', () => {
  // A 7 is rolled directly with 12/72. Results below 7 have a chance of 15/36, and re-rolling them
  // adds 15/36 × 6/36 = 5/72. If the 7 itself were re-rolled, its chance would drop to 7/72.
  expect(rerollBelowAverage(parseDice('2D6'))[7]).toBeCloseTo(17 / 72, 12)
})

test('torrent weapons have no skill to improve', () => {
  const flamer = { ...gun, skill: null }
  expect(applyAttackEffects(flamer, [attack({ skillImprove: 1, skillConst: 2 })])).toEqual(flamer)
})

test('each model uses the better of its own save and an effect’s save', () => {
  const model = { save: 3, invuln: 3, fnp: null, fnpMortalsOnly: false, fnpVsMortals: null }
  const target = { ...unit, perModel: [model, { ...model, invuln: null }] }
  // The save is already 3 and the floor is 3, so `saveImprove` has no room and `saveMod` ends at
  // 0. The lower of the two damage caps stays, and the attack effect must not touch Toughness.
  const after = applyDefenseEffects(target, [
    defense({ invuln: 4, fnp: 5 }),
    defense({ damageCap: 3, saveImprove: 1, saveImproveFloor: 3 }),
    defense({ damageCap: 2, defHitMod: -1 }),
    attack({ toughnessDelta: 5 }),
  ])
  // The first model keeps its own 3 against the granted 4, while the second has no invulnerable
  // save and takes the 4.
  expect(after.perModel?.map(({ invuln, fnp }) => [invuln, fnp])).toEqual([
    [3, 5],
    [4, 5],
  ])
  expect(after).toMatchObject({ invuln: 4, damageCap: 2, saveMod: 0, hitMod: -1, toughness: 4 })
})

test('adding Precision changes no number of an attack, but adding Lethal Hits or −1 to be hit does', () => {
  // Fields that merely say whom an effect reaches don't count as a change.
  expect(specMovesNumbers(attack({ scopeKind: 'melee', memberNoneKeywords: ['Character'] }))).toBe(false)
  expect(specMovesNumbers(attack({ addKeywords: ['Precision'] }))).toBe(false)
  expect(specMovesNumbers(attack({ addKeywords: ['Lethal Hits'] }))).toBe(true)
  expect(specMovesNumbers(defense({ defHitMod: -1 }))).toBe(true)
})

// A keyword matches regardless of case and of its number, but as a whole word: Melta 2 is Melta,
// Meltagun isn't. An empty list of names matches nothing. The last row expects the Strength
// condition to pass although no Toughness is given.
test.each<[WeaponCondition, Partial<MatchableWeapon>, boolean]>([
  [{ hasKeyword: 'melta' }, { printedKeywords: ['Melta 2'] }, true],
  [{ hasKeyword: 'Melta' }, { printedKeywords: ['Meltagun'] }, false],
  [{ lacksKeywords: ['Melta'] }, { printedKeywords: ['Melta 2'] }, false],
  [{ nameIncludes: ['plasma', 'melta'] }, {}, true],
  [{ nameExcludes: ['Plasma'] }, {}, false],
  [{ nameIncludes: [] }, {}, false],
  [{ damageConstEquals: 1 }, { input: { ...gun, damage: constant(1) } }, true],
  [{ damageConstEquals: 1 }, {}, false],
  [{ grantedPsychicOnly: true }, { psychic: true }, true],
  [{ grantedPsychicOnly: true }, { psychic: true, printedKeywords: ['Psychic'] }, false],
  [{ strengthGtToughness: true }, {}, true],
])('conditions on weapons check keywords, names and damage: %j (%#)', (weaponIf, weapon, passes) => {
  // The row's own fields are spread last, so they replace the plain gun without keywords.
  expect(weaponIfMatches({ weaponIf }, { input: gun, psychic: false, printedKeywords: [], ...weapon })).toBe(
    passes,
  )
})

test('a condition on the other side checks its keywords, its faction and its Toughness', () => {
  // The second statline has Toughness 12 but is marked `ref`, and has to be ignored: otherwise the
  // limit of 8 below would fail. The limit is exclusive, so Toughness 7 is not below 7.
  const line = { label: '', M: '6"', T: '7', Sv: '3+', W: '2', Ld: '6+', OC: '1', base: '' }
  const bug = datasheet('bug', {
    keywords: ['Monster'],
    cardFactionKeywords: ['Tyranids'],
    statlines: [line, { ...line, T: '12', ref: true }],
  })
  const holds = (defenderIf: Parameters<typeof defenderIfMatches>[0]['defenderIf'], faction = '') =>
    defenderIfMatches({ defenderIf }, [bug], faction)
  expect(holds({ anyKeywords: ['TYRANIDS'] })).toBe(true)
  // The datasheet lists Tyranids, so this match can come only from the faction id, which is
  // written differently from the keyword.
  expect(holds({ anyKeywords: ['Adeptus Custodes'] }, 'adeptus-custodes')).toBe(true)
  expect(holds({ anyKeywords: [] })).toBe(false)
  expect(holds({ noneKeywords: ['monster'] })).toBe(false)
  expect([holds({ maxToughnessBelow: 8 }), holds({ maxToughnessBelow: 7 })]).toEqual([true, false])
})

test('the keywords that a rule asks for can be spread over a unit and its leader', () => {
  const leader = datasheet('leader', { keywords: ['Character'] })
  const squad = datasheet('squad', { keywords: ['Death Company'] })
  // Neither datasheet has both keywords; together they do. Exclusion works the other way: the
  // squad's excluded keyword doesn't rule out the pair, because the leader lacks it.
  const both = { appliesTo: { allKeywords: ['Character', 'Death Company'] } }
  expect(ruleAdmits(both, [leader, squad])).toBe(true)
  expect(ruleAdmits(both, [leader])).toBe(false)
  expect(ruleAdmits({ appliesTo: { excludeKeywords: ['Death Company'] } }, [leader, squad])).toBe(true)
})
