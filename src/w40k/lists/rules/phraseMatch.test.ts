/*
 * Pins how a rule's phrase finds a unit by name or keyword, comparing whole words with plurals and
 * case ignored. The last test covers the two wider matchers, for exclusions and Leader texts.
 */
import { expect, test } from 'vitest'
import { matchesExclusion, matchesLeaderPhrase, unitMatchesPhrase } from './phraseMatch'
import { sheet } from './testing'

test.each([
  ['Intercessor Squad', 'Intercessor Squads', true],
  ['Intercessor Squad', 'Squad', true],
  ['Intercessor Squad', 'Inter', false],
  ['Captain in Terminator Armour', 'CAPTAIN', true],
  ['Captaincy', 'captain', false],
  ["Kâhl's Guard", 'hl', false],
  ['Intercessor Squad', ' ', false],
])('%s matches the phrase "%s" if compared by whole words: %s', (name, phrase, matches) => {
  expect(unitMatchesPhrase(sheet(name), phrase)).toBe(matches)
})

test('“EPIC HEROES” in an exclusion matches an Epic Hero, and “TERMINATOR CHARACTER” in a Leader ability matches a unit with both keywords', () => {
  // Dropping only the “s” would leave “heroe”, so this match needs the pass that strips “es”.
  expect(matchesExclusion(sheet('Lord', ['Epic Hero']), 'EPIC HEROES')).toBe(true)
  const lord = sheet('Lord', ['Terminator', 'Character'])
  expect(matchesLeaderPhrase(lord, 'TERMINATOR CHARACTER')).toBe(true)
  // The plain matcher wants the phrase as one keyword or inside the name.
  expect(unitMatchesPhrase(lord, 'TERMINATOR CHARACTER')).toBe(false)
})
