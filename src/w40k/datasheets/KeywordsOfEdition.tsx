import type { ReactNode } from 'react'
import { RulesKeywordsProvider } from '@/datasheets/rulesKeywords'
import { tg } from '@/i18n/content'
import { GameTextProvider } from '@/ui/gameText'
import { useEditionId } from '@/w40k/data/edition'
import { keywordsOf } from './editionKeywords'

/** Lets the rules texts inside recognise the keywords of the current edition. */
export const KeywordsOfEdition = ({ children }: { children: ReactNode }) => (
  <GameTextProvider by={tg}>
    <RulesKeywordsProvider value={keywordsOf(useEditionId())}>{children}</RulesKeywordsProvider>
  </GameTextProvider>
)
