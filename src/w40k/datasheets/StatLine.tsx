/*
 * Draws a unit's characteristics as a row of bordered cells, with the base size underneath if
 * there is one. StatLine lists the cells in a fixed order, skips the empty ones and colours those
 * whose value is boosted. BaseSize is separate and can be used without the row.
 */
import { StyleSheet, View } from 'react-native'
import { tr, withLocalDecimals } from '@/i18n/tr'
import { profileLabel } from '@/i18n/weaponStrip'
import { textZoom } from '@/platform/textZoom'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { buffColor, Palette, Radius, SMALLEST_TEXT, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { buffGlyph } from '@/w40k/datasheets/statRows'
import type { Boosts } from '@/w40k/lists/stats/characteristics'
import { baseSizeText } from './baseSizes'

type Value = string | number | undefined

export interface StatLineProps {
  stats: Partial<Record<'M' | 'T' | 'Sv' | 'W' | 'Ld' | 'OC', Value>>
  /**
   * Tells which characteristics went up or down. It only affects colour and glyph: the values in
   * `stats` are shown unchanged, so they must already include the boost.
   */
  boosts?: Boosts
  base?: string
  /** Defaults to the current faction's accent. */
  accent?: string
  inv?: string
  fnp?: string
}

/** A unit's characteristics in one row. */
export function StatLine({ stats, boosts = {}, base, accent, inv, fnp }: StatLineProps) {
  const { faction } = useFactionTheme()
  const tint = accent ?? faction.accent
  // At a zoom of 1.5 each cell is at least 28 × 1.5 = 42 wide. Without zoom `room` is false, which
  // a style array ignores.
  const zoom = textZoom()
  // The cells share one row. With the browser's text zoom they get a minimum width, and may wrap.
  const room = zoom > 1 && { minWidth: LEAST_WIDTH * zoom }
  // The order here is the order on screen. `key` selects the boost and forms the testID, so it
  // must keep the spelling used in `boosts`; `label` is only for display. `as const` keeps the
  // keys literal, which the lookup in `boosts` needs.
  const cells = [
    { key: 'M', label: 'M', value: stats.M },
    { key: 'T', label: 'T', value: stats.T },
    { key: 'Sv', label: 'SV', value: stats.Sv },
    { key: 'inv', label: 'INV', value: inv },
    { key: 'W', label: 'W', value: stats.W },
    { key: 'Ld', label: 'LD', value: stats.Ld },
    { key: 'OC', label: 'OC', value: stats.OC },
    { key: 'fnp', label: 'FNP', value: fnp },
  ] as const
  return (
    <View style={styles.block}>
      <View style={[styles.row, room && styles.wraps]}>
        {cells.map(({ key, label, value }) => {
          // Only undefined and empty text drop a cell. A plain falsy check would also hide a real
          // value of 0, such as an OC of 0.
          if (value === undefined || value === '') return null
          const boost = key === 'inv' || key === 'fnp' ? undefined : boosts[key]
          // Any boost other than 'down' is coloured as an increase. Without a boost `buff` stays
          // undefined, and the cell gets plain text and a fainter border in the accent colour.
          const buff = boost && buffColor(boost === 'down' ? 'down' : 'up', tint)
          return (
            <View
              key={key}
              testID={`stat-${key}`}
              style={[styles.cell, room, { borderColor: buff ? hexToRgba(buff, 0.7) : hexToRgba(tint, 0.3) }]}
            >
              <Text variant="label" tone="muted" numberOfLines={1} style={styles.label}>
                {profileLabel(label)}
              </Text>
              {buff ? (
                <View style={styles.value}>
                  <Text variant="stat" color={buff} numberOfLines={1}>
                    {value}
                  </Text>
                  <Text color={buff} style={styles.glyph}>
                    {buffGlyph(boost)}
                  </Text>
                </View>
              ) : (
                <Text variant="stat" numberOfLines={1}>
                  {value}
                </Text>
              )}
            </View>
          )
        })}
      </View>
      {base ? <BaseSize base={base} /> : null}
    </View>
  )
}

/** Minimum width of a cell: eight fit side by side on a small phone. */
const LEAST_WIDTH = 28

/** The size of a model's base, under its characteristics. */
export function BaseSize({ base }: { base: string }) {
  // The wording comes before the local decimals, because baseSizeText recognises sizes by their
  // decimal point: `35,5 mm` would not match.
  return (
    <View style={styles.base}>
      <Text variant="label" tone="muted" style={styles.label}>
        {tr('BASE')}
      </Text>
      <Text variant="caption" tone="secondary" style={styles.size}>
        {withLocalDecimals(baseSizeText(base))}
      </Text>
    </View>
  )
}

/**
 * `flex: 1` with `minWidth: 0` lets the cells share the row evenly and shrink below the width of
 * their content. `room` stands after `cell` in the style array, so its minimum width wins under
 * zoom.
 */
const styles = themedSheet(() => ({
  block: { gap: Spacing.one },
  row: { flexDirection: 'row', gap: Spacing.one },
  wraps: { flexWrap: 'wrap' },
  cell: {
    flex: 1,
    minWidth: 0,
    alignItems: 'center',
    paddingVertical: Spacing.one,
    borderRadius: Radius.sm,
    borderWidth: StyleSheet.hairlineWidth,
    backgroundColor: Palette.surfaceElevated,
  },
  label: { fontSize: SMALLEST_TEXT, letterSpacing: 1.5 },
  value: { flexDirection: 'row', alignItems: 'center' },
  glyph: { fontSize: 10, lineHeight: 22 },
  base: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  size: { flex: 1, flexShrink: 1 },
}))
