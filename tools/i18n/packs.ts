import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { HH3_TRIGGERS } from '../../src/hh3/battle/triggers'
import {
  type ContentPack,
  contentKey,
  contentParts,
  isFoldableName,
  nameInPack,
} from '../../src/i18n/content'
import { glossaryTexts } from '../../src/i18n/glossary'
import { titleCaseWeapon } from '../../src/i18n/naming'
import { colonInLanguage, diceInLanguage, type Lang, TRANSLATED } from '../../src/i18n/tr'
import { builtinEdition } from '../../src/w40k/data/builtin'
import { CORE_STRATAGEMS } from '../../src/w40k/data/coreStratagems'
import { CORE_STRATAGEMS_10E } from '../../src/w40k/data/coreStratagems10e'
import type { Edition, Faction } from '../../src/w40k/data/records'
import { crucibleBook } from '../../src/w40k/lists/crucible/books'
import { type CombatPatrol, patrolBoxes } from '../../src/w40k/lists/formats/patrolBoxes'
import { withLocalSpacing } from './entryFaults'
import { optionHeadings, translatedHeadings } from './optionHeadings'
import { sentenceWithPlaceholders, type TextWithPlaceholders } from './rulesForms'
import { type RulesRow, translationOf, translatorForPlaceholders } from './rulesTable'
import { ruleNameMatcher, ruleSentences } from './rulesTexts'

/** A language's source file: English names and their translations. */
interface Names {
  factions: Record<string, string>
  keywords: Record<string, string>
  /** Abilities of weapons and units. Those with a value are listed without it: "Deadly Demise". */
  rules: Record<string, string>
}

/**
 * Translations by English text: names as they are printed in each language, and texts that no source prints, translated
 * by hand. Most of these are on mission cards.
 */
const TABLES = ['names.tsv', 'written.tsv']

export function readTranslations(root: string, language: Lang): Record<string, string> {
  const folder = join(root, 'tools', 'i18n', 'content')
  const texts = TABLES.flatMap((file) => {
    const [head = '', ...lines] = readFileSync(join(folder, file), 'utf8').trim().split('\n')
    const column = head.split('\t').indexOf(language)
    const rows = column < 0 ? [] : lines.map((line) => line.split('\t'))
    return rows.flatMap((row): [string, string][] =>
      row[column] ? [[row[0]!, withLocalSpacing(language, row[column])]] : [],
    )
  })
  return Object.fromEntries(texts)
}

/** Core stratagems without a translated name. */
export const untranslatedStratagems = (texts: Readonly<Record<string, string>>): string[] =>
  [...new Set([...CORE_STRATAGEMS, ...CORE_STRATAGEMS_10E].map(({ name }) => name))].filter(
    (name) => !texts[name],
  )

/** The factions of both editions: the one built into the app, and the one that it downloads. */
export function factionsOfAllEditions(): Faction[] {
  const served = join(import.meta.dirname, '../../server/files/data/10e.json')
  const tenth: Edition = JSON.parse(readFileSync(served, 'utf8'))
  return [...builtinEdition(() => {}).factions, ...tenth.factions]
}

/** Every short text of the game data: names, keywords, printed values. */
export function gameNames(): Set<string> {
  const names = new Set(glossaryTexts().filter(isFoldableName))
  const visit = (value: unknown) => {
    if (typeof value === 'string') {
      if (isFoldableName(value)) names.add(value)
    } else if (value && typeof value === 'object') Object.values(value).forEach(visit)
  }
  visit(factionsOfAllEditions())
  return names
}

/** The names of units and models, which players may choose to see in English. */
function fieldedNames(): string[] {
  const names = factionsOfAllEditions().flatMap(({ units }) =>
    units.flatMap(({ name, statlines, composition }) => [
      name,
      ...statlines.map(({ label }) => label),
      ...(composition?.models ?? []).map((model) => model.name),
    ]),
  )
  // Also list "Serberys Sulphurhound (Twin phosphor pistols)" as "Serberys Sulphurhound".
  return names.flatMap((name) => [name, name.replace(/ \([^()]*\)$/, '')])
}

