/*
 * Draws a foldable summary of the units that a shelf can field. The head with the total stays
 * visible; opening it adds the choice between owned and painted models, the lines and a button
 * that starts a list. Nothing is calculated here, and both the open state and the choice belong to
 * the parent: a press only calls back, and the result returns as new props.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { useGameText } from '@/ui/gameText'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'

/** Units of one datasheet and size that can be fielded with the models on a shelf. */
export interface FieldableLine {
  /**
   * Has to be unique among the lines. The name wouldn't do, as one datasheet can appear in several
   * sizes.
   */
  key: string
  /**
   * Goes through the game's text function when drawn, whereas `size` is shown as it is.
   */
  name: string
  /** "10 models" */
  size: string
  /**
   * Shown only above 1: two copies of "10 models" read "10 models ×2", while a single one has no
   * multiplier.
   */
  copies: number
  /** Points of all copies together. */
  points: number
}

interface FieldableBlockProps {
  /**
   * If empty, the opened block shows a hint about painted models in place of the start button.
   */
  lines: readonly FieldableLine[]
  /**
   * The total in the head. It isn't summed from the lines, so the parent has to keep the two in
   * step.
   */
  points: number
  /** "3 datasheets" */
  count: string
  accent: string
  open: boolean
  onToggle: () => void
  /**
   * Marks the active chip and adds "painted only" to the head, but filters nothing: the parent has
   * to pass lines, points and count that match it.
   */
  paintedOnly: boolean
  /**
   * Receives the chosen value, not a request to toggle. Pressing the active chip sends the same
   * value again, which must do no harm.
   */
  onPaintedOnly: (on: boolean) => void
  /** Title of the button that starts an army list from the models on the shelf. */
  start: string
  /**
   * Spread onto the button, so it brings all of the button's press handlers, not just one.
   */
  wayToStart: PressHandlers
}

/** Shows which units a player can field with the models on a shelf, and their points. */
export const FieldableBlock = memo(function FieldsBlock(props: FieldableBlockProps) {
  const { lines, points, count, accent, open, onToggle, paintedOnly, onPaintedOnly, start, wayToStart } =
    props
  useThemeRepaint()
  const tg = useGameText()
  return (
    <View style={styles.frame}>
      <Pressable
        accessibilityRole="button"
        accessibilityState={{ expanded: open }}
        hitSlop={8}
        onPress={onToggle}
        style={styles.head}
      >
        <Text variant="bodySm" tone="secondary" style={styles.title}>
          {`${tr('Fields up to')} `}
          <Text variant="bodySm" color={accent}>
            {tr('{points} pts', { points })}
          </Text>
          {` · ${count}${paintedOnly ? tr(' · painted only') : ''}`}
        </Text>
        <Icon name={open ? 'chevron-down' : 'chevron-right'} size={14} color={Palette.textMuted} />
      </Pressable>
      {open && (
        <>
          <View style={styles.chips}>
            {[false, true].map((painted) => (
              <Chip
                key={String(painted)}
                small
                role="radio"
                on={painted === paintedOnly}
                accent={accent}
                label={painted ? tr('Painted only') : tr('All owned')}
                onPress={() => onPaintedOnly(painted)}
              />
            ))}
          </View>
          {lines.map((line) => (
            <View key={line.key} style={styles.line}>
              <Text variant="bodySm" numberOfLines={2} style={styles.name}>
                {tg(line.name)}
              </Text>
              <Text variant="caption" tone="muted">
                {line.size + (line.copies > 1 ? ` ×${line.copies}` : '')}
              </Text>
              <Text variant="bodySm" color={accent}>
                {line.points}
              </Text>
            </View>
          ))}
          {lines.length ? (
            <AccentButton fullWidth variant="outline" title={start} accentColor={accent} {...wayToStart} />
          ) : (
            <Text variant="caption" tone="muted">
              {tr('Nothing on this shelf is marked painted yet.')}
            </Text>
          )}
        </>
      )}
    </View>
  )
})

/**
 * The texts of a line differ in size, so they are aligned by baseline. The name takes the free
 * width, which moves the size and points to the right edge.
 */
const styles = themedSheet(() => ({
  frame: {
    gap: Spacing.two,
    marginBottom: Spacing.two,
    padding: Spacing.twoAndHalf,
    borderRadius: Radius.sm,
    backgroundColor: Palette.well,
  },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  title: { flex: 1 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  line: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  name: { flex: 1, minWidth: 0 },
}))
