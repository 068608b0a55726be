/*
 * Follows phrases from construction to display, and checks which stored values are accepted as
 * phrases. A phrase holds only English keys and values, and the installed catalogue and content
 * are consulted when it is said. Reading is all or nothing: one bad part rejects the entire
 * record.
 */
import { afterEach, expect, test } from 'vitest'
import { contentKey, installContent } from './content'
import {
  type PhraseValue,
  phrase,
  phraseN,
  phraseOf,
  phraseValueOf,
  say,
  sayEnglish,
  sayValue,
} from './phrase'
import { installCatalog } from './tr'

// The installed language is module state, so a German catalogue left behind would change what
// `say` returns in later tests.
afterEach(() => {
  installCatalog('en', new Map())
  installContent(null)
})

test('a stored phrase is shown to each reader in their own language', () => {
  const said = phraseN(2, '{who} lost {n} model', '{who} lost {n} models', {
    who: { list: [{ tg: 'Infantry' }, phrase('the {x}', { x: 7 })], join: phrase(' and ') },
  })
  expect(sayEnglish(said)).toBe('Infantry and the 7 lost 2 models')
  expect(sayEnglish({ ...said, count: 1 })).toBe('Infantry and the 7 lost 1 model')
  const forms = { one: '{who} verliert {n} Modell', other: '{who} verliert {n} Modelle' }
  // Installed after the phrase was built, yet the same object now speaks German. "the {x}" has no
  // entry, so that part stays English within the German sentence.
  installCatalog(
    'de',
    new Map<string, string | typeof forms>([
      [' and ', ' und '],
      ['~{who} lost {n} models', forms],
    ]),
  )
  installContent({ t: { [contentKey('Infantry')]: 'Infanterie' } })
  expect(say(said)).toBe('Infanterie und the 7 verliert 2 Modelle')
  expect(sayEnglish(said)).toBe('Infantry and the 7 lost 2 models')
  expect(sayValue({ list: ['a', 1] })).toBe('a, 1')
  expect(say(phrase('{a} stays'))).toBe('{a} stays')
})

const vars = (count: number) => Object.fromEntries(Array.from({ length: count }, (_, i) => [`v${i}`, i]))

// Most cases sit just past a limit or break one rule: 401 characters, 25 variables, 61 list items.
// Null variables are refused, whereas leaving them out is fine.
test.each([
  ['a key of 401', { key: 'k'.repeat(401) }],
  ['an empty key', { key: '' }],
  ['a count without its plural', { key: 'k', count: 1 }],
  ['a 25th variable', { key: 'k', vars: vars(25) }],
  ['a name with a dash', { key: 'k', vars: { 'a-b': 1 } }],
  ['a boolean', { key: 'k', vars: { a: true } }],
  ['an infinite number', { key: 'k', vars: { a: Number.POSITIVE_INFINITY } }],
  ['a bare list', { key: 'k', vars: { a: ['x'] } }],
  ['null variables', { key: 'k', vars: null }],
  ['a list of 61', { key: 'k', vars: { a: { list: Array(61).fill(1) } } }],
  ['a text', 'k'],
])('an invalid record of a translatable phrase is refused: %s', (_, value) => {
  expect(phraseOf(value)).toBeNull()
})

// These sizes are exactly the limits, 400 characters and 24 variables, so both bounds are
// inclusive.
test('a valid phrase record is read without its unknown fields', () => {
  expect(phraseOf({ key: 'k'.repeat(400), vars: vars(24), extra: 1 })).toEqual({
    key: 'k'.repeat(400),
    vars: vars(24),
  })
  expect(phraseOf({ key: 'k', vars: {} })).toEqual({ key: 'k', vars: {} })
})

test('a variable called "__proto__" is treated like any other', () => {
  // `JSON.parse` makes "__proto__" an own property, whereas an object literal would set the
  // prototype. "{key}" stays because no variable has that name.
  const read = phraseOf(JSON.parse('{"key":"{__proto__} {key}","vars":{"__proto__":{"key":"x"}}}'))
  expect(Object.keys(read?.vars ?? {})).toEqual(['__proto__'])
  expect(read && say(read)).toBe('x {key}')
})

// The outermost list has depth 0, so the fifth has depth 4, the maximum. Its text at depth 5 still
// passes, because strings are checked before depth; a sixth list is refused, and that null travels
// up to the top.
test('a phrase’s value is rejected if its lists are nested more than five levels deep', () => {
  const nested = (levels: number): PhraseValue => (levels === 0 ? 'text' : { list: [nested(levels - 1)] })
  expect(phraseValueOf(nested(5))).toEqual(nested(5))
  expect(phraseValueOf(nested(6))).toBeNull()
})
