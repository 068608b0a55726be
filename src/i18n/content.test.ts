/*
 * Checks how game texts are translated from a small German pack, and which source wins when the
 * interface catalog knows the same word. The installed pack, the languages and the translations
 * that tg remembers are shared state outside the tests, so a setup installs them before each test
 * and a teardown replaces them afterwards. Tests that need another language, name setting or pack
 * install it themselves before they translate. Most expectations go through tg, which looks up the
 * whole text first and then tries its parts.
 */
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import {
  type ContentPack,
  contentKey,
  contentParts,
  installContent,
  installLateTexts,
  installRuleTexts,
  keywordEnglish,
  nameInPack,
  onTextsChanged,
  shownName,
  tg,
  tgHeresy,
  tgRule,
} from './content'
import { installCatalog, installDataLanguage, type Lang } from './tr'

/**
 * Two kinds of entries need treatment after lookup: a line break in a translation becomes a space
 * if the English text is on one line, and a name in angle brackets is translated separately by tg.
 */
const WORDS: Record<string, string> = {
  'Plasma pistol': 'Plasmapistole',
  supercharge: 'Überladung',
  'Bolt pistol': 'Boltpistole',
  Sergeant: 'Sergeant DE',
  Intercessor: 'Interzessor',
  'Oath of Moment': 'Eid\ndes Augenblicks',
  Warlord: 'Kriegsherr',
  'Sustained Hits': 'Trefferhagel',
  'This unit can shoot again.': 'Diese Einheit kann noch einmal schießen.',
  'It can lead one unit of these.': 'Es kann eine <Intercessor>-Einheit anführen.',
  'An INTERCESSOR leads it.': 'Eine <INTERCESSOR>-Einheit führt sie an.',
}

/**
 * The table f lets "WARLORD" be found: its own hash isn't in t, but the hash of "warlord" leads
 * through f to the hash of "Warlord", and so to "Kriegsherr". In kw, "Sustained Hits" has another
 * translation than in t, which shows that keywordEnglish reads kw.
 */
const pack: ContentPack = {
  t: Object.fromEntries(Object.entries(WORDS).map(([english, local]) => [contentKey(english), local])),
  f: Object.fromEntries(
    ['Warlord', 'Intercessor'].map((name) => [contentKey(name.toLowerCase()), contentKey(name)]),
  ),
  n: [contentKey('intercessor')],
  u: [contentKey('Lists')],
  kw: [
    ['Infantry', 'Infanterie'],
    ['Sustained Hits', 'Anhaltende Treffer'],
  ],
}
/**
 * "Warlord" and "Sergeant" are translated differently here than in the pack, so that a result
 * reveals its source.
 */
const interfaceTexts = new Map([
  ['Lists', 'Listen'],
  ['WHEN', 'WANN'],
  ['Warlord', 'Feldherr'],
  ['Sergeant', 'Unteroffizier'],
])

/**
 * installContent also clears the translations that tg remembers. Without that, a second call
 * within a test would still give results for the previous language or name setting.
 */
function install(language: Lang, englishNames = false) {
  installCatalog(language, interfaceTexts)
  installContent(pack, { englishNames })
}

beforeEach(() => install('de'))
afterEach(() => {
  installCatalog('en', new Map())
  installContent(null)
})

test('the key of a game text is the one under which the language packs store its translation', () => {
  // These keys are fixed values because a change to the hash or to the spacing rules would make
  // every stored translation impossible to find. In the second text, each run of spaces, no-break
  // spaces and line breaks counts as one space, so its key is that of "Oath of Moment".
  expect(contentKey('a')).toBe('262p94epp1d')
  expect(contentKey(' Oath\u00a0 of\nMoment ')).toBe('612fy91qwd')
})

test.each([
  ['whole name, printed on two lines', 'Oath of Moment', 'Eid des Augenblicks'],
  ['another case', 'WARLORD', 'Kriegsherr'],
  [
    'arrow, mode and suffix',
    '➤ Plasma pistol  - supercharge (Codex)',
    '➤ Plasmapistole - Überladung (Codex)',
  ],
  ['a lone arrow', '➤', '➤'],
  ['count', '2x Bolt pistol', '2x Boltpistole'],
  ['dice', '2D6+3', '2W6+3'],
  ['a keyword’s raised value', 'Sustained Hits D3+1', 'Trefferhagel W3+1'],
  ['label', 'WHEN: Warlord', 'WANN: Kriegsherr'],
  ['pair', 'Intercessor: Bolt pistol', 'Interzessor: Boltpistole'],
  ['parentheses and number', 'Intercessor (Sergeant) #2', 'Interzessor (Sergeant DE) #2'],
  ['lines', '• Bolt pistol\n\nWarlord\nNobody', '• Boltpistole\n\nKriegsherr\nNobody'],
  ['kept in English although the interface has the word', 'Lists', 'Lists'],
  ['unknown', 'constructor', 'constructor'],
])('a game text is translated in whatever form it is printed, if it is known: %s', (_, english, local) => {
  // The first call works out the translation, the second reads it from the remembered ones. Both
  // must agree.
  expect(tg(english)).toBe(local)
  expect(tg(english)).toBe(local)
})