/** What a sentence can name in capitals: keywords, armies, units. */
const playedKeywords = () =>
  factionsOfAllEditions().flatMap(({ name, units }) => [
    'Warlord',
    name,
    ...units.flatMap((unit) => [
      ...unit.keywords,
      ...(unit.cardFactionKeywords ?? []),
      ...(unit.modelKeywords ?? []).map(({ keyword }) => keyword),
    ]),
  ])

/**
 * Builds one language's pack of names from the game data. Names that are also `interfaceTexts` are listed even without
 * a translation, so that the app still recognises them as names.
 */
export function buildPack(
  language: Lang,
  { factions, keywords, rules }: Names,
  names: Iterable<string>,
  interfaceTexts: Iterable<string>,
  printed: Readonly<Record<string, string>> = {},
  fielded: readonly string[] = [],
  negated = 'non-{keywords}',
): ContentPack {
  const t: Record<string, string> = {}
  const f: Record<string, string> = {}
  const kw: [string, string][] = []
  const add = (english: string, local: string) => {
    t[contentKey(english)] = local
    f[contentKey(english.toLowerCase())] = contentKey(english)
  }
  for (const [english, local] of Object.entries({ ...printed, ...factions, ...keywords, ...rules }))
    add(english, local)
  for (const [english, local] of Object.entries({ ...keywords, ...rules }))
    if (local !== english) kw.push([english, local])

  const byFold = (table: Record<string, string>) =>
    new Map(Object.entries(table).map(([english, local]) => [english.toLowerCase(), local]))
  const localRules = byFold(rules)
  const localKeywords = byFold(keywords)
  const said = new Set([...interfaceTexts].map((text) => text.toLowerCase()))
  const known = (name: string) => t[contentKey(name)] ?? t[f[contentKey(name.toLowerCase())] ?? '']
  for (const name of names) {
    if (known(name)) continue
    const printedAs = known(name.replace(/\bw\/ ?/, 'with '))
    const { body = '', mode = '' } = contentParts(name) ?? {}
    const [, rule = '', value = ''] = /^(.+?)(\s+(?:\{X\}|\d*D?\d+(?:\+\d*)?"?))$/.exec(name) ?? []
    const [, target = '', roll = ''] = /^Anti[- ](.+?)(\s+\d\+?)$/i.exec(name) ?? []
    const localRule = localRules.get(rule.toLowerCase())
    const localTarget = localKeywords.get(target.toLowerCase())
    const [, limited = '', others = ''] = /^(.+): non-(.+)$/i.exec(name) ?? []
    const localLimited = localRules.get(limited.toLowerCase())
    if (printedAs) add(name, printedAs)
    // In "D-flail - blast", "D-flail" has no translation, so all of it stays English.
    else if (localRules.has(mode.toLowerCase()) && !known(body)) {
      const whole = titleCaseWeapon(`${body} - ${mode}`)
      add(whole, whole)
    } else if (localTarget) {
      add(name, `Anti-${localTarget}${roll}`)
      kw.push([name, `Anti-${localTarget}${roll}`])
    } else if (localLimited) {
      const targets = others.split('/').map((other) => known(other) ?? other)
      const local = `${localLimited}${colonInLanguage(language)} ${negated.replace('{keywords}', targets.join('/'))}`
      add(name, local)
      kw.push([name, local])
    } else if (localRule) add(name, localRule + diceInLanguage(language, value))
    else if (said.has(name.toLowerCase())) f[contentKey(name.toLowerCase())] = contentKey(name)
  }
  const n = [...new Set(fielded.map((name) => contentKey(name.toLowerCase())))].filter((key) => f[key])
  return { t, f, ...(n.length && { n }), kw }
}

/**
 * Marks names and values in the rules of a Combat Patrol box, and replaces short unit names with the full ones: "Necron
 * Warriors" becomes "Amonhotekh's Guard Necron Warriors".
 */
function boxSentences(
  { units, detachment }: CombatPatrol,
  isName: (text: string) => boolean,
): TextWithPlaceholders[] {
  const whole = (name: string) => units.find((unit) => unit.name.endsWith(` ${name}`))?.name ?? name
  return [...ruleSentences(detachment)].map((text) => {
    const { marked } = sentenceWithPlaceholders(text, isName)
    return {
      text,
      boxed: true,
      marked: marked.map((line) => line.replace(/\{([^{}]+)\}/g, (_, name: string) => `{${whole(name)}}`)),
    }
  })
}

/** All texts of the rules: sentences, and the headings over Horus Heresy wargear. */
export function translatableRulesTexts(root: string) {
  const factions = factionsOfAllEditions()
  const heresy: unknown = JSON.parse(readFileSync(join(root, 'server', 'files', 'data', 'hh3.json'), 'utf8'))
  const isName = ruleNameMatcher(factions)
  const crucibles = factions.flatMap(({ id }) => {
    const { texts, rules } = crucibleBook(id)
    return [...texts.values(), ...rules.values()].map((text) => ({ text }))
  })
  const boxes = patrolBoxes()
  const withoutDetachments = boxes.map(({ detachment: _, ...box }) => box)
  const sentences = [...ruleSentences([factions, withoutDetachments, crucibles, heresy, HH3_TRIGGERS])]
  // Sentences of the Combat Patrol boxes' detachments, then of all other rules. If a sentence occurs in both, the later
  // version is used.
  const spoken = [
    ...boxes.flatMap((box) => boxSentences(box, isName)),
    ...sentences.map((text) => sentenceWithPlaceholders(text, isName)),
  ]
  return {
    sentences: [...new Map(spoken.map((sentence) => [sentence.text, sentence])).values()],
    headings: optionHeadings(heresy),
  }
}

/**
 * Writes what the server delivers: two packs for each language, names and rules, and the manifest with their hashes.
 */
export function writePacks(
  root: string,
  interfaceTexts: Iterable<string>,
  { sentences, headings }: ReturnType<typeof translatableRulesTexts>,
  rules: ReadonlyMap<string, RulesRow>,
): void {
  const folder = join(root, 'server', 'files', 'i18n')
  mkdirSync(folder, { recursive: true })
  const content = join(root, 'tools', 'i18n', 'content')
  const onScreens = new Set(interfaceTexts)
  const names = gameNames()
  for (const { text } of sentences)
    for (const [, keyword = ''] of text.matchAll(/\[([^[\]]+)\]/g)) names.add(keyword)
  const fielded = fieldedNames()
  const keywords = playedKeywords()
  const packs: Record<string, { url: string; sha256: string }> = {}
  for (const language of TRANSLATED) {
    const source = JSON.parse(readFileSync(join(content, `${language}.json`), 'utf8'))
    const printed = readTranslations(root, language)
    const catalog = readFileSync(join(root, 'src', 'i18n', 'catalogs', `${language}.json`), 'utf8')
    const interfaceWords = new Map<string, string>(Object.entries(JSON.parse(catalog)))
    const negated = interfaceWords.get('non-{keywords}')
    const pack = buildPack(language, source, names, interfaceTexts, printed, fielded, negated)
    const nameOf = (name: string) => nameInPack(pack, name, interfaceWords)
    const localOf = translatorForPlaceholders(language, nameOf, fielded, keywords)
    const said = sentences.flatMap((sentence): [string, string][] => {
      const local = translationOf(sentence, rules, language, localOf)
      return local ? [[sentence.text, local]] : []
    })
    console.log(
      `${language}: ${sentences.length - said.length} of ${sentences.length} sentences of rules in English`,
    )
    const headed = translatedHeadings(
      headings,
      (heading) => translationOf(heading, rules, language, (name) => name),
      colonInLanguage(language),
    )
    const t = { ...pack.t }
    const spoken: Record<string, string> = {}
    // Texts that the interface also shows go into the names pack: the rules pack isn't always loaded.
    for (const [english, local] of [...said, ...headed])
      (onScreens.has(english) ? t : spoken)[contentKey(english)] = local
    for (const [name, texts] of Object.entries({
      [language]: { ...pack, t },
      [`${language}-rules`]: { t: spoken },
    })) {
      // One text per line, so that a diff shows only what has changed.
      const text = JSON.stringify(texts, null, 1)
      writeFileSync(join(folder, `${name}.json`), text)
      packs[name] = { url: `/i18n/${name}.json`, sha256: createHash('sha256').update(text).digest('hex') }
    }
  }
  writeFileSync(join(folder, 'manifest.json'), `${JSON.stringify({ packs }, null, 2)}\n`)
}
