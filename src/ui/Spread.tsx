import { View } from 'react-native'
import { percent } from '@/basics/percent'
import { joinWithColon } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { labelledColumns } from './spreadTicks'
import { Text } from './Text'

interface SpreadProps {
  /** The probability of each number, from 0 on. */
  shares: readonly number[]
  /** Height of the highest column. */
  height: number
  /** The column to highlight. */
  marked: number
  /** Shown above the highlighted column. */
  note?: string
  /** The last column stands for its number and all higher ones. */
  open?: boolean
}

/**
 * Stands in for a missing label: a browser gives a plain space no height, and the column would hang below the others.
 */
const NO_NAME = '\u00a0'

/** A chart of how likely each outcome is, with a column for each number. */
export function Spread({ shares, height, marked, note, open = false }: SpreadProps) {
  const { accent, accentBright } = useFactionTheme().faction
  const peak = Math.max(1e-9, ...shares)
  const ticks = new Set(labelledColumns(shares.length))
  const nameOf = (at: number) => `${at}${open && at === shares.length - 1 ? '+' : ''}`
  const spoken = shares.flatMap((share, at) =>
    share >= 0.005 ? [joinWithColon(nameOf(at), percent(share))] : [],
  )
  return (
    <View
      accessible
      accessibilityRole="image"
      accessibilityLabel={spoken.join(', ')}
      style={[styles.chart, shares.length > 26 && styles.dense]}
    >
      {shares.map((share, at) => (
        <View key={at} style={styles.column} testID="spread-column">
          {note !== undefined && at === marked && (
            <Text variant="caption" color={accentBright} numberOfLines={1} style={styles.text}>
              {note}
            </Text>
          )}
          <View
            style={[
              styles.bar,
              {
                height: Math.max(2, (share / peak) * height),
                backgroundColor: at === marked ? accentBright : hexToRgba(accent, 0.4),
              },
            ]}
          />
          <Text variant="caption" tone="muted" numberOfLines={1} style={styles.text}>
            {ticks.has(at) ? nameOf(at) : NO_NAME}
          </Text>
        </View>
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  chart: {
    flexDirection: 'row',
    alignItems: 'flex-end',
    justifyContent: 'center',
    gap: 3,
    paddingTop: Spacing.one,
  },
  dense: { gap: 1 },
  column: { flex: 1, minWidth: 0, maxWidth: 40, alignItems: 'center' },
  bar: { alignSelf: 'stretch', borderRadius: 3 },
  // The texts above and below a column of the chart can be wider than the column, and are centred on it.
  text: { minWidth: 48, textAlign: 'center' },
}))
