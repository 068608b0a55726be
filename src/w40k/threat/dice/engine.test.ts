/*
 * Checks the exact damage calculation in three ways: against fractions worked out by hand, against
 * fixed decimals, and by comparing two ways of calculating the same attack. Small builders fill in
 * a plain weapon or model, so a test names just the fields it is about. Most tests send these
 * through resolveAttacks and read the damage, the models slain or each weapon's share. The
 * comparison test instead follows the attacks one by one through the in-order functions and
 * expects the same chances from the engine.
 */
import { describe, expect, test } from 'vitest'
import { seededRandom } from '@/basics/seededRandom'
import type { DefenderInput, ReRollToken, RollKind, SlotProfile, WeaponInput } from '../records'
import { attackParametersOf } from './attackParameters'
import { atLeast, constant, mean, parseDice } from './distributions'
import { resolveAttackGroups, resolveAttacks } from './engine'
import { averageDamageTransitions, strikeInOrder, woundStateTransitions } from './inOrder'
import { woundTrackOf } from './track'

/**
 * With no skill every attack hits, so tests that leave it null start their sums at the wound roll.
 * Changing a default here changes the expected numbers of many tests.
 */
const weapon = (fields: Partial<WeaponInput> = {}): WeaponInput => ({
  name: 'gun',
  count: 1,
  attacks: constant(1),
  skill: null,
  strength: 4,
  ap: 0,
  damage: constant(1),
  kind: 'ranged',
  ...fields,
})

/**
 * A save of 7 can't be rolled on a D6, so a plain model fails every save.
 */
const model = (fields: Partial<SlotProfile> = {}): SlotProfile => ({
  save: 7,
  invuln: null,
  fnp: null,
  fnpMortalsOnly: false,
  fnpVsMortals: null,
  ...fields,
})

const five: DefenderInput = { toughness: 4, save: 3, woundTrack: [2, 2, 2, 2, 2] }
const squad = weapon({ count: 10, attacks: constant(2), skill: 3, ap: -1 })
const lascannons = weapon({ count: 2, skill: 3, strength: 9, ap: -4, damage: parseDice('D6') })
/**
 * Tokens with the same id are one shared re-roll. Two weapons that both use the default id
 * therefore compete for it, and a test needs another id to give a weapon its own.
 */
const once = (rolls: RollKind[], id = 'once'): ReRollToken[] => [{ id, rolls }]

test('the average damage of ten models against five is exact: in the open, in cover, and with a second weapon before or after', () => {
  const open = resolveAttacks([squad], five)
  // Twenty attacks that hit on 3+, wound on 4+ and meet a save of 4+ after AP average 20 × 2/3 ×
  // 1/2 × 1/2 = 3.3333. The result is slightly lower because damage beyond the unit's ten wounds
  // is lost.
  expect(open.expEffectiveDamage).toBeCloseTo(3.333211, 6)
  expect(open.expModelsSlain).toBeCloseTo(1.416726, 6)
  expect(open.pUnitDestroyed).toBeCloseTo(0.000599, 6)
  // Cover lowers the average to about 20 × 1/2 × 1/2 × 1/2 = 2.5, as if the hits needed 4+ instead
  // of 3+.
  expect(resolveAttacks([squad], { ...five, cover: true }).expEffectiveDamage).toBeCloseTo(2.499993, 6)
  const dealt = (weapons: WeaponInput[]) => resolveAttacks(weapons, five).perWeapon.map((row) => row.expDealt)
  expect(dealt([squad, lascannons]).map((part) => part.toFixed(6))).toEqual(['3.333211', '1.674964'])
  // The order matters because a D6 of damage is partly wasted on a model that has already lost a
  // wound. The lascannons deal more to fresh models than after the squad.
  expect(dealt([lascannons, squad]).map((part) => part.toFixed(6))).toEqual(['1.994170', '3.319831'])
})

