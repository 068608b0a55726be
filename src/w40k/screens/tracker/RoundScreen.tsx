import { useRouter } from 'expo-router'
import { memo } from 'react'
import { RulesKeywordsProvider } from '@/datasheets/rulesKeywords'
import { tr } from '@/i18n/tr'
import { useManualView } from '@/prefs/useManualView'
import { usePageEffect } from '@/ui/pageOpening'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { usePageFaction } from '@/ui/usePageFaction'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { keywordsOf } from '@/w40k/datasheets/editionKeywords'
import { AutomaticTracker } from './automatic/AutomaticTracker'
import { ManualTracker } from './ManualTracker'
import { type BattleEnd, useBattleEnd } from './useBattleEnd'
import { useBattleSessionFields } from './useSession'

/**
 * The running battle in its manual or automatic tracker. Redirects to the setup if there is none. Memoised, so that a
 * new address alone doesn't re-render it.
 */
export const RoundScreen = memo(function RoundScreen() {
  const router = useRouter()
  const isManual = useManualView(useBattles(({ session }) => session && { tracking: session.tracking }))
  const end = useBattleEnd({ byPhase: !isManual })
  const { isOpen, loaded } = useBattles(({ session, loaded }) => ({ isOpen: session !== null, loaded }))
  usePageEffect(() => {
    if (loaded && !isOpen && !end.isLeaving.current) router.replace('/battle/start')
  }, [loaded, isOpen, end, router])
  return isOpen ? (
    <Tracker isManual={isManual} end={end} />
  ) : (
    <Screen>
      <ScreenHeader title={tr('Battle')} />
    </Screen>
  )
})

/** The tracker, in the colours of the player's list. */
const Tracker = memo(function Tracker({ isManual, end }: { isManual: boolean; end: BattleEnd }) {
  const { edition, myFactionId } = useBattleSessionFields('edition', 'myFactionId')
  const colour = useBattleEngine(({ ownList }) => ownList?.colour)
  usePageFaction(myFactionId, colour)
  return (
    <RulesKeywordsProvider value={keywordsOf(edition)}>
      {isManual ? <ManualTracker end={end} /> : <AutomaticTracker end={end} />}
    </RulesKeywordsProvider>
  )
})
