import { createContext, use } from 'react'
import { type GlossaryEntry, glossaryNames, lookupKeyword } from '@/i18n/glossary'
import type { FormatOptions, KeywordRun } from './rulesFormat'

/** The contents of a rule card. */
export type KeywordEntry = Pick<GlossaryEntry, 'title' | 'text'> & Partial<GlossaryEntry>

/** Finds the keywords in rules texts, and looks up their rules. */
export interface KeywordSource {
  names?: () => readonly string[]
  /**
   * Splits a text into keywords and plain text; if set, `names` is ignored. For a translated `text`, `english` is the
   * original.
   */
  runs?: (text: string, english?: string) => KeywordRun[]
  lookup: (keyword: string) => KeywordEntry | null
}

/** Provides the source of keywords for all rules texts below it, since each game has its own. */
export const RulesKeywordsProvider = createContext<KeywordSource>({
  names: glossaryNames,
  lookup: lookupKeyword,
})

export const useRulesKeywords = (): KeywordSource => use(RulesKeywordsProvider)

export const keywordFormat = ({ names, runs }: KeywordSource, english?: string): FormatOptions =>
  runs ? { runs: (text) => runs(text, english) } : { names: names?.() ?? [] }
