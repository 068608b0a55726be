/*
 * Turns a cost text into a row of small dice. The text is parsed into alternative requirements,
 * each with a count, an optional face and an optional plus sign. Each requirement becomes a group
 * of dice, with an "OR" between groups. A text that can't be parsed falls back to a tag, so
 * unusual costs stay readable.
 */
import { Fragment, useMemo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, SMALLEST_TEXT, Spacing, themedSheet } from '@/theme/tokens'
import { diceCostLabel, PIPS, parseDiceCost } from './diceRequirements'
import { Tag } from './Tag'
import { Text } from './Text'

/**
 * Serves two purposes: the nine cells of a die's 3 × 3 grid, and the dice of one requirement
 * through `slice(0, count)`. A count above 9 would therefore still draw nine dice.
 */
const CELLS = Array.from({ length: 9 }, (_, cell) => cell)

/** Draws a cost such as "double 4+ or any triple" as dice, and any other cost as a tag. */
export function DiceCost({ cost, color = Palette.textSecondary }: { cost: string; color?: string }) {
  // Both hooks have to stay above the early return below, so that their order is the same for
  // every cost.
  useThemeRepaint()
  const requirements = useMemo(() => parseDiceCost(cost), [cost])
  if (!requirements) return cost ? <Tag label={cost} /> : null
  return (
    <View
      accessible
      accessibilityLabel={tr('Costs {reqs}', { reqs: diceCostLabel(requirements) })}
      style={[styles.row, { borderColor: hexToRgba(color, 0.35) }]}
    >
      {requirements.map(({ count, value, plus }, index) => (
        <Fragment key={index}>
          {index > 0 && (
            <Text variant="label" tone="muted" style={styles.or}>
              {tr('OR')}
            </Text>
          )}
          {CELLS.slice(0, count).map((die) => (
            <Die key={die} value={value} color={color} />
          ))}
          {plus && (
            <Text variant="label" color={color} style={styles.plus}>
              +
            </Text>
          )}
        </Fragment>
      ))}
    </View>
  )
}

function Die({ value, color }: { value?: number; color: string }) {
  // Without a face, or with one that `PIPS` lacks, the die shows a question mark instead of pips.
  const pips = value === undefined ? undefined : PIPS[value]
  return (
    <View style={[styles.die, { borderColor: color }, !pips && styles.anyFace]}>
      {pips ? (
        CELLS.map((cell) => (
          <View key={cell} style={styles.cell}>
            {pips.includes(cell) && <View style={[styles.pip, { backgroundColor: color }]} />}
          </View>
        ))
      ) : (
        <Text variant="label" color={color} style={styles.unknown}>
          ?
        </Text>
      )}
    </View>
  )
}

/**
 * Border and padding take 5 of a die's 18 points, which leaves 13: cells of about 4.3 points,
 * enough for a pip of 3.2.
 */
const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-start',
    flexWrap: 'wrap',
    gap: 3,
    paddingHorizontal: Spacing.one,
    paddingVertical: 3,
    borderWidth: 1,
    borderRadius: Radius.sm,
  },
  or: { fontSize: SMALLEST_TEXT, letterSpacing: 1, marginHorizontal: 2 },
  plus: { fontSize: 11, letterSpacing: 0 },
  die: {
    width: 18,
    height: 18,
    flexDirection: 'row',
    flexWrap: 'wrap',
    padding: 1.5,
    borderWidth: 1,
    borderRadius: 3,
    backgroundColor: Palette.well,
  },
  anyFace: { alignItems: 'center', justifyContent: 'center' },
  cell: { width: '33.33%', height: '33.33%', alignItems: 'center', justifyContent: 'center' },
  pip: { width: 3.2, height: 3.2, borderRadius: 1.6 },
  unknown: { fontSize: 10, lineHeight: 13, letterSpacing: 0 },
}))
