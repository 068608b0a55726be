import { useRouter } from 'expo-router'
import { memo, useCallback, useState } from 'react'
import { TrackerSections } from '@/battle/TrackerSections'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { TRACKER_11E, TRACKER_SECTIONS_11E } from '@/ui/arrange/trackerSections'
import { Icon } from '@/ui/Icon'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { setRowPrioritiesOn, useRowPriorities } from '@/w40k/battle/engine/priorityStore'
import { BattleArmies } from '../../army/BattleArmies'
import { DeferredSections } from '../deferredSections'
import { HeaderTools } from '../HeaderTools'
import { Approval } from '../link/Approval'
import { TurnAndScoreAnnouncer } from '../TurnAndScoreAnnouncer'
import type { BattleEnd } from '../useBattleEnd'
import { useBattleSession } from '../useSession'
import { useTrackerView, useTrackerViewContext, ViewContext } from '../view'
import { useViewedRound } from '../viewedRound'
import { TrackerFlow, useFlowActions } from './flow/TrackerFlow'
import { EndOfBattle } from './scores/EndOfBattle'
import { withBattleEndStarted, withLastPhaseEnded } from './scores/endRun'
import { CURRENT_ROUND_SECTIONS, TRACKER_SECTIONS, useAbsentSections } from './sections'
import { CurrentTrackerSheet } from './trackerSheets'

/** The tracker that leads players through a battle phase by phase. */
export function AutomaticTracker({ end }: { end: BattleEnd }) {
  const round = useBattleSession((session) => session.round)
  const [viewed, showRound] = useViewedRound(round)
  return (
    <TrackerFlow viewed={viewed}>
      <Viewed end={end} viewed={viewed} showRound={showRound} />
      <EndOfBattle onEnd={end.finish} />
    </TrackerFlow>
  )
}

interface ViewedProps {
  end: BattleEnd
  viewed: number
  showRound: (round: number) => void
}

/** Memoised, so that it doesn't re-render when only the round in the address changes. */
const Viewed = memo(function Viewed({ end, viewed, showRound }: ViewedProps) {
  const { change } = useFlowActions()
  // If this phone's player concedes, they score nothing more, so the battle ends without the final score sheets.
  const askEnd = useCallback(
    () =>
      end.askEndAfter((conceded) =>
        conceded === 'me' ? end.finish('me') : change((flow) => withBattleEndStarted(flow, conceded)),
      ),
    [end, change],
  )
  const askEndOfPlay = useCallback(
    () => end.askEndOfPlayAfter(() => change(withLastPhaseEnded)),
    [end, change],
  )
  const askAbandon = useCallback(() => end.askAbandon(askEnd), [end, askEnd])
  const [dragging, setDragging] = useState(false)
  return (
    <ViewContext value={useTrackerView(viewed, { showRound, askEnd: askEndOfPlay, onDragging: setDragging })}>
      <Page scrolls={!dragging} askEnd={askEnd} askAbandon={askAbandon} />
    </ViewContext>
  )
})

interface PageProps {
  scrolls: boolean
  askEnd: () => void
  askAbandon: () => void
}

const Page = memo(function Page({ scrolls, askEnd, askAbandon }: PageProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Screen
      scrollEnabled={scrolls}
      overlays={
        <>
          <TurnAndScoreAnnouncer byPhase />
          <Sheets />
          <Approval />
        </>
      }
      stickyFooter={<BattleArmies />}
      stickyHeader={<Header askAbandon={askAbandon} />}
    >
      <DeferredSections>
        <Sections />
      </DeferredSections>
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('End Battle')}
        left={<Icon name="check" size={16} color={accent} />}
        onPress={askEnd}
      />
    </Screen>
  )
})

function Header({ askAbandon }: Pick<PageProps, 'askAbandon'>) {
  const router = useRouter()
  const { viewed, showRound } = useTrackerViewContext()
  return (
    <ScreenHeader
      title={tr('Round {viewedRound}', { viewedRound: viewed })}
      onBack={() => (viewed > 1 ? showRound(viewed - 1) : router.replace('/battle/start'))}
      right={<HeaderTools onAbandon={askAbandon} />}
    />
  )
}

const Sheets = () => <CurrentTrackerSheet view={useTrackerViewContext()} />

function Sections() {
  const view = useTrackerViewContext()
  const turn = useBattleSession((session) => session.activeTurn)
  const { on } = useRowPriorities()
  return (
    <TrackerSections
      tracker={TRACKER_11E}
      keys={TRACKER_SECTIONS_11E}
      sections={TRACKER_SECTIONS}
      absent={useAbsentSections(view)}
      waiting={CURRENT_ROUND_SECTIONS}
      turn={turn}
      switches={[
        {
          key: 'priorities',
          icon: 'star',
          title: tr('Priorities'),
          caption: on
            ? tr('Hold a row to move it. Open one to hide it.')
            : tr('Move and hide the actions and reactions.'),
          value: on,
          onChange: setRowPrioritiesOn,
        },
      ]}
      view={view}
      onDragging={view.onDragging}
    />
  )
}
