import { isLetter, LETTER_CLASS } from '@/i18n/naming'
import { RULE_NAME_PATTERN } from '@/i18n/sentences'

// Splits the text of a rule into paragraphs of formatted runs.

/** A run of text; it has at most one of `caps`, `keyword` and `bold`. */
export interface RulesSpan {
  text: string
  bold?: true
  /** Marks a heading, which is the only span of its paragraph. */
  heading?: true
  /** A unit or faction keyword, shown in small capitals. */
  caps?: true
  /** The keyword to look up for a rule card. */
  keyword?: string
}

export type Paragraph = RulesSpan[]

export interface KeywordRun {
  text: string
  keyword?: string
}

export interface FormatOptions {
  /** Names of rules to find in the text and mark as keywords, such as "Lethal Hits". */
  names?: readonly string[]
  /** Splits a text into keywords and plain text. If set, `names` is ignored. */
  runs?: (text: string) => KeywordRun[]
  /**
   * Only for a translated text: the names to find in it, since other languages capitalise names differently from
   * English.
   */
  translated?: TranslatedNames
}

export interface TranslatedNames {
  /** Rule names that introduce a paragraph: "Touches fatales". */
  labels: readonly string[]
  /** Unit keywords in capitals: "FAHRZEUG" is a keyword, but "Fahrzeug" a plain word. */
  capitals: readonly string[]
}

/** Unit and faction keywords that are shown in small capitals. */
export const CAPS_KEYWORDS = [
  ...'Battleline|Dedicated Transport|Transport|Character|Epic Hero|Infantry|Mounted|Beast|Swarm|Vehicle|Walker'.split(
    '|',
  ),
  ...'Monster|Titanic|Aircraft|Fortification|Psyker|Grenades|Smoke|Fly|Deep Strike|Lone Operative|Stealth'.split(
    '|',
  ),
  ...'Leader|Firing Deck|Imperium|Chaos|Aeldari|Adeptus Astartes|Adeptus Mechanicus|Adeptus Custodes'.split(
    '|',
  ),
  ...'Adepta Sororitas|Astra Militarum|Space Marines|Grey Knights|Black Templars|Blood Angels|Dark Angels'.split(
    '|',
  ),
  ...'Space Wolves|Deathwatch|Imperial Knights|Chaos Knights|Chaos Space Marines|Chaos Daemons|Death Guard'.split(
    '|',
  ),
  ...`Thousand Sons|World Eaters|Emperor's Children|Genestealer Cults|Leagues of Votann|Necrons|Orks|Drukhari`.split(
    '|',
  ),
  ..."Tyranids|T'au Empire|Titan Legions".split('|'),
]

const longestFirst = (names: readonly string[]) => [...names].sort((a, b) => b.length - a.length)
const escaped = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
/** Regex alternation of the names; never matches if there are none. */
const oneOf = (names: readonly string[]) => longestFirst(names).map(escaped).join('|') || '(?!)'

const ANY_KEYWORD = `(?:${longestFirst(CAPS_KEYWORDS).join('|').replace(/'/g, "['’]")})\\b`
const CAPS = new RegExp(`\\b${ANY_KEYWORD}`, 'gi')
/**
 * Matches if a name goes on after a keyword, as in "Beast Snagga Boyz", but not in "Infantry Character", which are two
 * keywords.
 */
const NAME_GOES_ON = new RegExp(`^ (?!${ANY_KEYWORD})[A-Z][a-z]`)
/** Matches if the words before a keyword belong to the same name, as in "Shadow of Chaos". */
const NAME_BEFORE = /\b[A-Z][a-z]+ of $/

const isInName = (found: string, before: string, after: string): boolean =>
  found !== found.toUpperCase() && (NAME_GOES_ON.test(after) || NAME_BEFORE.test(before))

interface Pieces<T> {
  match: (text: string, before: string, after: string) => T
  between: (text: string) => T
}

/** Splits a text into the matches of a pattern and the parts between them. */
function cut<T>(text: string, pattern: RegExp, pieceOf: Pieces<T>): T[] {
  const pieces: T[] = []
  let end = 0
  for (const match of text.matchAll(pattern)) {
    if (match.index > end) pieces.push(pieceOf.between(text.slice(end, match.index)))
    end = match.index + match[0].length
    pieces.push(pieceOf.match(match[0], text.slice(0, match.index), text.slice(end)))
  }
  if (end < text.length) pieces.push(pieceOf.between(text.slice(end)))
  return pieces
}

