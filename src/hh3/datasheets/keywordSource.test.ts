/*
 * Checks which words of a text become keywords and what looking them up returns. The tests share
 * one source, built from a small data set.
 */
import { expect, test } from 'vitest'
import type { HH3Data } from '../data/records'
import { HH3_NO_KEYWORDS, hh3KeywordSource } from './keywordSource'

const SPECIAL = [
  'Fear (X)',
  'Feel No Pain',
  'Feel No Pain Ever',
  'Deep Strike',
  'Armour+ (Heavy) Plate',
  'Semper-Fi',
  "Emperor's Gift",
  'Rending',
  'A',
]

/**
 * "Rending (4+)" has the same base name as the weapon rule "Rending", which is read first, so
 * "Another text." is not used. Traits and rules without a text stay out of the index.
 */
const DATA = {
  id: 'hh3',
  weaponRules: [
    ...SPECIAL.map((name) => ({ name, kind: 'special', text: `**${name}** is a rule.` })),
    { name: 'Power', kind: 'trait', text: 'A trait.' },
  ],
  factions: [
    {
      id: 'a',
      name: 'A',
      units: [
        {
          id: 'u',
          name: 'U',
          roles: [],
          models: [],
          rules: [
            { name: 'Rending (4+)', description: 'Another text.' },
            { name: 'Old Guard', description: 'Old.', kind: 'trait' },
            { name: 'No Text' },
          ],
        },
      ],
    },
  ],
  battle: { statuses: { list: [{ name: 'Pinned', effect: 'It stays.' }] } },
} as unknown as HH3Data

const source = hh3KeywordSource(DATA)
const marked = (text: string, english?: string) =>
  source.runs(text, english).flatMap(({ keyword }) => keyword ?? [])

// In "Deep Strike (1)nd", the "n" after the bracket fails the lookahead, so the pattern gives up
// the optional value and matches the name alone. A value of more than 16 characters is left out in
// the same way.
test.each([
  ['Fear is a feeling.', []],
  ['It has Fear (2), or the Fear Special Rule.', ['Fear (2)', 'Fear']],
  ['the fear (2), Fear special rule, Fear (a value that is far too long)', []],
  ['Feel No Pain-like, Feel No Painful, Feel No Pain (5+).', ['Feel No Pain (5+)']],
  ['Feel No Pain Ever, Feel No Pain (this value is too long)', ['Feel No Pain Ever', 'Feel No Pain']],
  ['Deep Strike (1)nd', ['Deep Strike']],
  ['Armour+ Plate or ArmourX Plate', ['Armour+ Plate']],
  ['Semper-Fi', ['Semper-Fi']],
  ['The Emperor’s Gift', ['Emperor’s Gift']],
  ['Pinned, not Pinnedly. unPinned', ['Pinned']],
  ['Power (2), Old Guard, No Text, A (2)', []],
])('only words that refer to a rule are marked as keywords in: %s', (text, keywords) => {
  expect(marked(text)).toEqual(keywords)
  // Splitting a text into runs must not lose or change a character.
  expect(
    source
      .runs(text)
      .map((run) => run.text)
      .join(''),
  ).toBe(text)
})

test('a rule that the English text marks as a "Special Rule" is also found in a translation', () => {
  const english = 'The Fear Special Rule counts, but A does not.'
  // No value or "Special Rule" follows "Fear" here, so it is marked only because the English text
  // yields it. "A" is left out, as names of one character get no pattern.
  expect(marked('Die Sonderregel Fear zählt, A aber nicht.', english)).toEqual(['Fear'])
})

test('looking up "Rending (5+)" finds the text of the rule "Rending", and keeps the value in the title', () => {
  expect(source.lookup(' Rending (5+)')).toMatchObject({ title: 'Rending (5+)', text: 'Rending is a rule.' })
  // The index is a `Map`, so a property name that plain objects inherit finds nothing.
  expect(source.lookup('constructor')).toBeNull()
  expect(hh3KeywordSource(DATA)).toBe(source)
  expect(hh3KeywordSource(undefined)).toBe(HH3_NO_KEYWORDS)
})
