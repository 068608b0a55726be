/*
 * Checks text lookup, plural choice and local formats against small catalogues installed by each
 * test. Every lookup reads the shared language state, so a test must install its language before
 * calling the functions. Where an entry is missing or unusable, the English text is the expected
 * result.
 */
import { afterEach, expect, test } from 'vitest'
import {
  formatDateLocal,
  formatNumberLocal,
  installCatalog,
  installDataLanguage,
  type Lang,
  matchLanguage,
  ordinalLabel,
  printedDateLocal,
  tr,
  trc,
  trn,
  withLocalDecimals,
} from './tr'

// This resets the language of the game data too, since `installCatalog` sets both.
afterEach(() => installCatalog('en', new Map()))

// English has an empty catalogue, so the key itself is filled. Replacement runs once over the
// original text, which is why a value of "{b}" is left alone.
test.each([
  ['no values: placeholders stay', undefined, '{a} of {b}'],
  ['an unknown placeholder stays', { a: 1 }, '1 of {b}'],
  ['null and booleans print nothing', { a: null, b: true }, ' of '],
  ['a value is not filled again', { a: '{b}', b: 2 }, '{b} of 2'],
  ['an inherited name is no value', { a: 0, constructor: 1 } as { a: number }, '0 of {b}'],
])('filling the placeholders of a text: %s', (_, values, expected) => {
  expect(tr('{a} of {b}', values)).toBe(expected)
})

// The cast lets a plural object sit under a plain key, which the types forbid. Only a non-empty
// string counts as a plain translation.
test('an empty translation, or plural forms for a text without a count, fall back to English', () => {
  installCatalog(
    'de',
    new Map<string, string | object>([
      ['Save', ''],
      ['List', {}],
    ]) as never,
  )
  expect([tr('Save'), tr('List'), tr('constructor')]).toEqual(['Save', 'List', 'constructor'])
})

// For English the given catalogue is ignored, so the source texts appear, and 1.5 is plural
// because the fallback compares with exactly 1. In Polish 22 ends in 2 and is "few", but 112
// leaves 12 after division by 100 and is "many".
test.each<[Lang, Record<number, string>]>([
  ['en', { 0: 'many units', 1: 'a unit', 1.5: 'many units' }],
  ['fr', { 0: 'one', 1: 'one', 2: 'other' }],
  ['it', { 0: 'other', 1: 'one' }],
  ['pl', { 0: 'many', 1: 'one', 2: 'few', 5: 'many', 12: 'many', 22: 'few', 102: 'few', 112: 'many' }],
])('each count gets the right plural form in %s', (language, forms) => {
  const entry = { one: 'one', few: 'few', many: 'many', other: 'other' }
  installCatalog(language, new Map([['~many units', entry]]))
  for (const [count, expected] of Object.entries(forms))
    expect(trn(Number(count), 'a unit', 'many units')).toBe(expected)
})

// A Polish 3 needs "few". The first entry offers "other" instead; the second has neither, so the
// English plural is used.
test('a plural entry without the right form falls back to "other", then to English', () => {
  installCatalog(
    'pl',
    new Map([
      ['~{n} units', { other: '{n} jednostki' }],
      ['~{n} games', { one: 'gra' }],
    ]),
  )
  expect(trn(3, 'one unit', '{n} units')).toBe('3 jednostki')
  expect(trn(3, 'one game', '{n} games')).toBe('3 games')
  expect(trn(1, 'one game', '{n} games', { n: 'x' })).toBe('gra')
})

test('characteristics are named in the language of the game data, and abbreviated in that of the app', () => {
  installCatalog(
    'fr',
    new Map([
      ['stat::Move', 'Mouvement'],
      ['stat-abbr::M', 'Mv'],
    ]),
  )
  // Must follow `installCatalog`; in the reverse order French would overwrite the Italian game
  // data and "Move" would give "Mouvement".
  installDataLanguage(
    'it',
    new Map([
      ['stat::Move', 'Movimento'],
      ['stat-abbr::M', 'Mo'],
    ]),
  )
  expect([trc('stat', 'Move'), trc('stat-abbr', 'M')]).toEqual(['Movimento', 'Mv'])
  expect(trc('stat', 'Save')).toBe('Save')
})

test('dates, numbers and ordinals are written in the app’s language', () => {
  expect(formatDateLocal(new Date(0), { year: 'numeric' })).toBeNull()
  // 11 and 111 take "TH" because the last two digits are checked before the last one.
  expect([1, 2, 11, 23, 111].map(ordinalLabel)).toEqual(['1ST', '2ND', '11TH', '23RD', '111TH'])
  expect(formatNumberLocal(1234.5)).toBe('1,234.5')
  expect(withLocalDecimals('2.5')).toBe('2.5')
  // An empty catalogue is enough here, as these formats depend on the language code alone.
  installCatalog('de', new Map())
  // Only a dot between two digits becomes a comma, so the one in "3. Mai" stays.
  expect(['0.75', '60 x 35.5 mm', '3. Mai'].map(withLocalDecimals)).toEqual([
    '0,75',
    '60 x 35,5 mm',
    '3. Mai',
  ])
  expect(printedDateLocal(' 5 march 2025 ')).toBe('5. März 2025')
  expect(printedDateLocal('October 2026')).toBe('Oktober 2026')
  // Unrecognised dates come back unchanged: "Mar" is no full month name, and "March 5 2025" has
  // its day in the wrong place.
  expect(['5 Mar 2025', 'March 5 2025'].map(printedDateLocal)).toEqual(['5 Mar 2025', 'March 5 2025'])
  expect(formatDateLocal(new Date(Number.NaN), {})).toBeNull()
  installCatalog('fr', new Map())
  expect([1, 2].map(ordinalLabel)).toEqual(['1ER', '2E'])
})

// Only the part before the first hyphen or underscore counts, in any case. A missing tag is read
// as empty text and matches nothing.
test.each([
  ['de_AT', 'de'],
  ['PL-pl', 'pl'],
  ['nl-NL', null],
  [undefined, null],
])('the locale tag %s is matched to one of the app’s languages, if possible', (tag, expected) => {
  expect(matchLanguage(tag)).toBe(expected)
})
