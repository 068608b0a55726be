import { useRouter } from 'expo-router'
import { useState } from 'react'
import { Abandon } from '@/battle/Abandon'
import { TrackerSections } from '@/battle/TrackerSections'
import { tr, trk } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { AccentButton } from '@/ui/AccentButton'
import { LayoutLockButton } from '@/ui/arrange/LayoutLock'
import { TRACKER_SECTIONS_MANUAL } from '@/ui/arrange/trackerSections'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { BattleArmies } from '../army/BattleArmies'
import { BattleSheetsButton } from '../sheets/BattleSheetsButton'
import type { BattleEnd } from './endBattle'
import { Approval } from './link/Approval'
import { EventLog } from './log/EventLog'
import { ManualReferences } from './ManualReferences'
import { Boards } from './scoreboard/Boards'
import { ScoreSheet } from './scoreboard/ScoreSheet'
import { RoundScoring } from './scoring/RoundScoring'
import { TurnPanel } from './TurnPanel'
import { useSession } from './useSession'
import { useTrackerView } from './view'
import { useViewedRound } from './viewedRound'

const SECTIONS = {
  turn: { title: trk('Turn'), Body: TurnPanel },
  boards: { title: trk('Scores'), Body: Boards },
  scoring: { title: trk('Round Scoring'), Body: RoundScoring },
  sheet: { title: trk('Score Sheet'), Body: ScoreSheet },
  stratagems: { title: trk('Stratagems'), Body: ManualReferences },
  log: { title: trk('Event Log'), Body: EventLog },
} as const

/** A battle of which the players keep the scores, cards and command points themselves, as on a paper sheet. */
export function ManualTracker({ end }: { end: BattleEnd }) {
  const router = useRouter()
  const { accent } = useFactionTheme().faction
  const round = useSession((session) => session.round)
  const [viewed, showRound] = useViewedRound(round)
  const view = useTrackerView(viewed, { showRound, askEnd: end.askEnd })
  const isLastTurn = useBattleEngine((engine) => engine.isLastTurn)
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
          right={
            <>
              <LayoutLockButton accent={accent} />
              <BattleSheetsButton />
              <Abandon onPress={end.askAbandon} />
            </>
          }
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
      {!isLastTurn && !view.isPast && (
        <AccentButton fullWidth variant="ghost" title={tr('End Battle')} onPress={end.askEnd} />
      )}
    </Screen>
  )
}
