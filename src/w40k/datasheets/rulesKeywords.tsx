import { createContext, use } from 'react'
import type { GlossaryEntry } from '@/i18n/glossary'
import { useEditionId } from '@/w40k/data/edition'
import { keywordsOf } from './editionKeywords'
import type { FormatOptions } from './rulesFormat'

/** What a rule card shows. */
export type KeywordEntry = Pick<GlossaryEntry, 'title' | 'text'> & Partial<GlossaryEntry>

/** What marks keywords in rules texts, and explains them. */
export interface KeywordSource {
  names?: () => readonly string[]
  /** Goes before `names`. */
  runs?: FormatOptions['runs']
  lookup: (keyword: string) => KeywordEntry | null
}

/** Gives the rules texts below it their source of keywords, where that is not the edition on the screen. */
export const RulesKeywordsProvider = createContext<KeywordSource | undefined>(undefined)

export function useRulesKeywords(): KeywordSource {
  const edition = useEditionId()
  return use(RulesKeywordsProvider) ?? keywordsOf(edition)
}

export const keywordFormat = ({ names, runs }: KeywordSource): FormatOptions =>
  runs ? { runs } : { names: names?.() ?? [] }
