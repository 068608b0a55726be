/**
 * Rules texts say the same things again and again, of other units, ranges and keywords. These stand in braces:
 * "One {NECRONS} unit within {6"} of it". What is left is the sentence's form, and a form is translated once.
 */

/** What the app says, and how it can stand in the table of translations: with what changes in braces. */
export interface Spoken {
  text: string
  /** The first one is added where the table has none. */
  marked: readonly string[]
  /** By a boxed force, whose units have long names. */
  boxed?: true
}

/** With its names in braces or without: the Horus Heresy keeps its names as printed, so there they are words. */
export const spokenSentence = (text: string, isName: (text: string) => boolean): Spoken => ({
  text,
  marked: [marked(text, isName), marked(text, () => false)],
})

const KEYWORD = String.raw`\p{Lu}(?:['’-]?\p{Lu})+(?!\p{Ll})`
const DICE = String.raw`\b\d*D[36](?:\+\d+)?\b`
/** In parentheses as a whole, so that a sentence is cut into these and what stands between them. */
const SLOTS = new RegExp(
  `(${[
    String.raw`\[[^[\]]+\]`,
    String.raw`(?:${DICE}|\b\d+)"`,
    DICE,
    String.raw`\b\d\+(?=[\s.,;:)]|$)`,
    String.raw`(?<![\p{L}\d])${KEYWORD}(?: ${KEYWORD})*`,
  ].join('|')})`,
  'u',
)

/** Letters of a profile and the like, which each language writes in its own way. */
const NO_KEYWORDS = new Set(['AP', 'OC', 'CP', 'SV', 'LD', 'BS', 'WS', 'VP', 'XP', 'II', 'III', 'IV', 'VI'])

const BIG = String.raw`\p{Lu}[\p{L}'’-]*`
const SMALL = '(?:of|the|and|in|to|with|on|for)'
const CAPITALISED = new RegExp(`${BIG}(?:(?: ${SMALL})* ${BIG})*`, 'gu')

const marked = (sentence: string, isName: (text: string) => boolean): string =>
  sentence
    .split(SLOTS)
    .map((piece, at) => (at % 2 && !NO_KEYWORDS.has(piece) ? `{${piece}}` : markedNames(piece, isName)))
    .join('')

/** "While a {Primaris Ancient} leads" */
const markedNames = (text: string, isName: (text: string) => boolean): string =>
  text.replace(CAPITALISED, (run) => eachLongest(run, (name) => (isName(name) ? `{${name}}` : undefined)))

/** Changes the longest phrase that begins at each word, where there is one to change. */
export function eachLongest(text: string, change: (phrase: string) => string | undefined): string {
  const words = text.split(' ')
  const result: string[] = []
  while (words.length) {
    const lengths = words.map((_, at) => words.length - at)
    const length = lengths.find((count) => change(words.slice(0, count).join(' '))) ?? 1
    const phrase = words.splice(0, length).join(' ')
    result.push(change(phrase) ?? phrase)
  }
  return result.join(' ')
}

export interface Form {
  /** "One {0} unit within {1} of it" */
  form: string
  /** What stands in the braces, each once. */
  slots: string[]
}

export function formOf(text: string): Form {
  const slots: string[] = []
  const form = text.replace(/\{([^{}]*)\}/g, (_, slot: string) => {
    if (!slots.includes(slot)) slots.push(slot)
    return `{${slots.indexOf(slot)}}`
  })
  return { form, slots }
}
