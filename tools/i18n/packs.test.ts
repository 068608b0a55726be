/*
 * Checks the packs that the server delivers, and small packs built in memory from a few names.
 * Most tests install a catalogue and a language's packs, then call lookup functions that take only
 * the English text, so the installed language is state that the tests share. The delivered packs
 * are read from disk: a change to the translations shows up here only after `writePacks` has run.
 * Tests for completeness look up each text and list those that come back unchanged.
 */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import {
  installContent,
  installRuleTexts,
  keywordEnglish,
  nameInPack,
  tg,
  tgHeresy,
  tgModel,
  tgRule,
} from '../../src/i18n/content'
import { lookupKeyword } from '../../src/i18n/glossary'
import { installCatalog, installDataLanguage, type Lang, TRANSLATED } from '../../src/i18n/tr'
import primaryMissions from '../../src/w40k/data/primaryMissions.json'
import { SECONDARY_INFO } from '../../src/w40k/data/secondaryCards'
import { TWISTS } from '../../src/w40k/data/twists'
import { COMMON_REACTIONS, RULEBOOK_RULES } from '../game-data/hh3/rulebook'
import { buildPack, readTranslations, untranslatedStratagems } from './packs'

const root = join(import.meta.dirname, '..', '..')
const files = join(root, 'server', 'files')
const served = (path: string) => readFileSync(join(files, path), 'utf8')

/**
 * Loads both packs of a language, names and rules. The interface catalogue is separate, so each
 * test installs it before calling this.
 */
function install(language: Lang) {
  installContent(JSON.parse(served(`i18n/${language}.json`)))
  installRuleTexts(JSON.parse(served(`i18n/${language}-rules.json`)))
}

// What a test installs outlives it. Without this reset, a later test could find the previous
// test's language.
afterEach(() => {
  installCatalog('en', new Map())
  installContent(null)
})

test('the manifest lists every pack with the hash of its file', () => {
  const { packs } = JSON.parse(served('i18n/manifest.json'))
  // The order counts too: `writePacks` goes through `TRANSLATED` and adds each language's names
  // before its rules, and `Object.keys` keeps that order.
  expect(Object.keys(packs)).toEqual(TRANSLATED.flatMap((language) => [language, `${language}-rules`]))
  // The hash is taken over the exact text of the file, so even a change of whitespace in a pack
  // fails here until the manifest is written again.
  for (const { url, sha256 } of Object.values<{ url: string; sha256: string }>(packs))
    expect(createHash('sha256').update(served(url)).digest('hex')).toBe(sha256)
})

test('printed keywords are translated with their value, and recognised by their translation', () => {
  installCatalog('de', new Map(Object.entries({ 'non-{keywords}': 'nicht {keywords}' })))
  install('de')
  // The pairs cover a value with dice (D3 becomes W3), capitals, two keywords joined by a slash,
  // an excluded keyword, and a name that is the same in both languages.
  for (const [english, local] of [
    ['Sustained Hits D3', 'Trefferhagel W3'],
    ['ANTI-VEHICLE 4+', 'Anti-Fahrzeug 4+'],
    ['Anti-Monster/vehicle 4+', 'Anti-Monster/Fahrzeug 4+'],
    ['Sustained Hits 2: non-Monster/Vehicle', 'Trefferhagel 2: nicht Monster/Fahrzeug'],
    ['Orks', 'Orks'],
  ] as const)
    expect(tg(english)).toBe(local)
  // The way back ignores case and also restores the English dice: W3 becomes D3.
  expect(keywordEnglish('TREFFERHAGEL W3')).toBe('Sustained Hits D3')
  expect(lookupKeyword('Anti-Fahrzeug 4+')?.title).toBe('Anti-FAHRZEUG 4+')
})

test('an English name that stands for two things is translated for each of them', () => {
  installCatalog('fr', new Map([['Chosen', 'Choisi']]))
  install('fr')
  // "Overlord" has one translation as a name and another as a rule. "Chosen" is in the catalogue
  // as "Choisi", but the game name takes precedence, so it stays as it is.
  expect([tg('Overlord'), tgRule('Overlord'), tg('Chosen')]).toEqual(['Tétrarque', 'Suzerain', 'Chosen'])
  expect([tg('Flamer'), tgModel('Flamer')]).toEqual(['Lance-flammes', 'Flamer'])
})

test('players who keep unit names in English also see them in the stat lines', () => {
  installCatalog('de', new Map())
  installContent(JSON.parse(served('i18n/de.json')), { englishNames: true })
  // The second name has its weapons in parentheses. It has to stay English as well, although the
  // pack's list of unit names may be matched without them.
  const models = ['Rubric Marine', 'Serberys Sulphurhound (Twin phosphor pistols)']
  expect(models.map(tgModel)).toEqual(models)
})

/** All texts in fields with these names, at any depth. */
function said(fields: readonly string[], value: unknown): string[] {
  // `typeof null` is "object", so null has to be ruled out separately. Arrays pass this check:
  // their indices serve as field names, which leads to the objects inside them.
  if (!value || typeof value !== 'object') return []
  return Object.entries(value).flatMap(([field, inner]) =>
    typeof inner === 'string' ? (fields.includes(field) ? [inner] : []) : said(fields, inner),
  )
}

