/*
 * Tests the steps between a text in the source and its translation: collecting its key, checking
 * what a translator wrote for it, and setting French spaces. The inputs are literals, so no
 * catalog file is read. The collector reports through the `found` object it is given, which the
 * test reads after the call.
 */
import { expect, test } from 'vitest'
import type { Lang } from '../../src/i18n/tr'
import { entryFaults, frenchSpacing, type TranslationEntry } from './entryFaults'
import { collectTextsFrom } from './sourceTexts'

test('all texts of a component are found, and a text that can’t be read from the code is reported', () => {
  const found = { keys: new Set<string>(), unread: [] }
  const code = `
    import { phraseN } from '@/i18n/phrase'
    import { tr, trc, trk, trn as counted } from '@/i18n/tr'
    import { phrase } from './rules'
    const pattern = phrase('of another module')
    const label = trk('Two ' + 'parts')
    const said = phraseN(n, '{n} game', '{n} games')
    export const View = () => <Text>{tr(on ? 'On' : \`Off\`)} {trc('nav', 'Lists')} {tr(label)} {counted(2, 'a', 'b')}</Text>
    trk(other)
  `
  collectTextsFrom(code, 'View.tsx', found)
  // The `phrase` of './rules' adds no key while `counted` does, since the import decides and not
  // the name. A plural text is stored by its plural form behind '~', so counted(2, 'a', 'b') gives
  // '~b'.
  expect([...found.keys]).toEqual(['Two parts', '~{n} games', 'On', 'Off', 'nav::Lists', '~b'])
  expect(found.unread).toEqual(['View.tsx:9 trk'])
})

// The last column is the number of faults. A plural form may leave out {n}, as 'jednostka' does.
test.each<[string, Lang, string, TranslationEntry, number]>([
  ['a correct translation', 'de', '{a} of {b}', '{b}: {a}', 0],
  ['a lost placeholder', 'de', '{a} of {b}', '{b}', 1],
  ['a doubled placeholder', 'de', '{a}', '{a}{a}', 1],
  ['a lost space', 'it', ' · {a}', '· {a}', 1],
  ['a no-break space before a colon in French', 'fr', ': yes', '\u00a0: oui', 0],
  ['a no-break space before a colon in German', 'de', ': yes', '\u00a0: ja', 1],
  ['a text with a context', 'pl', 'nav::Lists', 'Listy', 0],
  ['one text in place of the plural forms', 'pl', '~{n} units', '{n} jednostek', 1],
  ['a missing plural form', 'pl', '~{n} units', { one: '{n} jednostka', few: '{n} jednostki' }, 1],
  [
    'a missing plural form that "other" replaces',
    'pl',
    '~{n} units',
    { one: 'jednostka', other: '{n} jednostek' },
    0,
  ],
  ['a text without translation', 'pl', '~{n} units', { one: '', few: '', many: '' }, 0],
])('faults are found in what a translator writes: %s', (_, language, key, entry, faults) => {
  expect(entryFaults(language, key, entry)).toHaveLength(faults)
})

test('French no-break spaces are set automatically', () => {
  // The colon in 12:30 has no space after it, so it stays as it is.
  expect(frenchSpacing('Liste: « A »; à 12:30 : "b", 50 %')).toBe(
    'Liste\u00a0: «\u00a0A\u00a0»\u00a0; à 12:30\u00a0: "b", 50\u00a0%',
  )
})
