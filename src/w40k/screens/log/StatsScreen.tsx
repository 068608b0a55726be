/*
 * Shows the player's results over the logged battles: summary tiles, win rates by role and turn
 * order, and rankings by army, matchup, detachment and mission. The screen chooses between the
 * statistics and a hint for an empty log. The statistics are computed in one call from the list of
 * battles and passed down as tallies and rows, which the parts below only format. Win rates are
 * fractions from 0 to 1 throughout and become percentages, colours and bar widths just before
 * drawing.
 */
import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { Factions } from '@/theme/factionThemes'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage } from '@/ui/CoverImage'
import { useFactionArt } from '@/ui/factionArt'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { ThemedGradient } from '@/ui/ThemedGradient'
import { useBattles } from '@/w40k/battle/BattlesProvider'
import { computeBattleLogStats, type StatsRow, type Tally } from '@/w40k/battle/log/stats'
import { MyTournamentsPanel } from '../tournaments/MyTournamentsPanel'

/**
 * Takes a fraction and rounds to a whole percentage: 0.625 gives 63%.
 */
const percent = (rate: number) => `${Math.round(rate * 100)}%`
/**
 * An even rate of exactly 0.5 counts as success. Palette is read at each call, so the colour
 * follows the theme as long as this is called while rendering.
 */
const rateColour = (rate: number) => (rate >= 0.5 ? Palette.success : Palette.danger)
/**
 * The order is wins, losses, draws, as in the labels of the role tiles: 3 wins, 1 loss and no
 * draws give 3-1-0.
 */
const recordOf = ({ wins, losses, draws }: Tally) => [wins, losses, draws].join('-')
const captionOf = (tally: Tally) => `${trn(tally.games, '{n}g', '{n}g')} · ${recordOf(tally)}`
/**
 * A faction missing from Factions is shown by its id, and a missing id is looked up as an empty
 * one, so rows without a faction don't throw.
 */
const factionOf = (id = '') => tg(Factions[id]?.name ?? id)

/** The player's own record over all logged games. */
export function StatsScreen() {
  // The loaded flag keeps the hint for an empty log from flashing up while battles are still being
  // read. Battles that are already there are shown without waiting for it, and the tournaments
  // panel appears in either case.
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
      <MyTournamentsPanel />
    </Screen>
  )
}

/**
 * Mounted only when at least one battle exists, so the overall tiles have no empty case, unlike
 * the role tiles.
 */
function Stats() {
  useThemeRepaint()
  // Computed again on each render from the whole list, so there is no cached result to invalidate
  // when a battle is added or edited. The streak tile below shows the current streak while it is
  // above 0, and otherwise the best one.
  const stats = computeBattleLogStats(useBattles((state) => state.battles))
  const { overall, asAttacker, asDefender, goingFirst, goingSecond } = stats
  return (
    <>
      <View style={styles.tiles}>
        <Tile label={tr('Games')} value={String(overall.games)} />
        <Tile label={tr('Win rate')} value={percent(overall.winRate)} colour={rateColour(overall.winRate)} />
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
        {(row) => <FactionStats row={row} title={factionOf(row.factionId)} />}
      </Ranking>
      <Ranking title={tr('Matchups')} rows={stats.vsFaction}>
        {(row) => (
          <FactionStats row={row} title={tr('vs {factionId}', { factionId: factionOf(row.factionId) })} />
        )}
      </Ranking>
      <Ranking title={tr('By Detachment')} rows={stats.byDetachment}>
        {(row) => <FactionStats row={row} title={tg(row.name)} sub={factionOf(row.factionId)} />}
      </Ranking>
      <Ranking title={tr('By Primary Mission')} rows={stats.byMission}>
        {(row) => <MissionStats row={row} />}
      </Ranking>
    </>
  )
}

/**
 * The value arrives as finished text. Setting small picks a smaller text style for longer values
 * such as a full record.
 */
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

/** Two roles that games can be played in; nothing where no game names them. */
function Pair({ tallies, labels }: { tallies: [Tally, Tally]; labels: [string, string] }) {
  // One role with games is enough to show both tiles. With 3 games as attacker and 0 as defender,
  // the second tile says n/a in a neutral colour, because a rate of 0% in red would look like
  // losses.
  if (!tallies.some(({ games }) => games)) return null
  return (
    <View style={styles.tiles}>
      {tallies.map(({ games, winRate }, at) => (
        <Tile
          key={labels[at]}
          label={labels[at] ?? ''}
          value={games ? percent(winRate) : tr('n/a')}
          colour={games ? rateColour(winRate) : Palette.textSecondary}
        />
      ))}
    </View>
  )
}

/**
 * The children function draws the middle of a row, so that one ranking layout serves factions,
 * detachments and missions.
 */
interface RankingProps {
  title: string
  rows: readonly StatsRow[]
  children: (row: StatsRow) => ReactNode
}

