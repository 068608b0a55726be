import { useLocalSearchParams, useRouter } from 'expo-router'
import { View } from 'react-native'
import { formatBattleDate } from '@/battle/battleDate'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { FormPanel } from '@/ui/FormPanel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader, useGoBack } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { recordLine, type TournamentRunView, tagFor } from '@/w40k/battle/log/tournamentRuns'
import { tournamentRuns, useTournamentRuns } from '@/w40k/battle/log/useTournamentRuns'
import type { TournamentRun } from '@/w40k/battle/records'
import { setSetupDraft } from '@/w40k/battle/store/setupDraft'
import { KOTC } from '@/w40k/lists/formats/kotc'
import { PATROL } from '@/w40k/lists/formats/patrolLists'
import { BattleRow } from '../shared/BattleRow'

/** One of the player's tournaments, round by round. */
export function TournamentRunScreen() {
  const { id } = useLocalSearchParams<{ id: string }>()
  const { view, loaded } = useTournamentRuns((state) => ({
    view: state.views.find(({ run }) => run.id === id),
    loaded: state.loaded,
  }))
  if (view) return <Run view={view} />
  return (
    <Screen>
      <ScreenHeader title={tr('Tournament')} />
      <Text tone="secondary">{loaded ? tr('This tournament is not on this device.') : tr('Loading…')}</Text>
    </Screen>
  )
}

function Run({ view }: { view: TournamentRunView }) {
  const goBack = useGoBack('/battle-stats')
  const { faction } = useFactionTheme()
  const { run, finished } = view
  const accent = accentOnPage(Factions[run.factionId]?.accent ?? faction.accent)
  const askDelete = () =>
    confirm({
      title: tr('Delete the Tournament?'),
      message: tr('Its games stay in your battle log; only the tournament and its rounds go.'),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        {
          text: tr('Delete'),
          style: 'destructive',
          onPress: () => {
            tournamentRuns.remove(run.id)
            goBack()
          },
        },
      ],
    })
  return (
    <Screen>
      <ScreenHeader title={run.name} overline={formatBattleDate(run.date)} />
      <Summary view={view} accent={accent} />
      <Rounds view={view} />
      <AccentButton
        fullWidth
        variant="outline"
        accentColor={accent}
        title={finished ? tr('Reopen the Tournament') : tr('Finish the Tournament')}
        onPress={() => (finished ? tournamentRuns.reopen(run.id) : tournamentRuns.finish(run.id))}
      />
      <AccentButton
        fullWidth
        variant="ghost"
        accentColor={Palette.danger}
        title={tr('Delete the Tournament')}
        onPress={askDelete}
      />
    </Screen>
  )
}

/** The army's name, faction and size: "Da Ladz · Orks · 2000 pts". */
function armyLine({ armyName, factionId, pointsLimit, gameType }: TournamentRun): string {
  const faction = Factions[factionId]?.name
  const parts = [
    tg(armyName),
    faction && tg(faction),
    gameType === 'combat-patrol' ? tr(PATROL.name) : tr('{points} pts', { points: pointsLimit }),
    gameType === 'kotc' && tr(KOTC.name),
  ]
  return parts.filter(Boolean).join(' · ')
}

function Summary({ view, accent }: { view: TournamentRunView; accent: string }) {
  const router = useRouter()
  const wayTo = useWayToPage()
  const { run, finished, nextRound, vpFor, vpAgainst } = view
  const play = (round: number) => {
    setSetupDraft({
      army: { id: run.armyId, name: run.armyName, factionId: run.factionId },
      pointsLimit: run.pointsLimit,
      gameType: run.gameType,
      opponentName: '',
      opponentFactionId: '',
      opponentDisposition: '',
      opponentDetachments: [],
      mode: run.mode,
      fixed: [],
      tournament: tagFor(run, round),
    })
    router.push('/battle/start')
  }
  return (
    <FormPanel accent accentColor={accent}>
      <Text tone="secondary" numberOfLines={2}>
        {armyLine(run)}
      </Text>
      <Text variant="stat" color={accent}>
        {tr('{record} · VP {vpFor}:{vpAgainst}', { record: recordLine(view), vpFor, vpAgainst })}
      </Text>
      {finished && (
        <Text variant="label" tone="muted">
          {tr('FINISHED')}
        </Text>
      )}
      {!finished && nextRound !== undefined && (
        <>
          <AccentButton
            fullWidth
            accentColor={accent}
            title={tr('Play Round {n}', { n: nextRound })}
            onPress={() => play(nextRound)}
          />
          <AccentButton
            fullWidth
            variant="outline"
            accentColor={accent}
            title={tr('Log Round {n}', { n: nextRound })}
            {...wayTo('battle/new', { tournament: run.id, round: String(nextRound) })}
          />
        </>
      )}
    </FormPanel>
  )
}

function Rounds({ view: { run, byRound } }: { view: TournamentRunView }) {
  return (
    <FormPanel title={tr('Rounds')}>
      {Array.from({ length: run.rounds }, (_, at) => at + 1).map((round) => (
        <View key={round} style={styles.round}>
          <Text variant="label" tone="muted">
            {tr('ROUND {n}', { n: round })}
          </Text>
          {byRound.get(round)?.map((battle) => <BattleRow key={battle.id} battle={battle} />) ?? (
            <Text variant="caption" tone="muted">
              {tr('Not played yet.')}
            </Text>
          )}
        </View>
      ))}
    </FormPanel>
  )
}

const styles = themedSheet(() => ({ round: { gap: Spacing.one } }))
