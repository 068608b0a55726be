import { useRouter } from 'expo-router'
import { useCallback, useEffect, useState } from 'react'
import { tr, trk } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { LayoutLockButton } from '@/ui/arrange/LayoutLock'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { usePageFaction } from '@/ui/usePageFaction'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { secondariesPlayed } from '@/w40k/battle/rules/gameTypes'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { BattleArmies } from '../../army/BattleArmies'
import { BattleSheetsButton } from '../../sheets/BattleSheetsButton'
import { useBattleEnd } from '../endBattle'
import { Approval } from '../link/Approval'
import { EventLog } from '../log/EventLog'
import { Boards } from '../scoreboard/Boards'
import { TrackerSections } from '../TrackerSections'
import { TurnPanel } from '../TurnPanel'
import { useSession, useSessionFields } from '../useSession'
import { useTrackerView } from '../view'
import { useViewedRound } from '../viewedRound'
import { TrackerFlow, useFlowActions } from './flow/TrackerFlow'
import { OpenSheet } from './layers'
import { PhasePanel } from './PhasePanel'
import { EndOfBattle } from './scores/EndOfBattle'
import { startEndRun } from './scores/endRun'
import { PrimarySection } from './scores/PrimarySection'
import { SecondarySection } from './scores/SecondarySection'

const SECTIONS = {
  turn: { title: trk('Turn'), Body: TurnPanel },
  boards: { title: trk('Scores'), Body: Boards },
  phase: { title: trk('This Phase'), Body: PhasePanel },
  primary: { title: trk('Primary Mission'), Body: PrimarySection },
  secondary: { title: trk('Secondary Missions'), Body: SecondarySection },
  log: { title: trk('Event Log'), Body: EventLog },
} as const

type SectionKey = keyof typeof SECTIONS

const KEYS = Object.keys(SECTIONS) as SectionKey[]
const WITHOUT_CARDS = KEYS.filter((key) => key !== 'secondary')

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

type End = ReturnType<typeof useBattleEnd>

function Tracker({ end }: { end: End }) {
  const round = useSession((session) => session.round)
  const [viewed, showRound] = useViewedRound(round)
  return (
    <TrackerFlow viewed={viewed}>
      <Page end={end} viewed={viewed} showRound={showRound} />
      <EndOfBattle onEnd={end.finish} />
    </TrackerFlow>
  )
}

interface PageProps {
  end: End
  viewed: number
  showRound: (round: number) => void
}

function Page({ end, viewed, showRound }: PageProps) {
  const router = useRouter()
  const { accent } = useFactionTheme().faction
  const { myFactionId, rosterId } = useSessionFields('myFactionId', 'rosterId')
  const colour = useRosters((state) => (rosterId ? state.getRoster(rosterId)?.colour : undefined))
  usePageFaction(myFactionId, colour)

  const { change } = useFlowActions()
  // Who gives up scores nothing more.
  const askEnd = useCallback(
    () =>
      end.askEndAfter((conceded) =>
        conceded === 'me' ? end.finish('me') : change((flow) => startEndRun(flow, conceded)),
      ),
    [end, change],
  )
  const view = useTrackerView(viewed, { showRound, askEnd })
  const withCards = useSession(secondariesPlayed)
  const [dragging, setDragging] = useState(false)
  return (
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
        keys={withCards ? KEYS : WITHOUT_CARDS}
        sections={SECTIONS}
        view={view}
        onDragging={setDragging}
      />
    </Screen>
  )
}
