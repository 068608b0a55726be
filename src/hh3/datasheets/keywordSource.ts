import { groupBy } from '@/basics/grouping'
import { memoize } from '@/basics/memoize'
import type { KeywordRun } from '@/datasheets/rulesFormat'
import type { KeywordSource } from '@/datasheets/rulesKeywords'
import type { HH3Data } from '../data/records'

// Finds the names of the Horus Heresy's rules in texts, to mark them as keywords, and looks up what these rules say.

type Source = Required<Pick<KeywordSource, 'runs' | 'lookup'>>

export const HH3_NO_KEYWORDS: Source = { runs: (text) => [{ text }], lookup: () => null }

const IN_BRACKETS = /\s*\([^()]*\)/g

/** The form in which names of rules are compared: without values, letter case and punctuation. */
export const hh3RuleBase = (name: string): string =>
  name
    .toLowerCase()
    .replace(/['‘’]/g, '')
    .replace(IN_BRACKETS, ' ')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()

interface Rule {
  name: string
  text: string
}

/**
 * Battle statuses and legion states, such as "Pinned". Every mention of their names becomes a keyword, since texts
 * never use these words in another sense.
 */
const statesOf = ({ battle }: HH3Data): Rule[] =>
  [...(battle?.statuses?.list ?? []), ...(battle?.legionStates ?? [])]
    .filter(({ name }) => name)
    .map(({ name, effect }) => ({ name, text: effect }))

function* rulesOf(data: HH3Data): Generator<{ name: string; text?: string }> {
  for (const { kind, ...rule } of data.weaponRules ?? []) if (kind === 'special') yield rule
  for (const { units } of data.factions) {
    for (const { rules } of units) {
      for (const { name, description, kind } of rules) if (kind !== 'trait') yield { name, text: description }
    }
  }
  yield* statesOf(data)
}

/** Maps a name such as "fear" to its rule, "Fear (X)". If several rules share the name, the first one counts. */
function rulesByBase(data: HH3Data): ReadonlyMap<string, Rule> {
  const index = new Map<string, Rule>()
  // Names that were already read, to be skipped: units repeat the same few hundred.
  const met = new Set<string>()
  for (const { name, text = '' } of rulesOf(data)) {
    const plain = text.replaceAll('**', '').trim()
    if (!plain || met.has(name)) continue
    met.add(name)
    const base = hh3RuleBase(name)
    if (base && !index.has(base)) index.set(base, { name, text: plain })
  }
  return index
}

const FIRST_WORD = /^\w+/
const WORDS = /\w+/g
const SEVERAL_WORDS = /\s|\S-\S/
const VALUE = String.raw`\s*\([^()\n]{1,16}\)`

const patternOf = (name: string) => name.replace(/[.*+?^${}()|[\]\\/]/g, '\\$&').replace(/['’]/g, "['’]")

/**
 * A pattern for any of the names, followed by `follows`. Longer names come first, so that shorter ones don't match in
 * their place.
 */
const oneOf = (names: readonly string[], follows: string): string[] => {
  const longestFirst = [...names].sort((a, b) => b.length - a.length)
  return names.length ? [`(?:${longestFirst.map(patternOf).join('|')})${follows}`] : []
}

/** A regex for all names that begin with the same word, to be run where that word is found. */
function finderOf(names: readonly string[], states: ReadonlySet<string>): RegExp {
  const rules = names.filter((name) => !states.has(name))
  const long = rules.filter((name) => SEVERAL_WORDS.test(name))
  // A one-word name such as "Fear" may be a plain word. It is only a keyword in "Fear (2)" or "Fear Special Rule".
  const short = rules.filter((name) => !SEVERAL_WORDS.test(name))
  const forms = [
    ...oneOf(long, `(?:${VALUE})?(?![\\w\\-])`),
    ...oneOf(short, VALUE),
    ...oneOf(short, String.raw`(?=\s+Special\s+Rule)`),
    ...oneOf(
      names.filter((name) => states.has(name)),
      String.raw`\b`,
    ),
  ]
  return new RegExp(forms.join('|'), 'uy')
}

/** Finds the regex for a name by its first word: a single pattern with a thousand names would be too slow. */
function findersOf(data: HH3Data, index: ReadonlyMap<string, Rule>): (word: string) => RegExp | undefined {
  const states = new Set(statesOf(data).map(({ name }) => name))
  const printed = [...index.values()].map(({ name }) => name.replace(IN_BRACKETS, '').trim())
  const names = new Set([...printed.filter((name) => name.length > 1), ...states])
  const byWord = groupBy(names, (name) => FIRST_WORD.exec(name)?.[0])
  const finders = new Map<string, RegExp>()
  return (word) => {
    const begun = byWord.get(word)
    if (!begun) return
    const finder = finders.get(word) ?? finderOf(begun, states)
    finders.set(word, finder)
    return finder
  }
}

function runsOf(
  text: string,
  finderAt: (word: string) => RegExp | undefined,
  named?: ReadonlySet<string | undefined>,
): KeywordRun[] {
  const runs: KeywordRun[] = []
  let end = 0
  for (const { 0: word, index: at } of text.matchAll(WORDS)) {
    const finder = at >= end ? finderAt(word) : undefined
    if (!finder) continue
    finder.lastIndex = at
    const found = finder.exec(text)?.[0] ?? (named?.has(word) ? word : undefined)
    if (!found) continue
    if (at > end) runs.push({ text: text.slice(end, at) })
    runs.push({ text: found, keyword: found })
    end = at + found.length
  }
  if (end < text.length) runs.push({ text: text.slice(end) })
  return runs
}

/** Rules by name, and regexes that find these names in a text. */
const keywordIndexOf = memoize((data: HH3Data) => {
  const index = rulesByBase(data)
  return { index, finderAt: findersOf(data, index) }
})

const sources = memoize(
  (data: HH3Data): Source => ({
    runs: (text, english = '') => {
      const { finderAt } = keywordIndexOf(data)
      // In a translation, also mark the words that are marked as keywords in the English text, such as "Line" in "die
      // Sonderregel Line".
      const named = new Set(runsOf(english, finderAt).map(({ keyword }) => keyword))
      return runsOf(text, finderAt, named)
    },
    lookup: (keyword) => {
      const rule = keywordIndexOf(data).index.get(hh3RuleBase(keyword))
      return rule ? { title: keyword.trim(), kind: 'keyword', text: rule.text } : null
    },
  }),
)

/**
 * Functions that find the names of rules in a text, to mark them as keywords, and look up what these rules say. The
 * same data always gives the same functions.
 */
export const hh3KeywordSource = (data: HH3Data | undefined): Source =>
  data ? sources(data) : HH3_NO_KEYWORDS

export const prepareKeywords = (data: HH3Data): void => void keywordIndexOf(data)
