// Rules texts often differ only in units, ranges and keywords. These are put in braces: "One {NECRONS} unit within {6"}
// of it". The rest is the sentence's form, which has to be translated only once.

/** A rules text to translate. In the translators' table, its variable parts are in braces. */
export interface TextWithPlaceholders {
  text: string
  /**
   * Versions of the text with its variable parts in braces. The translators' table contains one of them; for a new
   * text, the first is added.
   */
  marked: readonly string[]
  /** Set for rules of a Combat Patrol. Its unit names are long, so German says "Einheit NAME", not "NAME-Einheit". */
  boxed?: true
}

/**
 * Puts the variable parts of a sentence in braces, in two versions. Only the first counts names as variable: the second
 * is for the Horus Heresy, whose names stay in English.
 */
export const sentenceWithPlaceholders = (
  text: string,
  isName: (text: string) => boolean,
): TextWithPlaceholders => ({
  text,
  marked: [marked(text, isName), marked(text, () => false)],
})

const KEYWORD = String.raw`\p{Lu}(?:['’-]?\p{Lu})+(?!\p{Ll})`
const DICE = String.raw`\b\d*D[36](?:\+\d+)?\b`
/** One group around the whole pattern, so that `split` also returns the matches. */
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

/** Abbreviations that aren't keywords: each language writes them in its own way. */
const NO_KEYWORDS = new Set(['AP', 'OC', 'CP', 'SV', 'LD', 'BS', 'WS', 'VP', 'XP', 'II', 'III', 'IV', 'VI'])

const BIG = String.raw`\p{Lu}[\p{L}'’-]*`
const SMALL = '(?:of|the|and|in|to|with|on|for)'
const CAPITALISED = new RegExp(`${BIG}(?:(?: ${SMALL})* ${BIG})*`, 'gu')

const marked = (sentence: string, isName: (text: string) => boolean): string =>
  sentence
    .split(SLOTS)
    .map((piece, at) => (at % 2 && !NO_KEYWORDS.has(piece) ? `{${piece}}` : markedNames(piece, isName)))
    .join('')

/** Puts names in braces: "While a {Primaris Ancient} leads". */
const markedNames = (text: string, isName: (text: string) => boolean): string =>
  text.replace(CAPITALISED, (run) =>
    replaceLongestPhrases(run, (name) => (isName(name) ? `{${name}}` : undefined)),
  )

/** At each word, replaces the longest phrase for which `change` returns something. */
export function replaceLongestPhrases(text: string, change: (phrase: string) => string | undefined): string {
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

export interface SentenceForm {
  /** The text with numbers in its braces: "One {0} unit within {1} of it". */
  form: string
  /** The contents of the braces in the original text, each listed once. The numbers in `form` are their indices. */
  slots: string[]
}

export function sentenceFormOf(text: string): SentenceForm {
  const slots: string[] = []
  const form = text.replace(/\{([^{}]*)\}/g, (_, slot: string) => {
    if (!slots.includes(slot)) slots.push(slot)
    return `{${slots.indexOf(slot)}}`
  })
  return { form, slots }
}
