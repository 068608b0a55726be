import { useLocalSearchParams, useRoute } from 'expo-router'
import type { ReactNode } from 'react'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { useMissingEdition } from '@/w40k/data/downloads'
import { useEditionId } from '@/w40k/data/edition'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { EditionDataState } from './EditionDataState'

/**
 * A page that shows a downloaded edition waits for its datasheets. Drawn without them and then anew, it would lose what
 * was typed meanwhile.
 */
export function EditionFrame({ children }: { children: ReactNode }) {
  const { edition: asked, roster, id = '' } = useLocalSearchParams<Record<string, string>>()
  const shown = useEditionId()
  // A battle keeps its own rules while the app shows another edition.
  const played = useBattles(({ session }) => session?.edition)
  // And so does a list.
  const listed = useRosters(({ getRoster }) => getRoster(roster ?? id)?.edition)
  const inBattle = useRoute().name.startsWith('battle/')
  const missing = useMissingEdition([asked ?? shown, listed, inBattle ? played : undefined])
  return missing ? <EditionDataState key={missing} edition={missing} /> : children
}
