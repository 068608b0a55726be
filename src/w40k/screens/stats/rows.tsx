import { memo, type ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'
import { percent } from '@/basics/percent'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { CoverImage } from '@/ui/CoverImage'
import { useFactionArt } from '@/ui/factionArt'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { ThemedGradient } from '@/ui/ThemedGradient'
import type { PressHandlers } from '@/ui/wayTo'
import { MIN_RANKED_GAMES, type Tally } from '@/w40k/battle/log/stats'
import { factionTitle, type WinLossRecord, winLossRecordText } from './texts'

// Colour of a win rate, depending on whether it reaches 50%.

export const winRateColour = (rate: number): string => (rate >= 0.5 ? Palette.success : Palette.danger)

export const EmptyNote = ({ text }: { text: string }) => (
  <Text variant="bodySm" tone="muted" style={styles.note}>
    {text}
  </Text>
)

interface StatTileProps {
  label: string
  num: string
  accent: string
}

export function StatTile({ label, num, accent }: StatTileProps) {
  useThemeRepaint()
  return (
    <View style={styles.tile}>
      <Text variant="label" tone="muted" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.75}>
        {label}
      </Text>
      <Text variant="statLg" color={accent} numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.6}>
        {num}
      </Text>
      <View style={[styles.edge, { backgroundColor: hexToRgba(accent, 0.85) }]} />
    </View>
  )
}

export const RankBadge = ({ rank }: { rank: number }) => (
  <View style={styles.rank}>
    <Text variant="label" tone="muted">
      {rank}
    </Text>
  </View>
)

interface NameStripProps {
  factionId?: string
  title: string
  subtitle?: string
  record: string
}

/** A name over the faction's picture, or on a plain background if there is none. */
export function NameStrip({ factionId = '', title, subtitle, record }: NameStripProps) {
  const { image } = useFactionArt(factionId)
  const [colour, dim] = image ? [Palette.onArt, Palette.onArtDim] : [Palette.text, Palette.textSecondary]
  const shadow = image ? styles.shadow : undefined
  return (
    <View style={[styles.strip, !image && styles.plainStrip]}>
      {image && (
        <>
          <CoverImage source={image} style={StyleSheet.absoluteFill} />
          <ThemedGradient
            style={StyleSheet.absoluteFill}
            pointerEvents="none"
            start={{ x: 0, y: 0 }}
            end={{ x: 1, y: 0 }}
            locations={[0, 0.55, 1]}
            colors={[0.92, 0.68, 0.6].map((opacity) => hexToRgba(Palette.scrim, opacity))}
          />
        </>
      )}
      <View style={styles.grow}>
        <Text variant="subheading" color={colour} numberOfLines={3} style={shadow}>
          {title}
        </Text>
        {subtitle !== undefined && (
          <Text variant="caption" color={dim} numberOfLines={1} style={shadow}>
            {subtitle}
          </Text>
        )}
      </View>
      <Text variant="caption" color={colour} numberOfLines={1} style={shadow}>
        {record}
      </Text>
    </View>
  )
}

interface RateProps {
  winRate: number
  /** Set if the figure is based on too few games. */
  dim?: boolean
}

/** A bar that starts in the middle. It reaches to the right with more wins than losses, and to the left with fewer. */
export function DivBar({ winRate, dim }: RateProps) {
  const width = `${Math.min(50, Math.abs(winRate - 0.5) * 100)}%` as const
  const side = winRate >= 0.5 ? ({ left: '50%' } as const) : ({ right: '50%' } as const)
  return (
    <View style={[styles.track, dim && styles.dim]}>
      <View style={[styles.fill, side, { width, backgroundColor: winRateColour(winRate) }]} />
      <View style={styles.middle} />
    </View>
  )
}

const Rate = ({ winRate, dim }: RateProps) => (
  <Text variant="subheading" color={dim ? Palette.textMuted : winRateColour(winRate)} style={styles.rate}>
    {percent(winRate)}
  </Text>
)

interface FigureRowProps extends RateProps {
  rank?: number
  children: ReactNode
  right?: ReactNode
}

