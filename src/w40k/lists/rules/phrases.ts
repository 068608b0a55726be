import type { Datasheet } from '@/w40k/data/records'
import { cardKeywords } from './cards/cardKeywords'

export type MatchableUnit = Pick<Datasheet, 'name' | 'keywords' | 'cardFactionKeywords' | 'modelKeywords'>

export function normPhrase(text: string): string {
  return text
    .toLowerCase()
    .replace(/[^a-z0-9 /]/g, ' ')
    .replace(/ +/g, ' ')
    .trim()
}

export const depluralize = (word: string): string =>
  word.length > 3 && word.endsWith('s') ? word.slice(0, -1) : word

const foldWords = (text: string): string[] => normPhrase(text).split(' ').filter(Boolean).map(depluralize)

export const wordSet = (...texts: string[]): Set<string> => new Set(foldWords(texts.join(' ')))

export function phraseInWords(phrase: string, words: ReadonlySet<string>): boolean {
  const wanted = foldWords(phrase)
  return wanted.length > 0 && wanted.every((word) => words.has(word))
}

export const sentencesIn = (text: string): string[] => text.split(/\n+|(?<=\.)\s+/)

/** The normalised words of the unit's name, of each keyword and of each extra phrase. */
export function subjectTokens(datasheet: MatchableUnit, extraPhrases: readonly string[] = []): string[][] {
  return [datasheet.name, ...cardKeywords(datasheet), ...extraPhrases]
    .map(foldWords)
    .filter((words) => words.length > 0)
}

/**
 * Whether `words` consists only of complete phrases from `sequences`, such as a unit's keywords. A phrase may be used
 * more than once.
 */
export function isMadeOfWholePhrases(
  words: readonly string[],
  sequences: readonly (readonly string[])[],
): boolean {
  const reached = new Set([0])
  for (let at = 0; at < words.length; at++) {
    if (!reached.has(at)) continue
    for (const sequence of sequences) {
      if (sequence.every((word, i) => words[at + i] === word)) reached.add(at + sequence.length)
    }
  }
  return words.length > 0 && reached.has(words.length)
}

export const subjectNamesUnit = (phrase: string, sequences: readonly (readonly string[])[]): boolean =>
  isMadeOfWholePhrases(foldWords(phrase), sequences)
