/*
 * Reads from a card's text who may have it and writes this as short clauses. In a clause, plain
 * words are the subject, `/` separates alternatives, `-` excludes a keyword and `+` asks for a
 * weapon or ability. `cardClauses` prefers the card's own data and otherwise calls
 * `restrictionClauses`, which keeps the result for each text.
 */
import type { Enhancement } from '@/w40k/data/records'
import { normPhrase } from '../phrases'

const START = '(?:^|[.;:]\\s+)'
const SUBJECT = '([^.;:]{0,80}?)\\b(?:unit|model|squad)s?'
/**
 * `matchAll` throws without the `g` flag. It works on a copy of the pattern, so no position is
 * left over between texts.
 */
const PLAIN = new RegExp(
  `${START}${SUBJECT}(?:\\s*\\(\\s*(?:excluding|except)\\s+([^)]*?)\\s*\\))?\\s+only\\b`,
  'gi',
)
const TRAILING_EXCLUSION = /\bonly\s*\(\s*(?:excluding|except)\s+([^)]*?)\s*\)/i
const EQUIPPED = new RegExp(
  `${START}${SUBJECT}\\s+(?:equipped\\s+)?with\\s+(?:(?:the|an?)\\s+)?([^.;:]{1,60}?)(?:\\s+(?:ability|abilities))?\\s+only\\b`,
  'gi',
)
const BARE = /^\s*([A-Za-z][A-Za-z'’\s-]{0,70}?)\s+only\b/
const JOINING = /^(?:or|and|of|the|in|on|with)$/i

/**
 * Commas become alternatives: "CAPTAIN, LIEUTENANT" gives "captain/lieutenant".
 */
const cleanSubject = (text: string) =>
  normPhrase(
    text
      .trim()
      .replace(/^friendly\s+/i, '')
      .replace(/,\s*/g, '/'),
  )

/**
 * "EPIC HERO or VEHICLE models" gives "-epic_hero" and "-vehicle". The underscore keeps a keyword
 * of two words together, since spaces separate the parts of a clause.
 */
const exclusionVetoes = (text: string): string[] =>
  text
    .replace(/\b(?:model|unit|squad)s?\b/gi, '')
    .split(/\s*[,/]\s*|\s+(?:or|and)\s+/i)
    .map((piece) => normPhrase(piece).replace(/ /g, '_'))
    .filter(Boolean)
    .map((words) => `-${words}`)

function conditionalClauses(text: string): { clause: string }[] {
  return [...text.matchAll(EQUIPPED)].flatMap((match) => {
    const item = normPhrase(match[2] ?? '')
    return item ? [{ clause: `${cleanSubject(match[1] ?? '')} +${item}`.trim() }] : []
  })
}

/** A run of capitalised words before "only": "Chapter Master only." */
export function bareRestrictionClause(text: string): string | undefined {
  const run = BARE.exec(text)?.[1]?.trim()
  const words = run?.split(/\s+/) ?? []
  const named = words.filter((word) => !JOINING.test(word))
  if (!run || words.length > 8 || !named.length) return undefined
  // Lower-case words mean ordinary prose: "The bearer only fights" fails on "bearer".
  if (!named.every((word) => /^[A-Z][A-Za-z'’-]*$/.test(word))) return undefined
  return normPhrase(run.replace(/^friendly\s+/i, '')) || undefined
}

function readClauses(text: string): string[] {
  const clauses = [...text.matchAll(PLAIN)].flatMap((match) => {
    const subject = cleanSubject(match[1] ?? '')
    return subject ? [[subject, ...exclusionVetoes(match[2] ?? '')].join(' ')] : []
  })
  const trailing = TRAILING_EXCLUSION.exec(text)
  // An exclusion after "only" belongs to the last plain clause, so it must be added before the
  // clauses about items follow.
  const last = clauses.pop()
  if (last) clauses.push([last, ...exclusionVetoes(trailing?.[1] ?? '')].join(' '))
  clauses.push(...conditionalClauses(text).map(({ clause }) => clause))
  const bare = clauses.length ? undefined : bareRestrictionClause(text)
  return bare ? [bare] : clauses
}

const clausesRead = new Map<string, readonly string[]>()

export function restrictionClauses(text: string | undefined): readonly string[] {
  if (!text) return []
  let clauses = clausesRead.get(text)
  // An empty array is truthy, so texts without a restriction are read only once too.
  if (!clauses) {
    clauses = readClauses(text)
    clausesRead.set(text, clauses)
  }
  return clauses
}

/**
 * An empty `restrictedTo` still counts as data, and the text isn't read.
 */
export type RestrictedCard = Pick<Enhancement, 'text' | 'restrictedTo'>

/** The clauses that say who may have a card: from its data, otherwise read from its text. */
export const cardClauses = (card: RestrictedCard | undefined): readonly string[] =>
  card?.restrictedTo ?? restrictionClauses(card?.text)
