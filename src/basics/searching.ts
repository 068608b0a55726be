/** All kinds of hyphen. A name is found whether or not it is typed with its hyphens. */
const HYPHENS = /[-\u2010-\u2015]/g
const HYPHEN = /[-\u2010-\u2015]/
const HYPHENATED_WORDS = /[^\s\-\u2010-\u2015]+(?:[-\u2010-\u2015][^\s\-\u2010-\u2015]+)+/g

/**
 * Letters that don't decompose into a base letter and an accent, and what people type instead if their keyboard lacks
 * them.
 */
const TYPED_INSTEAD: Readonly<Record<string, string>> = { œ: 'oe', æ: 'ae', ß: 'ss', ł: 'l' }

/** Latin letters without accents, digits and single spaces: the form in which a search compares texts. */
export function normalizeSearch(text: string): string {
  const lower = text.toLowerCase()
  // Decompose only texts with characters beyond ASCII: it is slow, and most texts are plain English.
  const plain = /[^\x20-\x7e]/.test(lower)
    ? lower.normalize('NFKD').replace(/[œæßł]/g, (letter) => TYPED_INSTEAD[letter]!)
    : lower
  return plain
    .replace(HYPHENS, ' ')
    .replace(/[^a-z0-9 ]/g, '')
    .replace(/ {2,}/g, ' ')
    .trim()
}

/** Like `normalizeSearch`, but for the text that is searched: also contains each hyphenated word as a single word. */
export function searchable(text: string): string {
  // Look for a hyphen first: few texts have one, and finding hyphenated words is slow.
  const joined = HYPHEN.test(text) && text.match(HYPHENATED_WORDS)?.map((word) => word.replace(HYPHENS, ''))
  return normalizeSearch(joined ? `${text} ${joined.join(' ')}` : text)
}

/** Plurals in English, and in German and Polish even while they are being typed: "Terminatoren", "Terminatorzy". */
const PLURAL = /^(?:(.{3,})s|(.{5,}?)(?:en?|zy?))$/

/** Whether what was typed is the plural of words in the name: "Eradicators" finds an Eradicator Squad. */
export function nameMatchesPlural(name: string, typed: string): boolean {
  const [, english, other = english] = PLURAL.exec(typed) ?? []
  return other !== undefined && ` ${name} `.includes(` ${other} `)
}

/**
 * Whether a name matches what was typed. Both must already be normalised: `name` with `searchable`, `typed` with
 * `normalizeSearch`.
 */
export const nameMatches = (name: string, typed: string): boolean =>
  name.includes(typed) || nameMatchesPlural(name, typed)
