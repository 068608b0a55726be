import type { ReactNode } from 'react'
import { View } from 'react-native'
import { percent } from '@/basics/percent'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { computeBattleLogStats, type StatsRow, type Tally } from '@/w40k/battle/log/stats'
import { NameStrip, WinLossRecordRow, WinRateRow, winRateColour } from '../stats/rows'
import { factionTitle } from '../stats/texts'
import { MyTournamentsPanel } from '../tournaments/MyTournamentsPanel'

const recordOf = ({ wins, losses, draws }: Tally) => [wins, losses, draws].join('-')
const captionOf = (tally: Tally) => `${tally.games}g · ${recordOf(tally)}`
const factionOf = (id = '') => factionTitle(id)

/** The player's own record over all logged games. */
export function BattleLogStatsScreen() {
  const { battles, loaded } = useBattles(({ battles, loaded }) => ({ battles, loaded }))
  return (
    <Screen>
      <ScreenHeader title={tr('Battle Log')} overline={tr('Your record')} />
      {battles.length > 0 && <Stats />}
      {loaded && !battles.length && (
        <Panel>
          <Text tone="secondary">
            {tr(
              'No battles logged yet. Track your games in Battle Mode and your record, best matchups and army performance appear here.',
            )}
          </Text>
        </Panel>
      )}
      {(loaded || battles.length > 0) && <MyTournamentsPanel />}
    </Screen>
  )
}

function Stats() {
  useThemeRepaint()
  const stats = computeBattleLogStats(useBattles((state) => state.battles))
  const { overall, asAttacker, asDefender, goingFirst, goingSecond } = stats
  return (
    <>
      <View style={styles.tiles}>
        <Tile label={tr('Games')} value={String(overall.games)} />
        <Tile
          label={tr('Win rate')}
          value={percent(overall.winRate)}
          colour={winRateColour(overall.winRate)}
        />
        <Tile label={tr('Record')} value={recordOf(overall)} small />
      </View>
      <View style={styles.tiles}>
        <Tile label={tr('Avg VP for')} value={String(Math.round(overall.avgFor))} />
        <Tile label={tr('Avg VP against')} value={String(Math.round(overall.avgAgainst))} />
        {overall.currentStreak > 0 ? (
          <Tile label={tr('Win streak')} value={String(overall.currentStreak)} colour={Palette.success} />
        ) : (
          <Tile label={tr('Best streak')} value={String(overall.bestStreak)} colour={Palette.textSecondary} />
        )}
      </View>
      <Pair
        tallies={[asAttacker, asDefender]}
        labels={[
          tr('Attacker · {wins}-{losses}-{draws}', { ...asAttacker }),
          tr('Defender · {wins}-{losses}-{draws}', { ...asDefender }),
        ]}
      />
      <Pair
        tallies={[goingFirst, goingSecond]}
        labels={[
          tr('Going first · {wins}-{losses}-{draws}', { ...goingFirst }),
          tr('Going second · {wins}-{losses}-{draws}', { ...goingSecond }),
        ]}
      />
      <Ranking title={tr('By Your Army')} rows={stats.byFaction}>
        {(row) => <FactionFigures row={row} title={factionOf(row.factionId)} />}
      </Ranking>
      <Ranking title={tr('Matchups')} rows={stats.vsFaction}>
        {(row) => (
          <FactionFigures row={row} title={tr('vs {factionId}', { factionId: factionOf(row.factionId) })} />
        )}
      </Ranking>
      <Ranking title={tr('By Detachment')} rows={stats.byDetachment}>
        {(row) => <FactionFigures row={row} title={tg(row.name)} sub={factionOf(row.factionId)} />}
      </Ranking>
      <Ranking title={tr('By Primary Mission')} rows={stats.byMission}>
        {(row) => <WinLossRecordRow title={tg(row.name)} record={captionOf(row)} />}
      </Ranking>
    </>
  )
}

interface TileProps {
  label: string
  value: string
  colour?: string
  small?: boolean
}

const Tile = ({ label, value, colour, small }: TileProps) => (
  <View style={styles.tile}>
    <Text variant="caption" tone="muted" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.8}>
      {label}
    </Text>
    <Text variant={small ? 'subheading' : 'stat'} color={colour} numberOfLines={1} adjustsFontSizeToFit>
      {value}
    </Text>
  </View>
)

/** Compares two roles, such as attacker and defender. Hidden if no game records them. */
function Pair({ tallies, labels }: { tallies: [Tally, Tally]; labels: [string, string] }) {
  if (!tallies.some(({ games }) => games)) return null
  return (
    <View style={styles.tiles}>
      {tallies.map(({ games, winRate }, at) => (
        <Tile
          key={labels[at]}
          label={labels[at] ?? ''}
          value={games ? percent(winRate) : tr('n/a')}
          colour={games ? winRateColour(winRate) : Palette.textSecondary}
        />
      ))}
    </View>
  )
}

interface RankingProps {
  title: string
  rows: readonly StatsRow[]
  children: (row: StatsRow) => ReactNode
}

function Ranking({ title, rows, children }: RankingProps) {
  if (!rows.length) return null
  return (
    <Panel title={title}>
      {rows.map((row, at) => (
        <WinRateRow key={row.key} rank={at + 1} winRate={row.winRate}>
          {children(row)}
        </WinRateRow>
      ))}
    </Panel>
  )
}

interface FactionFiguresProps {
  row: StatsRow
  title: string
  sub?: string
}

const FactionFigures = ({ row, title, sub }: FactionFiguresProps) => (
  <NameStrip factionId={row.factionId} title={title} subtitle={sub} record={captionOf(row)} />
)

const styles = themedSheet(() => ({
  tiles: { flexDirection: 'row', gap: Spacing.two },
  tile: {
    flex: 1,
    gap: Spacing.one,
    padding: Spacing.two,
    borderWidth: 1,
    borderColor: Palette.line,
    borderRadius: Radius.md,
    backgroundColor: Palette.surface,
  },
}))
