import { useRouter } from 'expo-router'
import { memo, useState } from 'react'
import { TrackerSections } from '@/battle/TrackerSections'
import { tr, trk } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { TRACKER_SECTIONS_MANUAL } from '@/ui/arrange/trackerSections'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { BattleArmies } from '../army/BattleArmies'
import type { BattleEnd } from './endBattle'
import { HeaderTools } from './HeaderTools'
import { Approval } from './link/Approval'
import { EventLog } from './log/EventLog'
import { ManualReferences } from './ManualReferences'
import { Boards } from './scoreboard/Boards'
import { ScoreSheet } from './scoreboard/ScoreSheet'
import { RoundScoring } from './scoring/RoundScoring'
import { steadySection } from './steadySection'
import { TurnPanel } from './TurnPanel'
import { useSession } from './useSession'
import { useTrackerView } from './view'
import { useViewedRound } from './viewedRound'

const SECTIONS = {
  turn: { title: trk('Turn'), Body: TurnPanel },
  boards: { title: trk('Scores'), Body: Boards },
  scoring: { title: trk('Round Scoring'), Body: RoundScoring },
  sheet: { title: trk('Score Sheet'), Body: ScoreSheet },
  stratagems: { title: trk('Stratagems'), Body: steadySection(ManualReferences) },
  log: { title: trk('Event Log'), Body: steadySection(EventLog) },
} as const

/** A battle of which the players keep the scores, cards and command points themselves, as on a paper sheet. */
export function ManualTracker({ end }: { end: BattleEnd }) {
  const round = useSession((session) => session.round)
  const [viewed, showRound] = useViewedRound(round)
  return <Page end={end} viewed={viewed} showRound={showRound} />
}

interface PageProps {
  end: BattleEnd
  viewed: number
  showRound: (round: number) => void
}

/** Not drawn anew when the router hears of another round. */
const Page = memo(function Page({ end, viewed, showRound }: PageProps) {
  useThemeRepaint()
  const router = useRouter()
  const view = useTrackerView(viewed, { showRound, askEnd: end.askEnd })
  const [dragging, setDragging] = useState(false)
  return (
    <Screen
      scrollEnabled={!dragging}
      overlays={<Approval />}
      stickyFooter={<BattleArmies />}
      stickyHeader={
        <ScreenHeader
          overline={tr('Manual Tracking')}
          title={tr('Round {viewedRound}', { viewedRound: viewed })}
          onBack={() => (viewed > 1 ? showRound(viewed - 1) : router.replace('/battle/start'))}
          right={<HeaderTools onAbandon={end.askAbandon} />}
        />
      }
    >
      <TrackerSections
        tracker="manual"
        keys={TRACKER_SECTIONS_MANUAL}
        sections={SECTIONS}
        view={view}
        onDragging={setDragging}
      />
      {!view.isPast && <EndEarly onPress={end.askEnd} />}
    </Screen>
  )
})

/** In the last turn the button that ends it ends the battle. */
function EndEarly({ onPress }: { onPress: () => void }) {
  const isLastTurn = useBattleEngine((engine) => engine.isLastTurn)
  if (isLastTurn) return null
  return <AccentButton fullWidth variant="ghost" title={tr('End Battle')} onPress={onPress} />
}
