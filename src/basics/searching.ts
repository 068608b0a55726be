/** Names that are written with a hyphen here and without it there: both ways of typing them find both. */
const HYPHENS = /[-\u2010-\u2015]/g
const HYPHEN = /[-\u2010-\u2015]/
const HYPHENED = /[^\s\-\u2010-\u2015]+(?:[-\u2010-\u2015][^\s\-\u2010-\u2015]+)+/g

/** Letters that don't come apart into a plain one and its accent, as whoever lacks the key types them. */
const TYPED: Readonly<Record<string, string>> = { œ: 'oe', æ: 'ae', ß: 'ss', ł: 'l' }

/** Latin letters without accents, digits and single spaces: the form in which typed and found texts meet. */
export function normalizeSearch(text: string): string {
  const lower = text.toLowerCase()
  // Most texts are plain English, and decomposing is what costs the time.
  const plain = /[^\x20-\x7e]/.test(lower)
    ? lower.normalize('NFKD').replace(/[œæßł]/g, (letter) => TYPED[letter]!)
    : lower
  return plain
    .replace(HYPHENS, ' ')
    .replace(/[^a-z0-9 ]/g, '')
    .replace(/ {2,}/g, ' ')
    .trim()
}

/** A text that is searched, in that form: what it writes with a hyphen stands there in one word too. */
export function searchable(text: string): string {
  // Few texts have a hyphen, and looking for whole words with one takes long.
  const joined = HYPHEN.test(text) && text.match(HYPHENED)?.map((word) => word.replace(HYPHENS, ''))
  return normalizeSearch(joined ? `${text} ${joined.join(' ')}` : text)
}

/** English, or German and Polish as far as they are typed: "Terminatoren", "Terminatorzy". */
const PLURAL = /^(?:(.{3,})s|(.{5,}?)(?:en?|zy?))$/

/** Whether a name has what was typed as one of its words, or more: "Eradicators" are an Eradicator Squad. */
export function namesOneOf(name: string, typed: string): boolean {
  const [, english, other = english] = PLURAL.exec(typed) ?? []
  return other !== undefined && ` ${name} `.includes(` ${other} `)
}

/** Whether a name answers what was typed, both in search form. */
export const nameAnswers = (name: string, typed: string): boolean =>
  name.includes(typed) || namesOneOf(name, typed)
