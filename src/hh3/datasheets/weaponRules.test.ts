/*
 * Checks how a weapon's printed cells become rule tokens, and how a token finds its title and
 * text.
 */
import { expect, test } from 'vitest'
import type { HH3Data, HH3WeaponMode } from '../data/records'
import { splitRuleCell, weaponRuleEntry, weaponRuleTokens } from './weaponRules'

test.each([
  ['Breaching (5+), Poisoned (3+, 4+)', ['Breaching (5+)', 'Poisoned (3+, 4+)']],
  [' Heavy\n(D) ,, - , NONE', ['Heavy (D)']],
  [undefined, []],
])('a weapon’s printed rules are split at the commas between them: %s', (cell, rules) => {
  expect(splitRuleCell(cell)).toEqual(rules)
})

const mode = (special: string, traits?: string): HH3WeaponMode => ({ kind: 'ranged', special, traits })

test('a rule that a weapon has with two values gets a chip for each, with the same text, and traits have a text even without data', () => {
  const tokens = weaponRuleTokens({
    name: 'Gun',
    modes: [mode('Rending (5+), Shock’s End', 'Bolt'), mode('Rending (6+), SHOCK’S END', 'bolt')],
  })
  // "SHOCK’S END" and "bolt" repeat earlier labels but for their case, so the first spelling
  // stays. The two values of Rending remain separate.
  expect(tokens.map(({ label }) => label)).toEqual(['Rending (5+)', 'Shock’s End', 'Bolt', 'Rending (6+)'])
  const data = { weaponRules: [{ name: 'Rending (X)', kind: 'special', text: 'It rends.' }] } as HH3Data
  // Both Rendings find "Rending (X)", as values are ignored in the lookup. The data has no entry
  // for the second token, hence undefined.
  expect(tokens.map((token) => weaponRuleEntry(data, token)?.text.slice(0, 9))).toEqual([
    'It rends.',
    undefined,
    'A trait c',
    'It rends.',
  ])
  expect(weaponRuleEntry(undefined, tokens[2]!)?.title).toBe('Bolt (Trait)')
})
