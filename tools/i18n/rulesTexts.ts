import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type ContentPack, contentNormal, nameInPack } from '../../src/i18n/content'
import { sentencesOf } from '../../src/i18n/sentences'
import { type Lang, TRANSLATED } from '../../src/i18n/tr'
import type { Faction } from '../../src/w40k/data/records'
import { eachLongest, formOf, marked } from './rulesForms'

/** The fields of the game data that hold rules in sentences. */
const PROSE = new Set(
  'description text effect target when restrictions trigger ruleText wargearText note'.split(' '),
)

/** Every sentence of rules that the data says, each once. */
export function ruleSentences(data: unknown): Set<string> {
  const sentences = new Set<string>()
  const visit = (value: unknown, field: string) => {
    if (typeof value === 'string') {
      if (PROSE.has(field)) for (const sentence of proseOf(value)) sentences.add(sentence)
    } else if (Array.isArray(value)) for (const item of value) visit(item, field)
    else if (value && typeof value === 'object')
      for (const [name, inner] of Object.entries(value)) visit(inner, name)
  }
  visit(data, '')
  return sentences
}

const proseOf = (text: string): string[] =>
  text
    .split('\n')
    .map((line) => contentNormal(line.replace(/^\s*[•▪■◦]\s*/, '')))
    .flatMap((line) => sentencesOf(line).map((sentence) => sentence.text))
    .filter((sentence) => /[a-z]{2}/.test(sentence) && (/[.!?:]$/.test(sentence) || PHRASE.test(sentence)))

/** What a list can hold besides names: "6" of a friendly unit". */
const PHRASE = /^[a-z\d]| models? /

/** Names that sentences use as words of their own. */
const PLAIN_WORDS = new Set(
  'Advance,Bodyguard,Cover,Enhancements,Fall Back,Leader,Orders,Stratagems,Support'.split(','),
)

/** What sentences call by the name that stands over its card. */
export function ruleNames(factions: readonly Faction[]): (text: string) => boolean {
  const named = factions.flatMap((faction) => [
    faction,
    ...(faction.armyRules ?? []),
    ...faction.units.flatMap((unit) => [
      unit,
      ...unit.abilities,
      ...unit.weapons,
      ...(unit.composition?.models ?? []),
    ]),
    ...(faction.detachments ?? []).flatMap((detachment) => [
      detachment,
      ...(detachment.rules ?? []),
      ...(detachment.enhancements ?? []),
      ...(detachment.stratagems ?? []),
    ]),
  ])
  const names = new Set(named.map(({ name }) => name))
  return (text) => names.has(text) && !PLAIN_WORDS.has(text)
}

/** The forms of sentences in all languages: a row each, with what changes in braces. */
const tableOf = (root: string) => join(root, 'tools', 'i18n', 'content', 'rules.tsv')

export type Row = Partial<Record<Lang, string>>

/** By form, its English sentence and the translations. */
export function readRules(root: string): Map<string, Row> {
  const [head = '', ...lines] = readFileSync(tableOf(root), 'utf8').trimEnd().split('\n')
  const languages = head.split('\t') as Lang[]
  return new Map(
    lines.map((line) => {
      const cells = line.split('\t')
      return [
        formOf(cells[0]!).form,
        Object.fromEntries(languages.map((language, at) => [language, cells[at]])),
      ]
    }),
  )
}

/** What the app says, and how it can stand in the table: with what changes in braces. */
export interface Spoken {
  text: string
  /** The first one is added where the table has none. */
  marked: readonly string[]
}

/** With its names in braces or without: the Horus Heresy keeps its names as printed, so there they are words. */
export const spokenSentence = (text: string, isName: (text: string) => boolean): Spoken => ({
  text,
  marked: [marked(text, isName), marked(text, () => false)],
})

/** Adds an empty row for each new form. With `prune`, those that nothing has any more are dropped. */
export function updateRules(root: string, spoken: readonly Spoken[], prune: boolean): void {
  const rows = readRules(root)
  const said = new Set<string>()
  for (const { marked } of spoken) {
    const forms = marked.map((text) => formOf(text).form)
    const form = forms.find((known) => rows.has(known)) ?? forms[0]!
    said.add(form)
    if (!rows.has(form)) rows.set(form, { en: marked[0] })
  }
  const kept = [...rows].filter(([form]) => said.has(form) || !prune).map(([, row]) => row)
  kept.sort((a, b) => (a.en! < b.en! ? -1 : 1))
  const languages: Lang[] = ['en', ...TRANSLATED]
  const lines = kept.map((row) => languages.map((language) => row[language] ?? '').join('\t'))
  writeFileSync(tableOf(root), `${[languages.join('\t'), ...lines].join('\n')}\n`)
}

/** The translation that the text's form has, with its own places filled in. */
export function translationOf(
  { marked }: Spoken,
  rules: ReadonlyMap<string, Row>,
  language: Lang,
  localOf: (slot: string) => string,
): string | undefined {
  for (const text of marked) {
    const { form, slots } = formOf(text)
    const { en = '', [language]: local } = rules.get(form) ?? {}
    if (!local) continue
    const places = formOf(en).slots
    return local.replace(/\{([^{}]*)\}/g, (_, place: string) => localOf(slots[places.indexOf(place)]!))
  }
}

/** "6" dice carry another letter in some languages. */
const DIE: Partial<Record<Lang, string>> = { de: 'W', pl: 'K' }

/** What stands in a place, as the reader's cards print it. Units are named by the app: they may stay in English. */
export function localSlots(
  language: Lang,
  pack: ContentPack,
  units: readonly string[],
  keywords: Iterable<string>,
) {
  const isUnit = new Set(units)
  const isKeyword = new Set([...units, ...keywords].map((name) => name.toUpperCase()))
  const named = (name: string) => nameInPack(pack, name)?.replace(/\s*\n\s*/g, ' ')
  // "GREY KNIGHTS INFANTRY" are two keywords, "VEHICLES" are several of one.
  const local = (keyword: string) =>
    isKeyword.has(keyword)
      ? (named(keyword) ?? keyword).toUpperCase()
      : isKeyword.has(keyword.replace(/S$/, '')) && named(keyword.replace(/S$/, ''))?.toUpperCase()
  return (slot: string): string => {
    if (isUnit.has(slot)) return `<${slot}>`
    const bracketed = /^\[(.+)\]$/.exec(slot)?.[1]
    if (bracketed) return `[${(named(bracketed) ?? bracketed).toUpperCase()}]`
    if (/\d/.test(slot) && !/[a-z]/.test(slot)) return slot.replace('D', DIE[language] ?? 'D')
    return slot === slot.toUpperCase() ? eachLongest(slot, local) : (named(slot) ?? slot)
  }
}
