/*
 * Tests the glossary through its public functions: how printed keywords are matched, filled in and
 * limited to targets, what happens in German, and how a unit's abilities serve as the fallback.
 * Most cases run on the built-in English texts; the German one installs its own small content
 * first.
 */
import { afterEach, expect, test } from 'vitest'
import { contentKey, installContent } from './content'
import {
  allGlossaryEntries,
  GLOSSARY_COUNT,
  glossaryKey,
  glossaryNames,
  hasKeywordRules,
  lookupKeyword,
  lookupKeywordOrAbility,
  placeholdersAsLetters,
} from './glossary'
import { installCatalog } from './tr'

// The language and content are shared module state, so without this reset the German case would
// change the results of later tests.
afterEach(() => {
  installCatalog('en', new Map())
  installContent(null)
})

// Columns: the keyword as printed, the expected title, and a part of the expected text. "Sustained
// Hits" without a number keeps {X}, while "Blast" falls back to its default of 1.
test.each([
  ['SUSTAINED HITS 1', 'Sustained Hits 1', 'scores 1 more'],
  ['[Sustained Hits D3 + 1]', 'Sustained Hits D3+1', 'scores D3+1 more'],
  ['Sustained Hits', 'Sustained Hits {X}', '{X}'],
  ['Blast', 'Blast', 'makes 1 more'],
  ['Blast 2', 'Blast', 'makes 2 more'],
  ['[ANTI-INFANTRY 4+]', 'Anti-INFANTRY 4+', 'with the INFANTRY keyword, an unmodified wound roll of 4+'],
  [
    'Anti-Non-Monster/vehicle 2+',
    'Anti-non-MONSTER/VEHICLE 2+',
    'without the MONSTER/VEHICLE keyword, an unmodified wound roll of 2+',
  ],
  ['Close-Quarters', 'Close-quarters', 'engaged'],
  ['Lethal Hits (non-VEHICLE)', 'Lethal Hits (non-VEHICLE)', 'that do not have the VEHICLE keyword.'],
  [
    'Devastating Wounds: MONSTER',
    'Devastating Wounds (MONSTER)',
    'against targets with the MONSTER keyword.',
  ],
  ['Lance (NON-VEHICLE)', 'Lance (NON-VEHICLE)', 'against targets with the NON-VEHICLE keyword.'],
])('the glossary explains the keyword %s', (printed, title, text) => {
  const entry = lookupKeyword(printed)
  expect(entry?.title).toBe(title)
  expect(entry?.text).toContain(text)
})

test('an entry shown by itself contains no placeholder', () => {
  // Sorting puts Aircraft and Anti first, so the first two entries are enough to check the letters
  // for {X}, {KW} and {Y}.
  const shown = allGlossaryEntries().map(({ title, text }) => placeholdersAsLetters(`${title}: ${text}`))
  expect(shown.filter((text) => /[{}]/.test(text))).toEqual([])
  expect(shown.slice(0, 2).join()).toContain('Anti-X Y+: Against a unit with the X keyword')
})

test('words that only look like keywords have no entry', () => {
  // "Antigrav" lacks the separator after "anti", and "constructor" would be found if the glossary
  // were a plain object instead of a Map.
  expect(['Antigrav', 'constructor', '', undefined].map(hasKeywordRules)).toEqual([
    false,
    false,
    false,
    false,
  ])
  expect(glossaryKey('ANTI-VEHICLE 5+')).toBe('anti')
})

test('with German game data, the glossary finds German keywords, and names the target of “Anti-Infantry” in German', () => {
  installCatalog('de', new Map())
  // SWARM and the Melta text are left out on purpose of this map, so the checks below also cover
  // words that stay English. "(DE)" shows that the translated template was used.
  const t = { Infantry: 'Infanterie', 'Anti-{KW} {Y}': 'Anti-{KW} {Y} (DE)', Heavy: 'Schwer' }
  installContent({
    t: Object.fromEntries(Object.entries(t).map(([english, local]) => [contentKey(english), local])),
    kw: [['Heavy', 'Schwer']],
  })
  // The glossary is keyed in English, so this works only if the `kw` pair leads from "Schwer" back
  // to "Heavy".
  expect(lookupKeyword('SCHWER')?.title).toBe('Schwer')
  // The sentence has no translation here, yet the dice inside it are still converted from D3 to
  // W3.
  expect(lookupKeyword('Melta D3')?.text).toContain('Add W3')
  expect(lookupKeyword('Anti-Infantry 4+')?.title).toBe('Anti-INFANTERIE 4+ (DE)')
  expect(lookupKeyword('Lance (INFANTRY/SWARM)')?.title).toBe('Lance (INFANTERIE/SWARM)')
})

test('a keyword without an entry is explained by the unit’s abilities', () => {
  // The first ability comes close to the printed name too, but has no description and must be
  // passed over.
  const abilities = [
    { name: 'Oath of Moments', description: '' },
    { name: 'Oath of Moment', description: 'Pick a unit.' },
    { name: 'Bang', description: 'It roars ([SHOCK]: hits cause panic).' },
  ]
  expect(lookupKeywordOrAbility('Oaths of the Moment', abilities)).toEqual({
    title: 'Oath of Moment',
    kind: 'keyword',
    from: 'datasheet',
    text: 'Pick a unit.',
  })
  // A term explained inside another ability's description carries no `from`, unlike an ability
  // found by its name.
  expect(lookupKeywordOrAbility('SHOCK', abilities)).toEqual({
    title: 'Shock',
    kind: 'keyword',
    text: 'Hits cause panic',
  })
  expect(lookupKeywordOrAbility('Nothing', abilities)).toBeNull()
  expect(lookupKeywordOrAbility('SHOCK')).toBeNull()
})

test('the glossary has 29 entries, sorted by title', () => {
  const titles = allGlossaryEntries().map((entry) => entry.title)
  expect([GLOSSARY_COUNT, titles[0], titles.at(-1)]).toEqual([29, 'Aircraft', 'Twin-linked'])
  // One fewer than the entries: the Anti title still holds {KW} after its roll is cut off, so it
  // is no fixed name to highlight.
  expect(glossaryNames()).toHaveLength(28)
  expect(glossaryNames()).toEqual(expect.arrayContaining(['Cleave', 'Melta', 'Rapid Fire', 'Sustained Hits']))
})
