import { memoize } from '@/basics/memoize'
import { lowerKey, norm } from '@/basics/names'
import type { ModelKeyword } from '@/w40k/data/records'

interface Card {
  keywords: readonly string[]
  cardFactionKeywords?: readonly string[]
  modelKeywords?: readonly ModelKeyword[]
}

/** All keywords of a datasheet, with the faction keywords, which rules ask for too: HARLEQUINS, ULTRAMARINES. */
export const cardKeywords = ({ keywords, cardFactionKeywords = [] }: Card): string[] => [
  ...keywords,
  ...cardFactionKeywords,
]

/**
 * All keywords, including those of single models. For enemies, and for rules that name a unit, the whole unit counts as
 * having them.
 */
export const unitKeywords = (card: Card): string[] => [
  ...cardKeywords(card),
  ...(card.modelKeywords ?? []).map(({ keyword }) => keyword),
]

/** The keywords normalised with `norm`, for lookups. */
export const normalisedKeywords = memoize(
  (card: Card): ReadonlySet<string> => new Set(cardKeywords(card).map(norm)),
)

const isCharacter = (keyword: string) => norm(keyword) === 'character'

/** Keywords that only some of the unit's models have, if those models are Characters. */
export function bearerKeywords({ keywords, modelKeywords = [] }: Card): string[] {
  if (keywords.some(isCharacter)) return modelKeywords.map((row) => row.keyword)
  const characters = new Set(
    modelKeywords.filter((row) => isCharacter(row.keyword)).flatMap((row) => row.models),
  )
  return modelKeywords
    .filter((row) => row.models.some((model) => characters.has(model)))
    .map((row) => row.keyword)
}

/** The keywords that aren't in `others`, without duplicates. */
export function withoutKeywords(keywords: readonly string[], others: readonly string[]): string[] {
  const taken = new Set(others.map(lowerKey))
  return keywords.filter((keyword) => {
    const key = lowerKey(keyword)
    return !taken.has(key) && taken.add(key)
  })
}
