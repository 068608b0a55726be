import type { DatasheetAbility, ModelKeyword } from '@/w40k/data/records'
import { depluralize, isMadeOfWholePhrases, normPhrase } from '../phrases'
import { bearerKeywords, cardKeywords } from './cardKeywords'
import { cardClauses, type RestrictedCard } from './restrictionClauses'

// Who may take an Enhancement or Upgrade, as clauses: "captain/lieutenant", "infantry -epic_hero +storm shield". "/" or
// "or" separates alternatives, "-" excludes a keyword, "+" requires an item.

/** A unit that might take an Enhancement or Upgrade. */
export interface CardBearer {
  name: string
  keywords: readonly string[]
  cardFactionKeywords?: readonly string[]
  modelKeywords?: readonly ModelKeyword[]
  abilities?: readonly DatasheetAbility[]
  weapons?: readonly { name: string }[]
}

/** The normalised words of a text; "non" is joined with the word after it. */
function tokens(text: string): string[] {
  const words = normPhrase(text).split(' ').filter(Boolean)
  const found: string[] = []
  for (let at = 0; at < words.length; at++) {
    const next = words[at + 1]
    if (words[at] === 'non' && next) {
      found.push(`non-${depluralize(next)}`)
      at++
    } else found.push(depluralize(words[at] as string))
  }
  return found
}

interface Alternative {
  words: string[]
  /** The words of each barred keyword. */
  vetoes: string[][]
  items: string[]
}

function parseAlternative(text: string): Alternative {
  const vetoes: string[][] = []
  const rest = text.replace(/(^|\s)-(\S+)/g, (_, before: string, words: string) => {
    vetoes.push(words.split('_').map(normPhrase).filter(Boolean).map(depluralize))
    return before
  })
  const [subject = '', ...items] = rest.split('+')
  return { words: tokens(subject), vetoes, items: items.map(normPhrase).filter(Boolean) }
}

const parsed = new Map<string, Alternative[]>()

/**
 * Splits a clause such as "captain/lieutenant" into its alternatives. Cached, because the data has only a few different
 * clauses.
 */
function alternativesIn(clause: string): Alternative[] {
  let found = parsed.get(clause)
  if (!found) {
    found = clause.split(/\s*\/\s*|\s+or\s+/i).map(parseAlternative)
    parsed.set(clause, found)
  }
  return found
}

const NOTHING: ReadonlySet<string> = new Set()

function owns(owned: ReadonlySet<string>, item: string): boolean {
  if (owned.has(item)) return true
  for (const name of owned) if (name.startsWith(`${item} `)) return true
  return false
}

const met = ({ words, vetoes, items }: Alternative, own: ReadonlySet<string>, owned: ReadonlySet<string>) =>
  words.length + items.length > 0 &&
  words.every((word) => own.has(word)) &&
  !vetoes.some((veto) => veto.every((word) => own.has(word))) &&
  items.every((item) => owns(owned, item))

const ownedSet = (unit: CardBearer, carried: readonly string[] | undefined) =>
  new Set(
    [
      ...(unit.abilities ?? []).map((ability) => ability.name),
      ...(carried ?? (unit.weapons ?? []).map((weapon) => weapon.name)),
    ].map(normPhrase),
  )

type Phrases = readonly string[]

interface Words {
  own: ReadonlySet<string>
  owned: ReadonlySet<string>
  /**
   * The unit's name and each of its keywords, split into normalised words. Keywords that it has from its army count
   * too.
   */
  sequences: string[][]
}

function wordsOf(unit: CardBearer, extra: Phrases, carried?: readonly string[]): Words {
  const sequences = [unit.name, ...cardKeywords(unit), ...bearerKeywords(unit), ...extra].map(tokens)
  return {
    own: new Set(sequences.flat()),
    owned: ownedSet(unit, carried),
    sequences: sequences.filter((sequence) => sequence.length > 0),
  }
}

const satisfied = ({ own, owned }: Words, alternatives: readonly Alternative[]) =>
  alternatives.some((alternative) => met(alternative, own, owned))

/**
 * Whether the words of an alternative, such as "terminator captain", are whole keywords of the unit, not parts of
 * keywords.
 */
const whole = ({ words }: Alternative, { sequences }: Pick<Words, 'sequences'>) =>
  !words.length || isMadeOfWholePhrases(words, sequences)

const allOf = (clauses: readonly string[]) => clauses.flatMap(alternativesIn)

/** The weapons and abilities that the clauses require of a bearer: "storm shield" in "infantry +storm shield". */
export const clauseItems = (clauses: readonly string[]): string[] => [
  ...new Set(allOf(clauses).flatMap(({ items }) => items)),
]

export const unitSatisfiesClauses = (
  unit: CardBearer | undefined,
  clauses: readonly string[],
  extra: Phrases = [],
  carried?: readonly string[],
): boolean => Boolean(unit && clauses.length && satisfied(wordsOf(unit, extra, carried), allOf(clauses)))

