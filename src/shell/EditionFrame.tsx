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
 * Holds back a page of a downloaded edition until its datasheets are there: a page that was mounted without them and
 * again with them would lose what was typed. Its rules texts get the keywords of that edition.
 */
export function EditionFrame({ children }: { children: ReactNode }) {
  const { edition: asked, roster, id = '' } = useLocalSearchParams<Record<string, string>>()
  const shown = useEditionId()
  // A battle keeps its own rules while the app shows another edition.
  const battle = useBattles(({ session }) => session?.edition)
  // And so does a list.
  const listed = useRosters(({ getRoster }) => getRoster(roster ?? id)?.edition)
  const played = useRoute().name.startsWith('battle/') ? battle : undefined
  const missing = useMissingEdition([asked ?? shown, listed, played])
  if (missing) return <EditionDataState key={missing} edition={missing} />
  const keywords = keywordsOf(asEdition(asked) ?? listed ?? played ?? shown)
  return <RulesKeywordsProvider value={keywords}>{children}</RulesKeywordsProvider>
}
