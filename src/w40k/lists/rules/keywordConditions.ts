import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'

/** Terms that must all hold; "!" before a term means that the unit must not have the keyword. */
export type KeywordCondition = readonly string[]

const barred = (term: string) => term.startsWith('!')

export function keywordCondHolds(cond: KeywordCondition, keywords: readonly string[]): boolean {
  return cond.every((term) => (barred(term) ? !keywords.includes(term.slice(1)) : keywords.includes(term)))
}

function split(cond: KeywordCondition): { wanted: string[]; excluded: string[] } {
  return {
    wanted: cond.filter((term) => !barred(term)),
    excluded: cond.filter(barred).map((term) => term.slice(1)),
  }
}

function listed(words: readonly string[], and: string): string {
  return words.length < 2 ? words.join('') : `${words.slice(0, -1).join(', ')}${and}${words.at(-1)}`
}

/** The condition in English, for texts that are stored or compared. */
export function keywordCondPhrase(cond: KeywordCondition, article = 'any'): string {
  const { wanted, excluded } = split(cond)
  const capitals = excluded.map((term) => term.toUpperCase())
  const exclusion = capitals.length ? ` (excluding ${listed(capitals, ' and ')})` : ''
  return `${article} ${wanted.join(' ').toUpperCase()} unit${exclusion}`
}

/** The condition for display. It begins with "Any" if that is the `article`, otherwise with "any". */
export function keywordCondShown(cond: KeywordCondition, article = 'any'): string {
  const { wanted, excluded } = split(cond)
  const shown = (term: string) => tg(term).toUpperCase()
  const keywords = wanted.map(shown).join(' ')
  const unit =
    article === 'Any' ? tr('Any {keywords} unit', { keywords }) : tr('any {keywords} unit', { keywords })
  if (!excluded.length) return unit
  return tr('{unit} (excluding {list})', { unit, list: listed(excluded.map(shown), tr(' and ')) })
}
