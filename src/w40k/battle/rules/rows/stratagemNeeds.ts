import { memoize } from '@/basics/memoize'
import type { Stratagem } from '@/w40k/data/records'
import { cardKeywords } from '@/w40k/lists/rules/cards/cardKeywords'

/** Units that a stratagem needs according to its text, in addition to those in its data. */
export type StratagemNeed = { phrase: string; words: readonly string[] } | { warlord: true }
export type NeededUnitKind = Extract<StratagemNeed, { phrase: string }>

export interface NeededUnit {
  name: string
  keywords: readonly string[]
  cardFactionKeywords?: readonly string[]
  warlord?: true
}

// ---- Splitting texts and unit names into words ----

const EDGES = /^[^a-zÀ-ɏ']+|[^a-zÀ-ɏ']+$/gi

/** Treats singular and plural as the same word, and "Emperor's" like "EMPEROR’S". */
const wordsOf = (text: string): string[] =>
  text
    .replace(/["“”]/g, ' ')
    .split(/[\s/]+/)
    .map((piece) => piece.replace(EDGES, ''))
    .filter(Boolean)
    .map((piece) => piece.toLowerCase().replace(/[‘’]/g, "'").replace(/s$/, ''))

const unitWords = memoize(
  (unit: NeededUnit): ReadonlySet<string> => new Set([...cardKeywords(unit), unit.name].flatMap(wordsOf)),
)

// ---- Reading the needs ----

/** Limited in length, since downloaded texts may be of any length and would take too long to match. */
const PHRASE = "([a-zÀ-ɏ'’ -]{1,80}?)"
const NUMBER = '(?:one|two|three|four|five|\\d{1,3})'
const COUNT = `(?:one or more|up to ${NUMBER}|${NUMBER})`
const pattern = (source: string, flags = 'i') => new RegExp(source, flags)

const PLUS_FRIENDLY = pattern(
  `\\bplus ${COUNT} {1,3}friendly {1,3}${PHRASE}(?: {1,3}(?:units?|models?|it|that|which|within|affected|below|not|from)(?![a-zÀ-ɏ])| ?[.,;(]| ?$)`,
)
const PLUS_OF_ARMY = pattern(
  `\\bplus ${COUNT} {1,3}${PHRASE} {1,3}(?:units?|models?) {1,3}from your army(?![a-zÀ-ɏ])`,
)
const ABILITY_OF = pattern(`\\bability of an? ${PHRASE} model(?![a-zÀ-ɏ])`)
const THAT_UNIT = pattern(`\\bthat ${PHRASE} unit(?![a-zÀ-ɏ])`, 'gi')

/**
 * Whether the stratagem's text for "when" mentions a friendly unit of the kind named by `phrase`, such as "a Boyz unit
 * from your army".
 */
function isOwnUnit(when: string, phrase: string): boolean {
  const words = when.toLowerCase()
  const kind = phrase.toLowerCase()
  const own = ['a', 'an', 'one'].flatMap((article) =>
    ['from your army', 'of yours'].map((owner) => `${article} ${kind} unit ${owner}`),
  )
  return [...own, `one of your ${kind} units`].some((named) => ` ${words} `.includes(` ${named}`))
}

/** The units that a stratagem needs according to its text. `keep` returns false for kinds of unit to leave out. */
export function stratagemNeeds(
  { target = '', when = '' }: Partial<Pick<Stratagem, 'target' | 'when'>>,
  keep: (need: NeededUnitKind) => boolean,
): StratagemNeed[] {
  const phrases = [PLUS_FRIENDLY, PLUS_OF_ARMY, ABILITY_OF].map((form) => form.exec(target)?.[1])
  for (const [, phrase = ''] of target.matchAll(THAT_UNIT))
    if (isOwnUnit(when, phrase.trim())) phrases.push(phrase)
  const needs = new Map<string, StratagemNeed>()
  for (const found of phrases) {
    const phrase = found?.trim() ?? ''
    if (/enemy|objective|marker/i.test(phrase)) continue
    const need = { phrase, words: wordsOf(phrase) }
    const key = need.words.join(' ')
    if (key && !needs.has(key) && keep(need)) needs.set(key, need)
  }
  return [...needs.values(), ...(/warlord/i.test(target) ? [{ warlord: true } as const] : [])]
}

// ---- Whether a unit meets a need ----

export function meets(unit: NeededUnit, need: StratagemNeed): boolean {
  if ('warlord' in need) return unit.warlord === true
  const words = unitWords(unit)
  return need.words.every((word) => words.has(word))
}

// ---- Stratagems used when a unit is destroyed ----

const DESTROYED = /\b(?:is|are|was|were|been) (?:only )?(?:just )?destroyed\b/i
const A_MOMENT_AGO = /\bdestroyed (?:only )?a moment ago\b/i
const ENEMY_DESTROYS =
  /enemy unit(?: has)?(?: only)?(?: just)? destroy(?:s|ed)\b(?! (?:(?:at least one|one or more|an?|one|the) )?enemy)/i

export function firesOnADeath({
  when = '',
  target = '',
}: Partial<Pick<Stratagem, 'target' | 'when'>>): boolean {
  const text = `${when} ${target}`
  return [DESTROYED, A_MOMENT_AGO, ENEMY_DESTROYS].some((form) => form.test(text))
}
