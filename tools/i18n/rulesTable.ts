import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { diceInLanguage, type Lang, TRANSLATED } from '../../src/i18n/tr'
import { withLocalSpacing } from './entryFaults'
import { replaceLongestPhrases, sentenceFormOf, type TextWithPlaceholders } from './rulesForms'

/**
 * The translators' table of rules texts. Sentences that differ only in names and values share one row, with these parts
 * in braces.
 */
const tableOf = (root: string) => join(root, 'tools', 'i18n', 'content', 'rules.tsv')

export type RulesRow = Partial<Record<Lang, string>>

/**
 * Reads the translators' table of rules texts. Each row's key is its English sentence with numbers for the variable
 * parts: "One {0} unit within {1} of it".
 */
export function readRulesTable(root: string): Map<string, RulesRow> {
  const [head = '', ...lines] = readFileSync(tableOf(root), 'utf8').trimEnd().split('\n')
  const languages = head.split('\t') as Lang[]
  return new Map(
    lines.map((line) => {
      const cells = line.split('\t')
      const row: RulesRow = Object.fromEntries(languages.map((language, at) => [language, cells[at]]))
      return [sentenceFormOf(row.en!).form, row]
    }),
  )
}

/**
 * Adds an untranslated row for each rules text that no row fits, and returns all rows. With `prune`, rows that fit no
 * text are deleted.
 */
export function updateRulesTable(
  root: string,
  spoken: readonly TextWithPlaceholders[],
  prune: boolean,
): Map<string, RulesRow> {
  const rows = readRulesTable(root)
  const said = new Set<string>()
  for (const { marked } of spoken) {
    const forms = marked.map((text) => sentenceFormOf(text).form)
    const form = forms.find((known) => rows.has(known)) ?? forms[0]!
    said.add(form)
    if (!rows.has(form)) rows.set(form, { en: marked[0] })
  }
  const unused = [...rows.keys()].filter((form) => !said.has(form))
  if (prune) for (const form of unused) rows.delete(form)
  const sorted = [...rows.values()].sort((a, b) => (a.en! < b.en! ? -1 : 1))
  const waiting = sorted.filter((row) => TRANSLATED.some((language) => !row[language]))
  console.log(`rules.tsv: ${waiting.length} of ${rows.size} rows to translate, ${unused.length} unused`)
  for (const { en } of waiting.slice(0, 20)) console.log(`  ${en}`)
  const languages: Lang[] = ['en', ...TRANSLATED]
  const lines = sorted.map((row) => languages.map((language) => row[language] ?? '').join('\t'))
  writeFileSync(tableOf(root), `${[languages.join('\t'), ...lines].join('\n')}\n`)
  return rows
}

const bracesOf = (text: string) => sentenceFormOf(text).slots.sort().join(' ')

/** Finds translations in which something in braces is lost or misspelt, such as the range in a rule. */
export const rowFaults = ({ en = '', ...locals }: RulesRow): string[] =>
  Object.entries(locals)
    .filter(([, local]) => local && bracesOf(local) !== bracesOf(en))
    .map(
      ([language, local]) => `${language}: ${JSON.stringify(local)} has other braces than the English text`,
    )

/**
 * Looks up the translation of a rules text in the table, and fills in the names and values of this text. Undefined if
 * the table has none.
 */
export function translationOf(
  { marked, boxed }: TextWithPlaceholders,
  rules: ReadonlyMap<string, RulesRow>,
  language: Lang,
  localOf: (slot: string) => string,
): string | undefined {
  for (const text of marked) {
    const { form, slots } = sentenceFormOf(text)
    const { en = '', [language]: local } = rules.get(form) ?? {}
    if (!local) continue
    const places = sentenceFormOf(en).slots
    const nameAt = (place: string) => localOf(slots[places.indexOf(place)] ?? place)
    const sentence = boxed ? nounsFirst(local, (place) => nameAt(place).includes(' ')) : local
    const filled = sentence.replace(/\{([^{}]*)\}/g, (_, place: string) => nameAt(place))
    const shown = withLocalSpacing(language, filled)
    return WORDED[language]?.(shown) ?? shown
  }
}

/**
 * Puts the German noun before long names: "Einheit KASRKIN VON DRAYDENS LANZE", not "KASRKIN VON DRAYDENS
 * LANZE-Einheit".
 */
const nounsFirst = (sentence: string, isLong: (place: string) => boolean): string =>
  sentence.replace(
    /((?:\{[^{}]*\}- (?:und|oder) )*)\{([^{}]*)\}-(\p{L}+)/gu,
    (compound, others: string, place: string, noun: string) =>
      isLong(place) ? `${noun} ${others.replaceAll('}-', '}')}{${place}}` : compound,
  )

/** Corrects the grammar around keywords that were filled in. */
const WORDED: Partial<Record<Lang, (text: string) => string>> = {
  // "CHARAKTERMODELLE", not "CHARAKTERMODELL-Modelle".
  de: (text) => text.replace(/(?<=MODELL)-Modell([a-z()]*)/g, (_, ending: string) => ending.toUpperCase()),
  // Spanish "y" and "o" change before the same sound: "e INFANTERÍA", "u ORKOS".
  es: (text) => text.replace(/ y (?=[[<]?H?I(?![AEOaeo]))/g, ' e ').replace(/ o (?=[[<]?H?O)/g, ' u '),
}

/**
 * Returns a function that translates the names and values in a sentence's braces. Unit names stay English in angle
 * brackets, "<Howling Banshees>", so that the app can show them in the language that the player has chosen for them.
 */
export function translatorForPlaceholders(
  language: Lang,
  nameOf: (name: string) => string | null,
  units: readonly string[],
  keywords: Iterable<string>,
): (slot: string) => string {
  const unitNames = new Set(units)
  const unitKeywords = new Set(units.map((name) => name.toUpperCase()))
  const onCards = new Map([...units, ...keywords].map((name) => [name.toUpperCase(), name]))
  const named = (name: string) => nameOf(name)?.replace(/\s*\n\s*/g, ' ')
  // Translates a single keyword, even in the plural, such as "VEHICLES". Undefined for "GREY KNIGHTS INFANTRY", which
  // is two keywords.
  const localKeyword = (keyword: string) => {
    if (unitKeywords.has(keyword)) return `<${keyword}>`
    const card = onCards.get(keyword)
    const single = onCards.get(keyword.replace(/S$/, ''))
    const local = card ? named(card) : (named(keyword) ?? (single && named(single)))
    // Some keywords are only named in rules and aren't on any card: "HEAVY TRANSPORT".
    const isKeyword = single || card || (local && keyword.includes(' '))
    return isKeyword ? (local ?? keyword).toUpperCase() : undefined
  }
  return (slot) => {
    if (unitNames.has(slot)) return `<${slot}>`
    const bracketed = /^\[(.+)\]$/.exec(slot)?.[1]
    if (bracketed) return `[${(named(bracketed) ?? bracketed).toUpperCase()}]`
    if (/\d/.test(slot) && !/[a-z]/.test(slot)) return diceInLanguage(language, slot)
    return slot === slot.toUpperCase() ? replaceLongestPhrases(slot, localKeyword) : (named(slot) ?? slot)
  }
}