/** A row with the rank, a name with a bar below it, and the win rate. */
export const WinRateRow = ({ rank, children, right, ...rate }: FigureRowProps) => (
  <View style={styles.row}>
    {rank !== undefined && <RankBadge rank={rank} />}
    <View style={styles.grow}>
      {children}
      <DivBar {...rate} />
    </View>
    <Rate {...rate} />
    {right}
  </View>
)

export const WinLossRecordRow = ({ title, record }: { title: string; record: string }) => (
  <View style={styles.plain}>
    <Text numberOfLines={3} style={styles.grow}>
      {title}
    </Text>
    <Text variant="caption" tone="muted">
      {record}
    </Text>
  </View>
)

interface StatRowProps extends WinLossRecord {
  rank: number
  /** If given, the row shows the faction's picture. */
  factionId?: string
  title: string
  subtitle?: string
  winRate: number
}

export const StatRow = memo(function StatRow(props: StatRowProps) {
  useThemeRepaint()
  const { rank, factionId, title, subtitle, winRate, games } = props
  const record = winLossRecordText(props)
  return (
    <WinRateRow rank={rank} winRate={winRate} dim={games < MIN_RANKED_GAMES}>
      {factionId === undefined ? (
        <WinLossRecordRow title={title} record={record} />
      ) : (
        <NameStrip factionId={factionId} title={title} subtitle={subtitle} record={record} />
      )}
    </WinRateRow>
  )
})

interface FactionRowProps {
  rank: number
  stats: Tally & { factionId: string }
  wayTo: (factionId: string) => PressHandlers
}

export const FactionRow = memo(function FactionRow({ rank, stats, wayTo }: FactionRowProps) {
  useThemeRepaint()
  const { factionId, winRate, games } = stats
  const title = factionTitle(factionId)
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={`${title}, ${winLossRecordText(stats)}, ${percent(winRate)}`}
      {...wayTo(factionId)}
      style={({ pressed }) => pressed && styles.pressed}
    >
      <WinRateRow
        rank={rank}
        winRate={winRate}
        dim={games < MIN_RANKED_GAMES}
        right={<Icon name="chevron-right" size={16} color={Palette.textMuted} />}
      >
        <NameStrip factionId={factionId} title={title} record={winLossRecordText(stats)} />
      </WinRateRow>
    </Pressable>
  )
})

interface MiniRowProps extends RateProps {
  title: string
  record: string
}

export const MiniRow = ({ title, record, ...rate }: MiniRowProps) => (
  <WinRateRow {...rate}>
    <WinLossRecordRow title={title} record={record} />
  </WinRateRow>
)

const styles = themedSheet(() => ({
  note: { paddingVertical: Spacing.two },
  tile: {
    flex: 1,
    gap: Spacing.one,
    overflow: 'hidden',
    padding: Spacing.two,
    borderWidth: 1,
    borderColor: Palette.line,
    borderRadius: Radius.md,
    backgroundColor: Palette.surface,
  },
  edge: { position: 'absolute', right: 0, bottom: 0, left: 0, height: 2 },
  rank: {
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: Radius.sm,
    backgroundColor: Palette.surfaceHigh,
  },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, paddingVertical: Spacing.one },
  grow: { flex: 1, minWidth: 0 },
  rate: { minWidth: 48, textAlign: 'right' },
  pressed: { opacity: 0.7 },
  strip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 44,
    padding: Spacing.two,
    overflow: 'hidden',
    borderRadius: Radius.sm,
  },
  plainStrip: { backgroundColor: Palette.surfaceElevated },
  shadow: { textShadowColor: '#000000', textShadowOffset: { width: 0, height: 1 }, textShadowRadius: 3 },
  plain: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, paddingVertical: Spacing.one },
  track: { height: 7, marginTop: Spacing.one, borderRadius: 4, backgroundColor: Palette.surfaceHigh },
  dim: { opacity: 0.45 },
  fill: { position: 'absolute', top: 0, bottom: 0, borderRadius: 4 },
  middle: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    left: '50%',
    width: 1,
    backgroundColor: Palette.textMuted,
  },
}))