/**
 * The rank is just the position in rows, counted from 1. Nothing is sorted here, so the order must
 * already be right when the rows come in. Each row's key has to be unique within its ranking.
 */
function Ranking({ title, rows, children }: RankingProps) {
  if (!rows.length) return null
  return (
    <Panel title={title}>
      {rows.map((row, at) => (
        <View key={row.key} style={styles.row}>
          <View style={styles.rank}>
            <Text variant="label" tone="secondary">
              {at + 1}
            </Text>
          </View>
          <View style={styles.body}>{children(row)}</View>
          <Text variant="subheading" color={rateColour(row.winRate)} style={styles.rate}>
            {percent(row.winRate)}
          </Text>
        </View>
      ))}
    </Panel>
  )
}

/**
 * The title is passed in, because the same row data reads differently as an own army, a matchup or
 * a detachment. With a detachment, sub names its faction.
 */
interface FactionStatsProps {
  row: StatsRow
  title: string
  sub?: string
}

/** Over the picture of the faction. */
function FactionStats({ row, title, sub }: FactionStatsProps) {
  const { image, onError } = useFactionArt(row.factionId)
  // Rows with an unknown or missing faction get a neutral tint, so the gradient still has a valid
  // colour.
  const tint = Factions[row.factionId ?? '']?.accentBright ?? Palette.textSecondary
  // On a picture the text needs the colour meant for art. The gradient is also darkest at the
  // left, where the text starts: black at 0.8, then 0.5, then the tint at 0.35. Without a picture,
  // ink stays undefined so that Text uses its own colour, and the gradient is only a faint tint.
  const ink = image ? Palette.onArt : undefined
  return (
    <>
      <View style={styles.strip}>
        {image && <CoverImage source={image} onError={onError} style={StyleSheet.absoluteFill} />}
        <ThemedGradient
          style={StyleSheet.absoluteFill}
          pointerEvents="none"
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 0 }}
          colors={
            image
              ? [hexToRgba('#000000', 0.8), hexToRgba('#000000', 0.5), hexToRgba(tint, 0.35)]
              : [hexToRgba(tint, 0), hexToRgba(tint, 0.18)]
          }
        />
        <Text variant="subheading" color={ink} numberOfLines={1}>
          {title}
        </Text>
        {sub && (
          <Text variant="caption" color={ink} numberOfLines={1}>
            {sub}
          </Text>
        )}
        <Text variant="caption" color={ink}>
          {captionOf(row)}
        </Text>
      </View>
      <Balance rate={row.winRate} />
    </>
  )
}

/**
 * Same caption and bar as a faction row, but on the plain panel, since a mission has no picture to
 * look up.
 */
const MissionStats = ({ row }: { row: StatsRow }) => (
  <>
    <View style={styles.mission}>
      <Text numberOfLines={1} style={styles.body}>
        {tg(row.name)}
      </Text>
      <Text variant="caption" tone="muted">
        {captionOf(row)}
      </Text>
    </View>
    <Balance rate={row.winRate} />
  </>
)

/** Reaches from the middle to the right with more wins than losses, and to the left with fewer. */
function Balance({ rate }: { rate: number }) {
  // Each half of the track is 50% wide, so the distance from 0.5 maps straight to a width: 0.75
  // fills 25% to the right, 0.2 fills 30% to the left, and 0.5 leaves only the middle mark. The
  // cap keeps the bar inside the track.
  const width = `${Math.min(50, Math.abs(rate - 0.5) * 100)}%` as const
  // Fixing the edge at the middle makes the bar grow outwards: a left offset for the right half, a
  // right offset for the left half.
  const side = rate >= 0.5 ? ({ left: '50%' } as const) : ({ right: '50%' } as const)
  return (
    <View style={styles.track}>
      <View style={[styles.fill, side, { width, backgroundColor: rateColour(rate) }]} />
      <View style={styles.middle} />
    </View>
  )
}

/**
 * The middle mark reaches 1 beyond the track above and below, so the track must not clip its
 * overflow. The zero minWidth on body lets long names shorten instead of pushing the rate out of
 * the row.
 */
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
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, paddingVertical: Spacing.one },
  rank: {
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: Radius.sm,
    backgroundColor: Palette.surfaceHigh,
  },
  body: { flex: 1, minWidth: 0 },
  rate: { minWidth: 48, textAlign: 'right' },
  strip: { padding: Spacing.two, overflow: 'hidden', borderRadius: Radius.sm },
  mission: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, paddingVertical: Spacing.one },
  track: { height: 4, marginTop: Spacing.one, borderRadius: 2, backgroundColor: Palette.surfaceHigh },
  fill: { position: 'absolute', top: 0, bottom: 0, borderRadius: 2 },
  middle: {
    position: 'absolute',
    top: -1,
    bottom: -1,
    left: '50%',
    width: 1,
    backgroundColor: Palette.textMuted,
  },
}))