test('names of the Horus Heresy stay in English, alone and in lists, but its texts are translated', () => {
  const words = {
    'The foe flees.': 'Der Feind flieht.',
    'hh3::Direct Hit': 'Volltreffer',
    'hh3::Take one. Or two': 'Nimm 1. Oder 2',
  }
  const t = Object.fromEntries(Object.entries(words).map(([english, local]) => [contentKey(english), local]))
  installContent({ ...pack, t: { ...pack.t, ...t } })
  // A line without an "hh3::" entry reaches tg only if it ends in a full stop or colon, or
  // contains a full stop and a space. Names therefore stay in English even though the pack
  // translates them, while "6+D3" is handled as dice.
  expect(['Warlord', '2x Bolt pistol', 'Direct Hit', 'Take one. Or two', '6+D3'].map(tgHeresy)).toEqual([
    'Warlord',
    '2x Bolt pistol',
    'Volltreffer',
    'Nimm 1. Oder 2',
    '6+W3',
  ])
  expect(tgHeresy('The foe flees.\n• Bolt pistol')).toBe('Der Feind flieht.\n• Bolt pistol')
})

test('a rule is translated sentence by sentence, or not at all', () => {
  const known = 'This unit can shoot again. It can lead one unit of these.'
  const local = 'Diese Einheit kann noch einmal schießen. Es kann eine Interzessor-Einheit anführen.'
  // "It flies." has no entry, and one missing sentence discards the translations of the others, so
  // that no text mixes two languages.
  expect([known, `Oath of Moment: ${known}`, `${known} It flies.`].map(tg)).toEqual([
    local,
    `Eid des Augenblicks: ${local}`,
    `${known} It flies.`,
  ])
  expect(tg('An INTERCESSOR leads it.')).toBe('Eine INTERZESSOR-Einheit führt sie an.')
  // The pack lists only the name in lower case, but the comparison ignores case, so "INTERCESSOR"
  // stays in English too.
  install('de', true)
  expect(tg(known)).toBe(local.replace('Interzessor', 'Intercessor'))
  expect(tg('An INTERCESSOR leads it.')).toBe('Eine INTERCESSOR-Einheit führt sie an.')
})

test('in French, there is a space between a label and its colon', () => {
  install('fr')
  // The label and its colon follow the interface language; the name after it still comes from the
  // German pack.
  expect(tg('WHEN: Warlord')).toBe('WANN\u00a0: Kriegsherr')
})

test('if the player wants unit names in English, only those stay in English', () => {
  install('de', true)
  expect([tg('Intercessor'), tg('Warlord')]).toEqual(['Intercessor', 'Kriegsherr'])
  // shownName looks in the pack directly and so ignores the choice of English names.
  expect(shownName('Intercessor')).toBe('Interzessor')
})

describe('with a Polish interface and English game data', () => {
  // This runs after the outer setup, so the German pack is still installed until a test calls
  // installContent.
  beforeEach(() => {
    installCatalog('pl', interfaceTexts)
    installDataLanguage('en', new Map())
  })

  test('a game name that is also an interface word stays in English', () => {
    installContent(null, { index: pack })
    // "Warlord" is in the index and is returned before the catalog is asked. "Lists" is in neither
    // t nor f of the index, so the catalog translates it.
    expect([tg('Warlord'), tg('sergeant'), tg('Lists')]).toEqual(['Warlord', 'sergeant', 'Listen'])
    expect(shownName('Warlord')).toBeNull()
  })

  test('without an index of game texts, the interface’s translation of a word is used', () => {
    installContent(null)
    expect(tg('Warlord')).toBe('Feldherr')
  })
})

test('the name of an untranslated rule is title-cased', () => {
  // In the second name, only the list in parentheses is translated, item by item; "Aura" has no
  // entry and stays.
  const names = ['shock assault', 'shock assault (Aura, Warlord)', 'Oath of Moment', 'Rite - Oath of Moment']
  expect(names.map(tgRule)).toEqual([
    'Shock Assault',
    'Shock Assault (Aura, Kriegsherr)',
    'Eid des Augenblicks',
    'Rite - Eid des Augenblicks',
  ])
})

// A value is split off before the lookup, and its dice letter becomes D again: "2W6+3" gives
// "2D6+3". An unknown keyword comes back untouched, including its outer spaces.
test.each([
  [' infanterie ', 'Infantry'],
  ['ANHALTENDE TREFFER W3', 'Sustained Hits D3'],
  ['Anhaltende Treffer 2W6+3', 'Sustained Hits 2D6+3'],
  ['Anhaltende Treffer 2', 'Sustained Hits 2'],
  [' Unbekannt 2 ', ' Unbekannt 2 '],
])('the keyword %s is turned back into English if it is known', (printed, english) => {
  expect(keywordEnglish(printed)).toBe(english)
})

test('a name can be looked up in a pack that is not installed', () => {
  expect(nameInPack(pack, 'Warlord (Codex)')).toBe('Kriegsherr (Codex)')
  expect(nameInPack({}, 'Lists', interfaceTexts)).toBe('Listen')
  expect(nameInPack({}, 'Nobody', interfaceTexts)).toBeNull()
  expect(contentParts('Plain name')).toBeNull()
})

test('listeners are notified of late texts only if these change something that was already shown', () => {
  const redraw = vi.fn()
  onTestFinished(onTextsChanged(redraw))
  const rules = (english: string, local: string) => ({ t: { [contentKey(english)]: local } })
  // Calling tg is what marks a text as shown. "It moves." is remembered in English, since it has
  // no translation yet.
  tg('Warlord')
  tg('It moves.')
  installLateTexts(() => installRuleTexts(rules('It shoots.', 'Es schießt.')))
  expect(redraw).not.toHaveBeenCalled()
  // Installing rules clears the remembered texts, but the comparison after the first installation
  // translated them again. That is why "It moves." still counts as shown here.
  installLateTexts(() => installRuleTexts(rules('It moves.', 'Es bewegt sich.')))
  expect(redraw).toHaveBeenCalledOnce()
})
