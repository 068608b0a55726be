import { useLocalSearchParams, useRoute } from 'expo-router'
import type { ReactNode } from 'react'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { useEditionId } from '@/w40k/data/edition'
import { useTenthData, useTenthReady } from '@/w40k/data/tenth'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { TenthDataState } from './TenthDataState'

/**
 * A page that shows the 10th edition waits for its datasheets. Drawn without them and then anew, it would lose what was
 * typed meanwhile.
 */
export function TenthFrame({ children }: { children: ReactNode }) {
  const isReady = useTenthReady()
  const { edition: asked, roster, id = '' } = useLocalSearchParams<Record<string, string>>()
  const shown = useEditionId()
  // A battle keeps its own rules while the app shows another edition.
  const played = useBattles(({ session }) => session?.edition)
  // And so does a list.
  const listed = useRosters(({ getRoster }) => getRoster(roster ?? id)?.edition)
  const inBattle = useRoute().name.startsWith('battle/')
  const isNeeded = [asked ?? shown, listed, inBattle && played].includes('10e')
  return isNeeded && !isReady ? <Waiting /> : children
}

const Waiting = () => <TenthDataState {...useTenthData()} />
