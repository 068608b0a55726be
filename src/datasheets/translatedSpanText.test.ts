/*
 * Checks how the runs of a rules text are shown when only some names in it have a translation. One
 * small German pack serves spans built by hand, spans from `formatRulesText` and a whole printed
 * text; it is shared module state, so it is removed after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { contentKey, installContent } from '@/i18n/content'
import { installCatalog } from '@/i18n/tr'
import { formatRulesText } from './rulesFormat'
import { printedRulesText, translatedSpanText } from './translatedSpanText'

afterEach(() => {
  installCatalog('en', new Map())
  installContent(null)
})

test('in a text without a translation, keywords are still shown in the reader’s language', () => {
  const pack = {
    Infantry: 'Infanterie',
    'Lethal Hits': 'Tödliche Treffer',
    'Necron Warriors': 'Necron-Krieger',
    Monster: 'Monster',
    Vehicle: 'Fahrzeug',
    VP: 'SP',
    'It has +1 AP.': 'Hat +1 VP.',
  }
  const entries = Object.entries(pack)
  // "or" has a translation only here, yet stays English below: span texts look in the content
  // pack, not in this catalog.
  installCatalog('de', new Map([['or', 'oder']]))
  installContent({
    t: Object.fromEntries(entries.map(([english, local]) => [contentKey(english), local])),
    f: Object.fromEntries(
      entries.map(([english]) => [contentKey(english.toLowerCase()), contentKey(english)]),
    ),
  })
  expect(translatedSpanText({ text: 'INFANTRY', caps: true })).toBe('INFANTERIE')
  expect(translatedSpanText({ text: 'vehicle', caps: true })).toBe('VEHICLE')
  expect(translatedSpanText({ text: '[LETHAL HITS]', keyword: '[LETHAL HITS]' })).toBe('[TÖDLICHE TREFFER]')
  expect(translatedSpanText({ text: 'Lethal Hits', keyword: 'Lethal Hits' })).toBe('Tödliche Treffer')
  // Neither `caps` nor `keyword` is set, so the name is found by its capitals. "CP" matches too,
  // but has no entry and stays.
  expect(translatedSpanText({ text: 'One NECRON WARRIORS unit gains 1CP.' })).toBe(
    'One NECRON-KRIEGER unit gains 1CP.',
  )
  const runs = formatRulesText('Pick a friendly MONSTER or VEHICLE unit.').flat()
  expect(runs.map((run) => translatedSpanText(run)).join('')).toBe(
    'Pick a friendly MONSTER or FAHRZEUG unit.',
  )
  // The second line is already translated, so its "VP" must not be looked up again and become
  // "SP".
  expect(printedRulesText('INFANTRY units have [LETHAL HITS].\nIt has +1 AP.')).toBe(
    'INFANTERIE units have [TÖDLICHE TREFFER].\nHat +1 VP.',
  )
})
