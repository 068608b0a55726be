import { lowerKey, norm } from '@/basics/names'
import { remember } from '@/basics/remember'
import type { ModelKeyword } from '@/w40k/data/records'

interface Card {
  keywords: readonly string[]
  cardFactionKeywords?: readonly string[]
  modelKeywords?: readonly ModelKeyword[]
}

/** All keywords of a card. The data keeps its faction keywords apart, and rules ask for HARLEQUINS or ULTRAMARINES too. */
export const cardKeywords = ({ keywords, cardFactionKeywords = [] }: Card): string[] => [
  ...keywords,
  ...cardFactionKeywords,
]

/** The same with those of single models: for its enemies, and for rules that name units, the unit has them all. */
export const unitKeywords = (card: Card): string[] => [
  ...cardKeywords(card),
  ...(card.modelKeywords ?? []).map(({ keyword }) => keyword),
]

/** The same keywords as `norm` makes them, to look one up. */
export const keywordKeys = remember(
  (card: Card): ReadonlySet<string> => new Set(cardKeywords(card).map(norm)),
)

const isCharacter = (keyword: string) => norm(keyword) === 'character'

/** The keywords that only some models of the unit carry, and such models are Characters. */
export function bearerKeywords({ keywords, modelKeywords = [] }: Card): string[] {
  if (keywords.some(isCharacter)) return modelKeywords.map((row) => row.keyword)
  const characters = new Set(
    modelKeywords.filter((row) => isCharacter(row.keyword)).flatMap((row) => row.models),
  )
  return modelKeywords
    .filter((row) => row.models.some((model) => characters.has(model)))
    .map((row) => row.keyword)
}

/** The keywords that are not among the others, each once. */
export function withoutKeywords(keywords: readonly string[], others: readonly string[]): string[] {
  const taken = new Set(others.map(lowerKey))
  return keywords.filter((keyword) => {
    const key = lowerKey(keyword)
    return !taken.has(key) && taken.add(key)
  })
}
