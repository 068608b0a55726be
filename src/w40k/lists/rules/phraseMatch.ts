import { memoizeText } from '@/basics/memoize'
import { foldName, norm } from '@/basics/names'
import type { Datasheet } from '@/w40k/data/records'
import { memoByRecord } from '../memo'

type Named = Pick<Datasheet, 'name' | 'keywords'>

/** Normalises a phrase and removes the ending from each of its words. */
const foldWithout = (ending: RegExp) => (phrase: string) =>
  foldName(phrase)
    .split(/\s+/)
    .map((word) => word.replace(ending, ''))
    .join(' ')

/** Removes plurals, so that "Intercessor Squads" matches "INTERCESSOR SQUAD". */
const singular = memoizeText(foldWithout(/s$/))
const withoutEs = foldWithout(/e?s$/)

const singularKeywords = memoByRecord((datasheet: Named) => new Set(datasheet.keywords.map(singular)))

const inWord = (character: string | undefined) =>
  character !== undefined && /[\w\u00c0-\u024f]/.test(character)

function holdsWords(text: string, words: string): boolean {
  for (let at = text.indexOf(words); at >= 0; at = text.indexOf(words, at + 1)) {
    if (!inWord(text[at - 1]) && !inWord(text[at + words.length])) return true
  }
  return false
}

export function hasKeyword(datasheet: Named, keyword: string): boolean {
  const wanted = norm(keyword)
  return datasheet.keywords.some((own) => norm(own) === wanted)
}

/** Whether the phrase means the unit, by keyword or name: "captain" matches a Captain in Terminator Armour. */
export function unitMatchesPhrase(datasheet: Named | undefined, phrase: string): boolean {
  const wanted = singular(phrase)
  if (!datasheet || !wanted) return false
  return singularKeywords(datasheet).has(wanted) || holdsWords(singular(datasheet.name), wanted)
}

export function matchesExclusion(datasheet: Named | undefined, phrase: string): boolean {
  if (!datasheet) return false
  const wanted = withoutEs(phrase)
  return unitMatchesPhrase(datasheet, phrase) || datasheet.keywords.some((own) => withoutEs(own) === wanted)
}

/** Whether the phrase of a Leader text means the unit. "TERMINATOR CHARACTER" also matches two separate keywords. */
export function matchesLeaderPhrase(datasheet: Named | undefined, phrase: string): boolean {
  if (!datasheet) return false
  if (unitMatchesPhrase(datasheet, phrase)) return true
  const words = singular(phrase).split(' ')
  return words.length > 1 && words.every((word) => singularKeywords(datasheet).has(word))
}