test('Devastating Wounds are dealt after the weapon’s other wounds', () => {
  const target = { toughness: 4, save: 2, woundTrack: [1, 1], perModel: [model({ save: 2 }), model()] }
  const result = resolveAttacks([weapon({ attacks: constant(2), devastating: true })], target)
  // Each attack wounds normally with 1/3 and critically with 1/6. Two criticals give 1/36. One of
  // each gives 2 × 1/18 × 1/6, as the normal wound must first get past the 2+ save. Two normal
  // ones give 1/9 × 1/6. Together that is 7/108; dealing wounds in the order rolled would give
  // 12/108.
  expect(result.modelsSlain[2]).toBeCloseTo(7 / 108, 12)
})

test('an invulnerable save that ends with the first lost wound doesn’t stop later attacks', () => {
  const archon = { toughness: 3, save: 7, woundTrack: [4], perModel: [model({ invuln: 2, frail: true })] }
  // Wounding on 2+ has a chance of 5/6. While the model is unharmed, its 2+ save fails on 1/6 of
  // these, which gives 5/36; once it is hurt, no save is left.
  const [shielded, hurt] = [5 / 36, 5 / 6]
  const both = shielded + shielded * hurt + (1 - shielded) * shielded
  const twice = weapon({ attacks: constant(2), strength: 6 })
  expect(resolveAttacks([twice], archon).expEffectiveDamage).toBeCloseTo(both, 12)
  // A damage re-roll can't change a fixed damage of 1, so two single shots must give the same
  // average as one weapon with two attacks.
  const shots = [1, 2].map(() => weapon({ strength: 6, rerollOne: once(['damage']) }))
  expect(resolveAttacks(shots, archon).expEffectiveDamage).toBeCloseTo(both, 12)
})

test('an effect that turns a roll into a 6 makes it critical, or makes damage the highest possible', () => {
  const target = { toughness: 4, save: 7, woundTrack: [9, 9] }
  const dealt = (rolls: RollKind[], more: Partial<WeaponInput> = {}) => {
    const rerollOne = [{ id: 'six', rolls, six: true as const }]
    return resolveAttacks([weapon({ rerollOne, ...more })], target).expEffectiveDamage
  }
  // Rolls of 1 to 3 become a 6, so 2/3 of the attacks are critical and score two hits. A 4 or 5 is
  // already a hit and is left alone.
  const explosive = { skill: 4, sustained: constant(1) }
  expect(dealt(['hit'], explosive)).toBeCloseTo((1 / 3) * 0.5 + (2 / 3) * 2 * 0.5, 12)
  expect(dealt(['wound'], { rerollWound: 'failed' })).toBe(1)
  // Rolls of 1 to 3 become 6, while 4 and 5 are kept, being above the average of 3.5. Nine wounds
  // per model leave room for the highest damage.
  expect(dealt(['damage'], { damage: parseDice('D6') })).toBeCloseTo((0.5 * (3 * 6 + 4 + 5 + 6)) / 6, 12)
})

test('the average damage is exact for a weapon with Lethal Hits, Devastating Wounds and Sustained Hits', () => {
  const blades = weapon({
    count: 5,
    attacks: constant(3),
    skill: 3,
    damage: constant(2),
    kind: 'melee',
    lethal: true,
    devastating: true,
    sustained: constant(1),
  })
  const result = resolveAttacks([blades], five)
  // Without a limit the average would be 15 × 13/54 × 2 = 7.22. A lethal hit skips the wound roll
  // and so can't be devastating, but its extra hit still rolls to wound. The limit of ten wounds
  // brings it down to 6.74.
  expect(result.expEffectiveDamage).toBeCloseTo(6.740482, 6)
  expect(result.pUnitDestroyed).toBeCloseTo(0.290939, 6)
})

