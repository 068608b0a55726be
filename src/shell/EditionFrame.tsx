import { useLocalSearchParams, useRoute } from 'expo-router'
import type { ReactNode } from 'react'
import { RulesKeywordsProvider } from '@/datasheets/rulesKeywords'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { useMissingEdition } from '@/w40k/data/downloads'
import { useEditionId } from '@/w40k/data/edition'
import { keywordsOf } from '@/w40k/datasheets/editionKeywords'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { asEdition } from '@/w40k/lists/readers'
import { EditionDataState } from './EditionDataState'

/**
 * Renders the pages of a downloaded edition only once its datasheets are loaded: a page rendered before that would be
 * mounted again afterwards, and lose what was typed. Also provides the edition's keywords to its rules texts.
 */
export function EditionFrame({ children }: { children: ReactNode }) {
  const { edition: asked, roster, id = '' } = useLocalSearchParams<Record<string, string>>()
  const shown = useEditionId()
  // Edition of the running battle, whose rules stay the same while the app shows another edition.
  const battle = useBattles(({ session }) => session?.edition)
  // Edition of the list that the page shows. The list keeps its rules even if the app shows another edition.
  const listed = useRosters(({ getRoster }) => getRoster(roster ?? id)?.edition)
  const played = useRoute().name.startsWith('battle/') ? battle : undefined
  const missing = useMissingEdition([asked ?? shown, listed, played])
  if (missing) return <EditionDataState key={missing} edition={missing} />
  const keywords = keywordsOf(asEdition(asked) ?? listed ?? played ?? shown)
  return <RulesKeywordsProvider value={keywords}>{children}</RulesKeywordsProvider>
}
