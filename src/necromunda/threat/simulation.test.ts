/*
 * Checks the attack simulation: its figures for fixed inputs, the limits of a save, the reading of
 * weapon characteristics, and the time taken with huge numbers. `odds` lays the values a test
 * names over one plain attack.
 */
import { expect, test } from 'vitest'
import { measureCpuTime } from '@/platform/testing/measureCpuTime'
import { type NecroAttackInput, necroAttackBase, printedNumber, simulateNecroAttack } from './simulation'

const UNTOUCHED: NecroAttackInput = {
  ...necroAttackBase(),
  hitMod: 0,
  rerollMisses: false,
  toughness: 3,
  wounds: 1,
  save: 6,
  saveBonus: 0,
}
const odds = (more: Partial<NecroAttackInput> = {}) => simulateNecroAttack({ ...UNTOUCHED, ...more })

test('the same attack always has the same odds', () => {
  // Exact figures hold because the seed comes from the inputs. The last three add up to `pWound`,
  // 0.21375: the target has 1 wound, so any unsaved wound leads to an Injury roll.
  expect(odds()).toMatchObject({
    pHit: 0.51025,
    pWound: 0.21375,
    pInjured: 0.07275,
    pSerious: 0.103625,
    pOoa: 0.037375,
  })
  const fury = { attacks: 3, skill: 3, strength: 4, ap: 1, lethality: 2, damage: 2, rerollMisses: true }
  const { pHit, pWound, avgWoundsLost } = odds({ ...fury, toughness: 4, wounds: 2, save: 4 })
  // Damage 2 takes both wounds at once, so the average lost is twice the chance of a wound: 2 ×
  // 0.6515 = 1.303.
  expect([pHit, pWound, avgWoundsLost]).toEqual([0.999125, 0.6515, 1.303])
})

test('a bonus lets a fighter without armour save on a roll of 6; a roll of 2 fails even with a save of 2+', () => {
  const woundsWith = (more: Partial<NecroAttackInput>) => odds({ strength: 6, skill: 2, ...more }).pWound
  const unsaved = woundsWith({ save: 7 })
  expect(woundsWith({ save: 7, saveBonus: 1 }) / unsaved).toBeCloseTo(5 / 6, 1)
  expect(woundsWith({ save: 2 }) / unsaved).toBeCloseTo(2 / 6, 1)
  // Exactly equal: 4 plus 3 makes 7, which is no save, and the seed doesn't include save or AP, so
  // the same dice are rolled.
  expect(woundsWith({ save: 4, ap: 3 })).toBe(unsaved)
})

test.each([
  ['s - 2', 1],
  ['S', 3],
  ['S+2', 5],
  ['-', 3],
  ['', 3],
  ['5', 5],
  ['4+', 4],
  ['-1', -1],
])('the weapon characteristic "%s" on a Strength of 3 is read as %i', (text, value) => {
  expect(printedNumber(text, 3, 3)).toBe(value)
})

test('an attack with huge numbers from a share code can’t freeze the app', () => {
  const working = measureCpuTime(() => {
    const { pHit } = odds({ attacks: 1_000_000_000, lethality: 99_999_999, wounds: 10 })
    // Attacks are capped at 100 per run, still enough at 4+ for all runs to get a hit.
    expect(pHit).toBe(1)
  })
  expect(working).toBeLessThan(2000)
})
