import { useRouter } from 'expo-router'
import { memo, useCallback, useState } from 'react'
import { TrackerSections } from '@/battle/TrackerSections'
import { tr, trk } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { TRACKER_SECTIONS_MANUAL } from '@/ui/arrange/trackerSections'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { BattleArmies } from '../army/BattleArmies'
import { DeferredSections, immediateSection, readOnlySection } from './deferredSections'
import { HeaderTools } from './HeaderTools'
import { Approval } from './link/Approval'
import { EventLog } from './log/EventLog'
import { ManualTrackerReferences } from './ManualTrackerReferences'
import { roundIndependentSection } from './roundIndependentSection'
import { Scoreboards } from './scoreboard/Scoreboards'
import { ScoreSheet } from './scoreboard/ScoreSheet'
import { RoundScoring } from './scoring/RoundScoring'
import { ScoringSheets } from './scoring/ScoringSheets'
import { ScoringSheetsProvider } from './scoring/ScoringSheetsProvider'
import { TurnAndScoreAnnouncer } from './TurnAndScoreAnnouncer'
import { TurnPanel } from './TurnPanel'
import type { BattleEnd } from './useBattleEnd'
import { useBattleSession } from './useSession'
import { useTrackerView, useTrackerViewContext, ViewContext } from './view'
import { useViewedRound } from './viewedRound'

const SECTIONS = {
  turn: { title: trk('Turn'), Body: immediateSection(TurnPanel) },
  boards: { title: trk('Scores'), Body: readOnlySection(Scoreboards) },
  scoring: { title: trk('Round Scoring'), Body: RoundScoring },
  sheet: { title: trk('Score Sheet'), Body: readOnlySection(ScoreSheet) },
  stratagems: { title: trk('Stratagems'), Body: roundIndependentSection(ManualTrackerReferences) },
  log: { title: trk('Event Log'), Body: roundIndependentSection(EventLog) },
} as const

/** The tracker for players who keep the scores, cards and command points themselves, as on a paper sheet. */
export function ManualTracker({ end }: { end: BattleEnd }) {
  const round = useBattleSession((session) => session.round)
  const [viewed, showRound] = useViewedRound(round)
  return <Viewed end={end} viewed={viewed} showRound={showRound} />
}

interface ViewedProps {
  end: BattleEnd
  viewed: number
  showRound: (round: number) => void
}

/** Memoised, so that it doesn't re-render when only the round in the address changes. */
const Viewed = memo(function Viewed({ end, viewed, showRound }: ViewedProps) {
  return (
    <ViewContext value={useTrackerView(viewed, { showRound, askEnd: end.askEnd })}>
      <ScoringSheetsProvider>
        <Page end={end} />
      </ScoringSheetsProvider>
    </ViewContext>
  )
})

const Page = memo(function Page({ end }: { end: BattleEnd }) {
  useThemeRepaint()
  const [dragging, setDragging] = useState(false)
  const askAbandon = useCallback(() => end.askAbandon(end.askEnd), [end])
  return (
    <Screen
      scrollEnabled={!dragging}
      overlays={
        <>
          <TurnAndScoreAnnouncer />
          <ScoringSheets />
          <Approval />
        </>
      }
      stickyFooter={<BattleArmies />}
      stickyHeader={<Header askAbandon={askAbandon} />}
    >
      <DeferredSections>
        <Sections onDragging={setDragging} />
      </DeferredSections>
      <EndEarly />
    </Screen>
  )
})

function Header({ askAbandon }: { askAbandon: () => void }) {
  const router = useRouter()
  const { viewed, showRound } = useTrackerViewContext()
  return (
    <ScreenHeader
      overline={tr('Manual Tracking')}
      title={tr('Round {viewedRound}', { viewedRound: viewed })}
      onBack={() => (viewed > 1 ? showRound(viewed - 1) : router.replace('/battle/start'))}
      right={<HeaderTools onAbandon={askAbandon} />}
    />
  )
}

const Sections = ({ onDragging }: { onDragging: (dragging: boolean) => void }) => (
  <TrackerSections
    tracker="manual"
    keys={TRACKER_SECTIONS_MANUAL}
    sections={SECTIONS}
    view={useTrackerViewContext()}
    onDragging={onDragging}
  />
)

/** Button that ends the battle early. Hidden in the last turn, whose main button already ends the battle. */
function EndEarly() {
  const { isPast, askEnd } = useTrackerViewContext()
  const isLastTurn = useBattleEngine((engine) => engine.isLastTurn)
  if (isPast || isLastTurn) return null
  return <AccentButton fullWidth variant="ghost" title={tr('End Battle')} onPress={askEnd} />
}
