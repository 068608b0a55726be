import { useLocalSearchParams } from 'expo-router'
import { memo, useCallback, useDeferredValue, useState } from 'react'
import { View } from 'react-native'
import { askToDelete } from '@/battle/askToDelete'
import { SummaryExport } from '@/battle/SummaryExport'
import { tr } from '@/i18n/tr'
import { getFactionBanner } from '@/theme/banners'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BattleNotesPanel } from '@/ui/BattleNotesPanel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader, useGoBack } from '@/ui/ScreenHeader'
import { shareMessage } from '@/ui/shareMessage'
import { Text } from '@/ui/Text'
import { usePageFaction } from '@/ui/usePageFaction'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import type { BattleRecord } from '@/w40k/battle/records'
import { venueAndOrganizerLine } from '@/w40k/battle/report/facts'
import { fullReport } from '@/w40k/battle/report/moves'
import { summaryPicture } from '@/w40k/battle/report/summaryPicture'
import { reportTranscript } from '@/w40k/battle/report/transcript'
import { useRosters } from '@/w40k/lists/RostersProvider'
import { ReopenBattle } from '../tracker/ReopenBattle'
import { CrusadeReportPanel } from './CrusadeReportPanel'
import { DisputePanel } from './DisputePanel'
import { GamePanel } from './GamePanel'
import { MatchupPanel } from './MatchupPanel'
import { ReportPage } from './ReportPage'
import { ScoreCard } from './ScoreCard'
import { ScoresByRoundPanel } from './ScoresByRoundPanel'
import { SecondariesPanel } from './SecondariesPanel'
import { ShareGamePanel } from './ShareGamePanel'

/** One logged battle in full, with the actions for it. */
export function BattleReportScreen() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { battle, loaded } = useBattles(({ getBattle, loaded }) => ({ battle: getBattle(id), loaded }))
  if (battle) return <BattleReport key={id} battle={battle} />
  return (
    <Screen>
      <ScreenHeader title={tr('Battle')} />
      {loaded && <Text tone="muted">{tr('This battle could not be found.')}</Text>}
    </Screen>
  )
}

function BattleReport({ battle }: { battle: BattleRecord }) {
  useThemeRepaint()
  const colour = useRosters((state) => state.getRoster(battle.rosterId ?? '')?.colour)
  usePageFaction(battle.myFactionId, colour)
  const renderFoot = useCallback(
    (unfolded: boolean) => <Actions battle={battle} unfolded={unfolded} />,
    [battle],
  )
  return <ReportPage battle={battle} summary={<Summary battle={battle} />} renderFoot={renderFoot} />
}

/** Everything but the moves. Memoised, so that unfolding the moves doesn't re-render it. */
const Summary = memo(function Summary({ battle }: { battle: BattleRecord }) {
  useThemeRepaint()
  const updateBattle = useBattles((state) => state.updateBattle)
  const { id, title, notes, tournament } = battle
  const place = venueAndOrganizerLine(battle)
  // Render what is in view first, and the rest afterwards.
  const complete = useDeferredValue(true, false)
  return (
    <View style={styles.panels}>
      <ScreenHeader
        title={tr('Battle Summary')}
        overline={tournament && tr('Round {n} · {name}', { n: tournament.round, name: tournament.name })}
      />
      <ScoreCard battle={battle} />
      <ReopenBattle id={id} />
      <CrusadeReportPanel battle={battle} />
      <BattleNotesPanel title={title} notes={notes} onSave={(patch) => updateBattle(id, patch)} />
      <DisputePanel battle={battle} />
      {place ? (
        <Text variant="caption" tone="secondary">
          {place}
        </Text>
      ) : null}
      {complete && (
        <>
          <ScoresByRoundPanel battle={battle} />
          <SecondariesPanel battle={battle} />
          <GamePanel battle={battle} />
          <MatchupPanel battle={battle} />
          <ShareGamePanel battle={battle} />
        </>
      )}
    </View>
  )
})

function Actions({ battle, unfolded }: { battle: BattleRecord; unfolded: boolean }) {
  const goBack = useGoBack()
  const deleteBattle = useBattles((state) => state.deleteBattle)
  const [exporting, setExporting] = useState(false)
  const remove = () => {
    deleteBattle(battle.id)
    goBack()
  }
  return (
    <View style={styles.actions}>
      {unfolded && fullReport(battle).hasLog && (
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Share Full Report')}
          onPress={() => void shareMessage(reportTranscript(battle)).catch(() => {})}
        />
      )}
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Export as Image')}
        disabled={exporting}
        onPress={() => setExporting(true)}
      />
      <AccentButton fullWidth variant="ghost" title={tr('Delete')} onPress={() => askToDelete(remove)} />
      {exporting && (
        <SummaryExport
          picture={summaryPicture(battle)}
          art={{
            me: getFactionBanner(battle.myFactionId),
            opponent: getFactionBanner(battle.opponentFactionId),
          }}
          fileName={`quorvel-battle-${battle.id}.png`}
          onEnd={() => setExporting(false)}
        />
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  panels: { gap: Spacing.three },
  actions: { gap: Spacing.two, paddingTop: Spacing.three },
}))
