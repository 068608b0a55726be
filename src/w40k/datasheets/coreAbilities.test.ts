/*
 * Checks that the explanations of core abilities follow the edition and carry the value printed
 * with the name. The expected fragments are English, so the tests depend on untranslated texts.
 */
import { expect, test } from 'vitest'
import { coreAbilityRule } from './coreAbilities'

const textOf = (name: string, edition: '10e' | '11e' = '11e') => coreAbilityRule(name, edition)?.text

test('core abilities use the distances of the edition', () => {
  expect(textOf('Deep Strike')).toContain('more than 8"')
  expect(textOf('Deep Strike', '10e')).toContain('more than 9"')
  expect(textOf('Stealth')).toContain('Benefit of Cover')
  expect(textOf('Stealth', '10e')).toContain('Hit rolls')
})

test('the value printed with an ability appears in its text', () => {
  // With no printed value the text falls back to 12". A remark in parentheses must not hide the
  // value before it, and an unknown ability gives undefined.
  expect(textOf('Lone Operative')).toContain('more than 12" away')
  expect(textOf('Lone Operative 18"')).toContain('more than 18" away')
  expect(textOf('Deadly Demise D3+3')).toContain('suffers D3+3 mortal wounds')
  expect(textOf('Deadly Demise 2D6')).toContain('suffers 2D6 mortal wounds')
  expect(textOf('Deadly Demise D6+3 (Szarekh model only)')).toContain('suffers D6+3 mortal wounds')
  expect(textOf('Oath of Moment')).toBeUndefined()
})
