import type { ReactNode } from 'react'
import { RulesKeywordsProvider } from '@/datasheets/rulesKeywords'
import { tg } from '@/i18n/content'
import { GameTexts } from '@/ui/gameText'
import { useEditionId } from '@/w40k/data/edition'
import { keywordsOf } from './editionKeywords'

/** Rules texts know the keywords of the edition on the screen. */
export const KeywordsOfEdition = ({ children }: { children: ReactNode }) => (
  <GameTexts by={tg}>
    <RulesKeywordsProvider value={keywordsOf(useEditionId())}>{children}</RulesKeywordsProvider>
  </GameTexts>
)