describe('single re-rolls', () => {
  const horde: DefenderInput = { toughness: 1, save: 7, woundTrack: new Array(9).fill(1) }
  // Strength 4 wounds toughness 1 on 2+, so dividing the damage by 5/6 gives the average hits.
  // Nine models are more than these few shots can kill, so no hit is lost.
  const hits = (weapons: WeaponInput[]) =>
    resolveAttacks(weapons, horde).perWeapon.map((row) => (row.expDealt * 6) / 5)
  const shot = weapon({ skill: 4, rerollOne: once(['hit']) })

  test('a re-roll that one weapon has spent is gone for the attacker’s next weapon, but not for the next attacker', () => {
    // The first attack hits with 1/2 + 1/2 × 1/2 = 3/4. It leaves the re-roll unspent half of the
    // time, so the second hits with 1/2 × 3/4 + 1/2 × 1/2 = 5/8.
    expect(hits([{ ...shot, attacks: constant(2) }])[0]).toBeCloseTo(3 / 4 + 5 / 8, 12)
    const [first, second] = hits([shot, shot])
    expect([first, second]).toEqual([expect.closeTo(3 / 4, 12), expect.closeTo(5 / 8, 12)])
    expect(hits([shot, { ...shot, rerollOne: once(['hit'], 'its own') }])[1]).toBeCloseTo(3 / 4, 12)
    const group = { weapons: [shot], defender: horde }
    const [, other] = resolveAttackGroups([group, group]).perWeapon
    expect(other!.expDealt).toBeCloseTo((3 / 4) * (5 / 6), 12)
  })

  test('a damage re-roll isn’t spent if the model dies anyway', () => {
    const cannon = weapon({ strength: 8, damage: parseDice('D6'), rerollOne: once(['damage']) })
    const target = { toughness: 4, save: 7, woundTrack: [2] }
    const result = resolveAttacks([cannon], target)
    // Only a 1 fails to kill the model, so only a 1 is re-rolled: 5/6 × (5/6 × 2 + 1/6 × 11/6) =
    // 1.643519.
    expect(result.expEffectiveDamage).toBeCloseTo(1.643519, 6)
    // Raw damage ignores the model's wounds, so every roll below the average is re-rolled.
    expect(mean(result.perWeapon[0]!.rawDamage())).toBeCloseTo((5 / 6) * 4.25, 12)
    // Rolls of 1 to 3 are replaced by an average of 3.5 and the others average 5, which makes
    // 4.25.
    expect(result.perWeapon[0]!.expRawDamage).toBeCloseTo((5 / 6) * 4.25, 12)
  })

  test('the re-roll that fits the fewest kinds of roll is spent first, and none on a roll that is re-rolled for free', () => {
    const tokens = [...once(['hit', 'wound'], 'either'), ...once(['hit'], 'hit')]
    // The re-roll for hits only is spent first, which leaves the other one for the wound roll.
    const [dealt] = resolveAttacks([weapon({ skill: 4, rerollOne: tokens })], {
      ...horde,
      toughness: 4,
    }).perWeapon
    expect(dealt!.expDealt).toBeCloseTo((3 / 4) * (3 / 4), 12)
    // The first shot re-rolls its failed hit for free, so the shared token is still there for the
    // second.
    expect(hits([{ ...shot, rerollHit: 'failed' }, shot])[1]).toBeCloseTo(3 / 4, 12)
  })
})

/** A random weapon and target for each seed. */
function anyAttack(seed: number) {
  // All choices draw from one sequence, in the order written. Adding or moving a pick changes the
  // attack that each later draw gives, and so what a seed number in a failure message stands for.
  const random = seededRandom(seed)
  const pick = <T>(values: readonly T[]): T => values[Math.floor(random() * values.length)]!
  const dice = () => parseDice(pick(['1', '2', 'D3', 'D6', 'D3+1']))
  const attacker = weapon({
    count: pick([1, 2, 4]),
    attacks: dice(),
    damage: dice(),
    skill: pick([null, 3, 4]),
    ap: pick([0, -1, -2]),
    strength: pick([3, 4, 8]),
    lethal: pick([true, false]),
    devastating: pick([true, false]),
    sustained: pick([undefined, constant(1), parseDice('D3')]),
    critWoundOn: pick([6, 4]),
    apOnCritWound: pick([0, 2]),
    rerollHit: pick(['none', 'ones', 'noncrit'] as const),
    rerollWound: pick(['none', 'failed'] as const),
  })
  const saves = () => model({ save: pick([3, 5]), fnp: pick([null, 5]), fnpVsMortals: pick([null, 4]) })
  const target = {
    toughness: 4,
    save: 3,
    woundTrack: [1, 3, 2, 2],
    perModel: [saves(), saves(), saves(), saves()],
  }
  return { attacker, target }
}

