/*
 * Checks the simulated averages and chances for shots and fights, the choice of blocks behind
 * them, and the reading of weapon text. Weapons are built from printed text through
 * `parseWeaponRules`, so most cases run the parser and the simulation together. The exact decimals
 * depend on the seeds, the number of runs and the order in which random numbers are drawn.
 */
import { expect, test } from 'vitest'
import { bestBlocks, type KTFighter, type KTShootInput, simulateFight, simulateShoot } from './simulation'
import { parseWeaponRules } from './weaponRules'

const weapon = (atk: number, hit: string, dmg: string, wr = '') => ({
  atk,
  hit,
  dmg,
  rules: parseWeaponRules(wr),
})
const shot = (more: Partial<KTShootInput> = {}) =>
  simulateShoot({ ...weapon(4, '3+', '3/4'), save: '3+', wounds: 8, ...more })
/**
 * With 5000 runs, each average or chance is a whole count divided by 5000, a multiple of 0.0002,
 * so four decimals pin it down.
 */
const to4 = (value: number) => expect.closeTo(value, 4)

test('a shot does the expected average damage in the open, in cover and against an obscured target', () => {
  const open = shot()
  expect(open).toMatchObject({ avgDamage: to4(3.2792), pDown: to4(0.0932), pInjured: to4(0.1852) })
  expect(open.spread[0]).toBeCloseTo(0.3608, 4)
  // One entry for each damage from 0 to 7, and a last one for 8 or more.
  expect(open.spread).toHaveLength(9)
  expect(shot({ cover: true }).avgDamage).toBeCloseTo(2.7148, 4)
  expect(shot({ obscured: true }).avgDamage).toBeCloseTo(0.9606, 4)
  // Punishing needs a critical success, which is impossible against an obscured target.
  const punishing = weapon(4, '3+', '3/4', 'Punishing')
  expect(shot({ ...punishing, obscured: true }).avgDamage).toBeCloseTo(0.9606, 4)
})

test('the weapon rules and the injury of a shooter change the average damage of a shot', () => {
  // Injury turns 3+ into 4+, so the Hot roll hurts on 1, 2 or 3: (2 + 4 + 6) / 6 is about 2 damage
  // per shot.
  const hot = { ...weapon(4, '3+', '4/5', 'Piercing 1, Hot, Lethal 5+'), save: '4+', injured: true }
  expect(shot(hot)).toMatchObject({ avgDamage: to4(6.4282), pDown: to4(0.431), hotSelf: to4(1.9796) })
})

test('both operatives in a fight to the end do the expected average damage', () => {
  const attacker: KTFighter = { ...weapon(5, '3+', '4/5'), wounds: 15 }
  const defender: KTFighter = { ...weapon(4, '4+', '3/4'), wounds: 8 }
  expect(simulateFight(attacker, defender)).toMatchObject({
    avgToDefender: to4(7.7878),
    avgToAttacker: to4(0.962),
    pDefenderDown: to4(0.7958),
  })
})

// The first four arguments are normal hits, critical hits, normal saves and critical saves. In the
// first row, two saves stop the critical hit and the third stops a normal one, which leaves 3;
// blocking both normal hits would leave 4.
test.each<[string, Parameters<typeof bestBlocks>, number]>([
  [
    'two saves for a critical hit, one for a normal',
    [2, 1, 3, 0, { damage: [3, 4], reductions: [], brutal: false }],
    3,
  ],
  ['Brutal', [2, 1, 3, 0, { damage: [3, 4], reductions: [], brutal: true }], 10],
  [
    'one save is no help against a critical hit',
    [0, 1, 1, 0, { damage: [3, 4], reductions: [], brutal: false }],
    4,
  ],
  [
    'a reduction of the first hit alone',
    [3, 0, 0, 0, { damage: [3, 4], reductions: [{ by: 1, first: true }], brutal: false }],
    8,
  ],
])('the defender blocks so as to take the least damage: %s', (_, args, damage) => {
  expect(bestBlocks(...args)).toBe(damage)
})

test('a shot without dice does no damage, a shot that can’t miss does full damage, and both operatives can fall in one fight', () => {
  expect(shot({ atk: 0 })).toMatchObject({ avgDamage: 0, pDown: 0 })
  // Accurate is capped at the 4 attack dice, and Piercing 3 leaves no defence die to retain for
  // cover, so each run does 4 × 3 damage.
  const sure = shot({ rules: parseWeaponRules('Accurate 9, Piercing 3'), cover: true })
  expect(sure.avgDamage).toBe(12)
  const both = { ...weapon(4, '2+', '1/1', 'Lethal 2+, Devastating 9'), wounds: 4 }
  const { pDefenderDown, pAttackerDown, pBothStand } = simulateFight(both, both)
  // The sum can pass 1 because both sides apply Devastating before anyone's wounds are checked.
  expect(pDefenderDown + pAttackerDown).toBeGreaterThan(1.9)
  expect(pBothStand).toBeLessThan(0.01)
})

test('weapon rules are read as datacards print them', () => {
  expect(
    parseWeaponRules('Range 8", Accurate 1, Accurate 1, 2" Devastating 3, Piercing Crits 1*'),
  ).toMatchObject({
    accurate: 2,
    devastating: 3,
    piercingCrits: 1,
    piercing: 0,
  })
  expect(parseWeaponRules('Seek Light, Lethal 5+, lethal 4+, Heavy (Dash only)')).toMatchObject({
    seek: true,
    critOn: 4,
  })
})