/** Whether a possible bearer has the restriction's words as full keywords, not only as parts of longer ones. */
const heldWhole = (alternative: Alternative, bearers: readonly Words[]) =>
  bearers.some((bearer) => met(alternative, bearer.own, bearer.owned) && whole(alternative, bearer))

interface Reach {
  /** Phrases that count as further keywords of the unit. */
  extra: Phrases
  /**
   * All units that could have the Enhancement or Upgrade. If it asks for "Iron Guard" and none of them has that
   * keyword, a unit with "Iron Riders" and "Storm Guard" will do.
   */
  resolvers: readonly CardBearer[]
  /** Keywords that the army gives to all units, such as "Adeptus Astartes"; if absent, `extra` is used instead. */
  resolverPhrases?: Phrases
  carried?: readonly string[]
}

export function clausesReachWhole(
  unit: CardBearer | undefined,
  clauses: readonly string[],
  { extra, resolvers, resolverPhrases = extra, carried }: Reach,
): boolean {
  if (!unit || !clauses.length) return false
  const words = wordsOf(unit, extra, carried)
  const loose = allOf(clauses).filter((alternative) => met(alternative, words.own, words.owned))
  if (loose.some((alternative) => whole(alternative, words))) return true
  if (!loose.length) return false
  const bearers = resolvers.map((bearer) => wordsOf(bearer, resolverPhrases))
  return loose.some((alternative) => !heldWhole(alternative, bearers))
}

/** Whether the unit's name alone meets the clauses, without its keywords. */
function unitNameSatisfies(
  unit: CardBearer,
  clauses: readonly string[],
  { carriers, carrierKeywords = [] }: Pick<RestrictedBearerContext, 'carriers' | 'carrierKeywords'> = {},
): boolean {
  const sequence = tokens(unit.name)
  const own = new Set(sequence)
  const loose = allOf(clauses).filter((alternative) => met(alternative, own, NOTHING))
  if (!carriers || loose.some((alternative) => whole(alternative, { sequences: [sequence] }))) {
    return loose.length > 0
  }
  const bearers = carriers.map((carrier) => wordsOf(carrier, carrierKeywords))
  return loose.some((alternative) => !heldWhole(alternative, bearers))
}

export interface EnhancementOfferContext {
  isEpicHero: boolean
  /** The unit's keywords that aren't on its datasheet: from the army, a detachment, or an upgrade to Character. */
  armyKw: Phrases
  armyPhrases: Phrases
  /** Units of the faction and its allies that can bear Enhancements, without Epic Heroes. */
  resolvers: readonly CardBearer[]
  epicHeroes: readonly CardBearer[]
  /** What the unit carries; if absent, the weapons printed on its datasheet. */
  carried?: readonly string[]
}

export function enhancementOfferableTo(
  unit: CardBearer | undefined,
  card: RestrictedCard | undefined,
  context: EnhancementOfferContext,
): boolean {
  const clauses = cardClauses(card)
  const { armyKw, armyPhrases, resolvers, epicHeroes, carried } = context
  const someResolver = () => resolvers.some((bearer) => unitSatisfiesClauses(bearer, clauses, armyPhrases))
  if (context.isEpicHero) {
    if (!unit || !clauses.length) return false
    // Whether the Enhancement fits this Epic Hero by name or keywords. Keywords given by a detachment don't count,
    // because other units get them too.
    const named =
      unitNameSatisfies(unit, clauses) || unitSatisfiesClauses(unit, clauses, armyPhrases, carried)
    return named && !someResolver()
  }
  const reach = { extra: armyKw, resolvers, resolverPhrases: armyPhrases, carried }
  if (!clauses.length || clausesReachWhole(unit, clauses, reach)) return true
  // Ignore the restriction if no unit meets it, not even an Epic Hero.
  const someHero = epicHeroes.some(
    (hero) => unitNameSatisfies(hero, clauses) || unitSatisfiesClauses(hero, clauses, armyPhrases),
  )
  return !someHero && !someResolver()
}

export interface RestrictedBearerContext {
  isEpicHero: boolean
  conferred: Phrases
  /** Whether the unit may only have Enhancements that say who can bear them. */
  requireClause: boolean
  carried?: readonly string[]
  carriers?: readonly CardBearer[]
  carrierKeywords?: Phrases
}

/**
 * Whether the card is open to a unit that normally can't have Enhancements: one banned from them, summoned or allied.
 */
export function contingentEnhancementOfferable(
  unit: CardBearer | undefined,
  card: RestrictedCard,
  context: RestrictedBearerContext,
): boolean {
  const clauses = cardClauses(card)
  const { conferred, carriers, carrierKeywords, carried } = context
  if (!unit) return false
  if (context.isEpicHero) {
    return clauses.length > 0 && unitNameSatisfies(unit, clauses, context)
  }
  if (!clauses.length) return !context.requireClause
  return carriers
    ? clausesReachWhole(unit, clauses, {
        extra: conferred,
        resolvers: carriers,
        resolverPhrases: carrierKeywords,
        carried,
      })
    : unitSatisfiesClauses(unit, clauses, conferred, carried)
}