test('the fast calculation gives the same result as following each attack in order', () => {
  for (let seed = 0; seed < 150; seed++) {
    const { attacker, target } = anyAttack(seed)
    const figures = attackParametersOf(attacker, target)
    const track = woundTrackOf(target.woundTrack)
    const before = new Float64Array(track.size)
    before[0] = 1
    const ordered = strikeInOrder(figures, before, woundStateTransitions(figures, track))
    // For lethal weapons whose saves differ on a critical wound, the engine itself follows the
    // attacks in order. The other seeds compare the counted wounds with the ordered ones.
    const { effectiveDamage, perWeapon } = resolveAttacks([attacker], target)
    effectiveDamage.forEach((p, lost) => {
      expect(p, `seed ${seed}, ${lost} wounds`).toBeCloseTo(ordered.state[lost]!, 11)
    })
    const [row] = perWeapon
    // A single entry of 1 means that there are no re-roll tokens and ignores the target's wounds.
    expect(row!.expRawDamage, `seed ${seed}`).toBeCloseTo(
      strikeInOrder(figures, Float64Array.of(1), averageDamageTransitions(figures)).damage,
      10,
    )
    // The full distribution is built separately from the average, so the two have to be compared.
    expect(mean(row!.rawDamage())).toBeCloseTo(row!.expRawDamage, 10)
  }
})

test('more than sixty critical wounds all land', () => {
  // The 180 attacks cause 150 critical wounds on average. Even if a 5+ roll ignores a third of
  // them, about 100 remain for the unit's 60 wounds.
  const storm = weapon({ count: 20, attacks: constant(9), devastating: true, critWoundOn: 2 })
  const target = { toughness: 4, save: 2, fnp: 5, woundTrack: new Array(20).fill(3) }
  expect(resolveAttacks([storm], target).expEffectiveDamage).toBeGreaterThan(59.9)
})

test('results from the cache equal those calculated without it', () => {
  const memory: Parameters<typeof resolveAttacks>[2] = []
  resolveAttacks([squad, lascannons], five, memory)
  // The first squad's result comes from the cache; the second starts from the state stored with
  // it, where only the lascannons have struck so far.
  const known = resolveAttacks([squad, squad], five, memory)
  expect(known.effectiveDamage).toEqual(resolveAttacks([squad, squad], five).effectiveDamage)
  // The same cache must not return the five-model state for a unit of two. Five entries cover 0 to
  // 4 lost wounds.
  expect(resolveAttacks([squad], { ...five, woundTrack: [2, 2] }, memory).effectiveDamage).toHaveLength(5)
})

test('a target without models counts as destroyed; no attacks, or attacks on different targets, are errors', () => {
  const nobody = resolveAttacks([squad], { ...five, woundTrack: [] })
  // The only state is zero wounds lost, which is also the last one, so it counts as destroyed with
  // certainty.
  expect([nobody.pUnitDestroyed, nobody.modelsSlain]).toEqual([1, [1]])
  expect(atLeast(resolveAttacks([{ ...squad, count: 0 }], five).modelsSlain, 1)).toBe(0)
  expect(() => resolveAttackGroups([])).toThrow('resolveAttackGroups: no attacks')
  const group = { weapons: [squad], defender: five }
  // Only the wounds per model are compared, so groups may differ in the target's other values.
  const other = { weapons: [squad], defender: { ...five, woundTrack: [1] } }
  expect(() => resolveAttackGroups([group, other])).toThrow('the attacks disagree on the target')
})
