import { useRouter } from 'expo-router'
import { useEffect, useState } from 'react'
import { tr, trk } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { LayoutLockButton } from '@/ui/arrange/LayoutLock'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { usePageFaction } from '@/ui/usePageFaction'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { BattleArmies } from '../../army/BattleArmies'
import { BattleSheetsButton } from '../../sheets/BattleSheetsButton'
import { useBattleEnd } from '../endBattle'
import { Approval } from '../link/Approval'
import { EventLog } from '../log/EventLog'
import { Boards } from '../scoreboard/Boards'
import { RoundScoring } from '../scoring/RoundScoring'
import { TrackerSections } from '../TrackerSections'
import { TurnPanel } from '../TurnPanel'
import { useSession, useSessionFields } from '../useSession'
import { useTrackerView } from '../view'
import { useViewedRound } from '../viewedRound'
import { TrackerFlow } from './flow/TrackerFlow'
import { OpenSheet } from './layers'

const SECTIONS = {
  turn: { title: trk('Turn'), Body: TurnPanel },
  boards: { title: trk('Scores'), Body: Boards },
  primary: { title: trk('Primary Mission'), Body: RoundScoring },
  log: { title: trk('Event Log'), Body: EventLog },
} as const

/** A battle that the app leads phase by phase. */
export function AutomaticRoundScreen() {
  const router = useRouter()
  const end = useBattleEnd()
  const { isOpen, loaded } = useBattles(({ session, loaded }) => ({ isOpen: session !== null, loaded }))
  useEffect(() => {
    if (loaded && !isOpen && !end.isLeaving.current) router.replace('/battle/start')
  }, [loaded, isOpen, end, router])
  return isOpen ? (
    <Tracker end={end} />
  ) : (
    <Screen>
      <ScreenHeader title={tr('Battle')} />
    </Screen>
  )
}

function Tracker({ end }: { end: ReturnType<typeof useBattleEnd> }) {
  const router = useRouter()
  const { accent } = useFactionTheme().faction
  const { myFactionId, rosterId } = useSessionFields('myFactionId', 'rosterId')
  const colour = useRosters((state) => (rosterId ? state.getRoster(rosterId)?.colour : undefined))
  usePageFaction(myFactionId, colour)

  const round = useSession((session) => session.round)
  const [viewed, showRound] = useViewedRound(round)
  const view = useTrackerView(viewed, { showRound, askEnd: end.askEnd })
  const [dragging, setDragging] = useState(false)
  return (
    <TrackerFlow viewed={viewed}>
      <Screen
        scrollEnabled={!dragging}
        overlays={
          <>
            <OpenSheet view={view} />
            <Approval />
          </>
        }
        stickyFooter={<BattleArmies />}
        stickyHeader={
          <ScreenHeader
            title={tr('Round {viewedRound}', { viewedRound: viewed })}
            onBack={() => (viewed > 1 ? showRound(viewed - 1) : router.replace('/battle/start'))}
            right={
              <>
                <LayoutLockButton accent={accent} />
                <BattleSheetsButton />
              </>
            }
          />
        }
      >
        <TrackerSections
          tracker="11e"
          keys={['turn', 'boards', 'primary', 'log']}
          sections={SECTIONS}
          view={view}
          onDragging={setDragging}
        />
      </Screen>
    </TrackerFlow>
  )
}
