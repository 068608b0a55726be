import { View } from 'react-native'
import { tr, trn, withLocalDecimals } from '@/i18n/tr'
import { useFactionTheme, useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { EmptyState } from '@/ui/EmptyState'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { computeHH3Stats, type HH3Stats, type HH3StatsRow } from '../../battle/log/records'
import { useHH3Log } from '../../battle/log/useHH3Log'
import type { HH3BattleRecord } from '../../battle/records'
import { useHH3Data } from '../../data/pack'
import { legionName, missionName, useIsReadingGameData } from '../record/names'
import { sideOf } from '../words'
import { RecentBattle } from './RecentBattle'

/** Statistics of the player's games, from the log on this device. */
export function HH3StatsScreen() {
  const { battles, ready } = useHH3Log((log) => log)
  const namesComing = useIsReadingGameData()
  if (!ready || (battles.length && namesComing)) {
    return (
      <Screen>
        <Text tone="muted">{tr('Loading…')}</Text>
      </Screen>
    )
  }
  return <Screen>{battles.length ? <Stats battles={battles} /> : <NoGames />}</Screen>
}

function Heading({ text }: { text: string }) {
  useThemeRepaint()
  return (
    <View>
      <ScreenHeader showBack={false} title={tr('Statistics')} />
      <Text variant="bodySm" tone="secondary">
        {text}
      </Text>
    </View>
  )
}

function NoGames() {
  const wayTo = useWayToPage()
  return (
    <>
      <Heading text={tr('Your record in the Age of Darkness.')} />
      <EmptyState
        accent
        title={tr('No Games Yet')}
        text={tr(
          'Every Heresy battle you finish in the app is recorded here: your record overall, by legion, by opponent and by mission. Nothing is uploaded, and these games are kept entirely apart from your 40,000 record.',
        )}
      >
        <AccentButton fullWidth title={tr('Muster For War')} {...wayTo('/hh3/battle/setup')} />
        <LogButton />
      </EmptyState>
    </>
  )
}

function LogButton() {
  const wayTo = useWayToPage()
  return (
    <AccentButton
      fullWidth
      variant="outline"
      title={tr('Log a Game Played Elsewhere')}
      {...wayTo('/hh3/record/new')}
    />
  )
}

const MOST_RECENT = 12

function Stats({ battles }: { battles: readonly HH3BattleRecord[] }) {
  useThemeRepaint()
  const { data } = useHH3Data()
  const legion = (id: string) => legionName(data, id)
  const stats = computeHH3Stats(battles, legion, (id) => missionName(data, id))
  return (
    <>
      <Heading
        text={trn(
          stats.overall.games,
          '{n} game recorded, on this device only.',
          '{n} games recorded, on this device only.',
        )}
      />
      <Overall stats={stats} />
      <Groups title={tr('By Your Legion')} rows={stats.byLegion} />
      <Groups title={tr('Against')} rows={stats.byOpponent} />
      <Groups title={tr('By Mission')} rows={stats.byMission} />
      <Groups
        title={tr('By Allegiance')}
        rows={stats.byAllegiance}
        nameOf={({ key }) => sideOf(key === 'traitor' ? 'traitor' : 'loyalist')}
      />
      <Groups
        title={tr('Going First Or Second')}
        rows={stats.byFirstTurn}
        nameOf={({ key }) => (key === 'me' ? tr('Going first') : tr('Going second'))}
      />
      <Panel accent title={tr('Recent Battles')}>
        <View style={rowStyles.column}>
          {battles.slice(0, MOST_RECENT).map((record) => (
            <RecentBattle key={record.id} record={record} />
          ))}
        </View>
      </Panel>
      <LogButton />
    </>
  )
}

const percent = (rate: number) => `${Math.round(rate)}%`
/** Rounds halves up, which `toFixed` alone doesn't always do. */
const oneDecimal = (value: number) => withLocalDecimals((Math.round(value * 10) / 10).toFixed(1))

function Overall({ stats: { overall, averageVp } }: { stats: HH3Stats }) {
  const { accentBright } = useFactionTheme().faction
  const { wins, draws, losses, winRate } = overall
  return (
    <Panel accent title={tr('Record')}>
      <View style={rowStyles.column}>
        <View style={styles.figures}>
          <Figure label={tr('Won')} value={String(wins)} colour={Palette.success} />
          <Figure label={tr('Drawn')} value={String(draws)} colour={Palette.warning} />
          <Figure label={tr('Lost')} value={String(losses)} colour={Palette.danger} />
          <Figure label={tr('Win rate')} value={percent(winRate)} colour={accentBright} />
        </View>
        <Text variant="caption" tone="muted">
          {tr('Average victory points {toFixed} against {toFixed2}. A draw counts as half a win.', {
            toFixed: oneDecimal(averageVp.mine),
            toFixed2: oneDecimal(averageVp.theirs),
          })}
        </Text>
      </View>
    </Panel>
  )
}

interface FigureProps {
  label: string
  value: string
  colour: string
}

const Figure = ({ label, value, colour }: FigureProps) => (
  <View style={styles.figure}>
    <Text variant="statLg" color={colour} numberOfLines={1} adjustsFontSizeToFit>
      {value}
    </Text>
    <Text variant="caption" tone="muted" numberOfLines={1} adjustsFontSizeToFit style={styles.caption}>
      {label}
    </Text>
  </View>
)

interface GroupsProps {
  title: string
  rows: readonly HH3StatsRow[]
  nameOf?: (row: HH3StatsRow) => string
}

function Groups({ title, rows, nameOf = ({ label }) => label }: GroupsProps) {
  if (!rows.length) return null
  return (
    <Panel accent title={title}>
      <View style={rowStyles.column}>
        {rows.map((row) => {
          const { key, wins, draws, losses, winRate } = row
          return (
            <View key={key} style={rowStyles.row}>
              <Text numberOfLines={2} style={rowStyles.name}>
                {nameOf(row)}
              </Text>
              <Text variant="caption" tone="muted" style={styles.tally}>
                {tr('{wins}W {draws}D {losses}L', { wins, draws, losses })}
              </Text>
              <View>
                <Tag small accent label={percent(winRate)} />
              </View>
            </View>
          )
        })}
      </View>
    </Panel>
  )
}

const styles = themedSheet(() => ({
  figures: { flexDirection: 'row', gap: Spacing.two },
  figure: { flex: 1, minWidth: 0, alignItems: 'center' },
  caption: { textAlign: 'center' },
  tally: { minWidth: 92, textAlign: 'right' },
}))