test.each(TRANSLATED)(
  'the texts of mission cards are translated, even after they have been reworded: %s',
  (language) => {
    installCatalog(language, new Map())
    install(language)
    // Setting `choice` to undefined keeps the texts below it out of the search. `when` and `label`
    // are collected only from the fixed and tactical parts of a card.
    const cards = Object.values(SECONDARY_INFO).flatMap((card) => [
      ...said(['whenDrawn', 'note', 'action'], { ...card, choice: undefined }),
      ...said(['when', 'label'], [card.fixed, card.tactical]),
    ])
    const missions = said(['rules', 'action', 'round', 'when', 'text'], primaryMissions)
    const twists = said(['text', 'terrainNote'], TWISTS)
    expect([...cards, ...missions, ...twists].filter((text) => tg(text) === text)).toEqual([])
  },
)

test.each(TRANSLATED)('the texts of every Horus Heresy battle are translated: %s', (language) => {
  installCatalog(language, new Map())
  install(language)
  const { missions = [], secondaries = {}, scoring = {}, challenge, psychicRules, vehicle } = RULEBOOK_RULES
  // `said` finds texts by the name of their field. In the parts listed last, the values themselves
  // are the texts, so they are taken whatever their key is.
  const texts = [
    ...said(['trigger', 'effect'], { COMMON_REACTIONS, RULEBOOK: RULEBOOK_RULES }),
    ...missions.map(({ name }) => name),
    ...[secondaries, scoring, challenge?.rules, psychicRules?.rules, vehicle?.rules].flatMap((part) =>
      Object.values(part ?? {}),
    ),
  ]
  expect(texts.filter((text) => tgHeresy(text) === text)).toEqual([])
})

/** Each file stores its records as JSON strings. */
const effectsOf = (folder: string): unknown[] =>
  readdirSync(folder)
    .filter((name) => name.endsWith('.json'))
    .flatMap((name) => JSON.parse(readFileSync(join(folder, name), 'utf8')) as string[])
    .map((line) => JSON.parse(line))

test.each(TRANSLATED)('the conditions on the simulator’s switches are translated: %s', (language) => {
  installCatalog(language, new Map())
  install(language)
  // The two editions are stored differently, but `said` searches at any depth, so they can go into
  // one array.
  const effects = [
    effectsOf(join(root, 'src/w40k/data/editions/11e/effects')),
    JSON.parse(served('data/10e.json')),
  ]
  // Leave out names, which begin with a capital, and texts such as "+1 S", which are the same in any language.
  const given = said(['choice'], effects).filter((text) => /^[^A-Z].*[a-z]{2}/.test(text))
  expect(given.filter((text) => tg(text) === text)).toEqual([])
})

test('with English game data, a game name stays English even if the interface uses the same text', () => {
  // Neither name has a translation. "Retreat" is also an interface text, compared without regard
  // to case, so the pack lists it in `f` without an entry in `t`. "Zap" gets no entry at all.
  const pack = buildPack(
    'pl',
    { factions: {}, keywords: {}, rules: {} },
    ['Retreat', 'Zap'],
    ['RETREAT', 'Lists'],
  )
  installCatalog(
    'pl',
    new Map([
      ['Retreat', 'Odwrót'],
      ['Zap', 'Zap!'],
    ]),
  )
  // The interface is Polish while the game data is English. The pack serves only as an index of
  // names: "Retreat" is recognised and stays English, and "Zap" falls through to the catalogue.
  installDataLanguage('en', new Map())
  installContent(null, { index: pack })
  expect([tg('Retreat'), tg('Zap')]).toEqual(['Retreat', 'Zap!'])
})

test.each([
  ['Deadly Demise 2D6', 'Gefährliches Ende 2W6'],
  ['➤ D-flail - blast', '➤ D-Flail - Blast'],
  ['Battle Sister w/ Simulacrum', 'Sororita mit Simulacrum'],
  ['Blast: non-Titanic', 'Explosiv: non-Titanic'],
])('a name that cards print differently is translated: %s', (name, shown) => {
  const rules = { 'Deadly Demise': 'Gefährliches Ende', Blast: 'Explosiv' }
  const printed = { 'Battle Sister with Simulacrum': 'Sororita mit Simulacrum' }
  // Each name takes another branch of `buildPack`: a rule with a value, a weapon's mode, "w/" read
  // as "with", and an excluded keyword. In the last, "non-" stays because no `negated` pattern is
  // passed, and "Titanic" because it has no translation.
  const pack = buildPack('de', { factions: {}, keywords: {}, rules }, [name], [], printed)
  expect(nameInPack(pack, name)).toBe(shown)
})

test('a core stratagem without a translation is refused', () => {
  const texts = readTranslations(root, 'pl')
  expect(untranslatedStratagems(texts)).toEqual([])
  // An empty translation counts as missing. All other names keep their Polish text, so exactly
  // this one is reported.
  expect(untranslatedStratagems({ ...texts, 'Rapid Ingress': '' })).toEqual(['Rapid Ingress'])
})