const BRACKETED = String.raw`\[[^[\]\r\n]{2,60}\]`
const ANTI = String.raw`\bAnti-[^\s\d[\]().,;:!?]{2,24}(?:\s+\d\+)?`
const VALUE = String.raw`(?:\s+[DWK]?\d+(?:\+\d+)?)?`

/** Caches the pattern for each list of names, since most texts use the same list. */
function patternFor(make: (names: readonly string[]) => RegExp): (names: readonly string[]) => RegExp {
  const known = new Map<string, RegExp>()
  return (names) => {
    const key = names.join('|')
    const pattern = known.get(key) ?? make(names)
    known.set(key, pattern)
    return pattern
  }
}

/**
 * Finds keywords in English text. Names of a single word without a hyphen are only recognised in brackets, since they
 * may also be plain words.
 */
const keywordPattern = patternFor((names) => {
  const long = names.map((name) => name.trim()).filter((name) => /\s|\S-\S/.test(name))
  return new RegExp(`${BRACKETED}|${ANTI}|\\b(?:${oneOf(long)})${VALUE}\\b`, 'gi')
})

const keywordRuns = (text: string, names: readonly string[] = []): KeywordRun[] =>
  cut<KeywordRun>(text, keywordPattern(names), {
    match: (found) => ({ text: found, keyword: found }),
    between: (plain) => ({ text: plain }),
  })

const labelled = (names: string) => new RegExp(String.raw`(^|[.!?]\s+|:\s+)((?:${names})\u00a0?:)(?=\s)`, 'g')
const LABELS = labelled(RULE_NAME_PATTERN)
const labelPattern = patternFor((labels) => labelled(oneOf(labels)))

const tidy = (text: unknown): string =>
  `${text ?? ''}`
    .replace(/\r\n?/g, '\n')
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .trim()

function isCapsHeading(line: string): boolean {
  const first = line.charAt(0)
  return (
    line.length >= 3 &&
    line.length <= 80 &&
    (/\d/.test(first) || isLetter(first)) &&
    [...line].every((char) => /[\d ,'’()-]/.test(char) || isLetter(char)) &&
    line === line.toUpperCase() &&
    line !== line.toLowerCase()
  )
}

/** Finds translated keywords in capitals, even with an ending: "CHARAKTERMODELLEN". */
const capitalsPattern = patternFor(
  (capitals) =>
    new RegExp(`(?<![${LETTER_CLASS}])(?:${oneOf(capitals)})(?:EN?|S)?(?![${LETTER_CLASS}])`, 'g'),
)

function spansOf(text: string, name: string, { names, runs, translated }: FormatOptions): Paragraph {
  const unitKeywords = translated ? capitalsPattern(translated.capitals) : CAPS
  const rest = text.slice(name.length)
  const spans = (runs ? runs(rest) : keywordRuns(rest, names)).flatMap((run): RulesSpan[] => {
    if (run.keyword !== undefined) return [{ text: run.text, keyword: run.keyword }]
    return cut<RulesSpan>(run.text, unitKeywords, {
      match: (found, before, after) =>
        isInName(found, before, after) ? { text: found } : { text: found, caps: true },
      between: (plain) => ({ text: plain }),
    })
  })
  return [...(name ? [{ text: name, bold: true } as const] : []), ...spans].filter((span) => span.text)
}

/** Splits a line into paragraphs: each rule name in it ("Martial Mastery: …") begins a new one. */
function lineParagraphs(line: string, options: FormatOptions): Paragraph[] {
  if (isCapsHeading(line)) return [[{ text: line, bold: true, heading: true }]]
  const labels = options.translated ? labelPattern(options.translated.labels) : LABELS
  const names = [...line.matchAll(labels)].map(([, before = '', name = ''], at, all) => ({
    name,
    start: (all[at]?.index ?? 0) + before.length,
  }))
  const pieces = [
    { name: '', text: line.slice(0, names[0]?.start).trim() },
    ...names.map(({ name, start }, at) => ({ name, text: line.slice(start, names[at + 1]?.start).trim() })),
  ]
  return pieces.filter(({ text }) => text).map(({ name, text }) => spansOf(text, name, options))
}

export const formatRulesText = (text: unknown, options: FormatOptions = {}): Paragraph[] =>
  tidy(text)
    .split('\n')
    .filter(Boolean)
    .flatMap((line) => lineParagraphs(line, options))

export const paragraphText = (paragraph: Paragraph): string => paragraph.map((span) => span.text).join('')

export const rulesPlainText = (paragraphs: readonly Paragraph[]): string =>
  paragraphs.map(paragraphText).join('\n')
