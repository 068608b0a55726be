/*
 * Draws a title and lines of text as one button, whose press behaviour comes from the caller.
 */
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import type { HoldHandlers } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'

interface LinkBoxProps extends PressHandlers {
  title: string
  /**
   * Each line is also its React key, so no two lines may be the same.
   */
  lines: readonly string[]
  accessibilityLabel?: string
  hold: HoldHandlers
}

/** A section that leads to another page. */
export function LinkBox({ title, lines, accessibilityLabel, hold, ...way }: LinkBoxProps) {
  useThemeRepaint()
  // The order of the props matters: way comes after hold, so it wins where both set the same
  // handler. The style comes last, so neither can replace it.
  return (
    <Pressable
      {...hold}
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      {...way}
      style={({ pressed }) => [styles.box, pressed && styles.pressed]}
    >
      <Text variant="label" tone="accent">
        {title}
      </Text>
      {lines.map((line) => (
        <Text key={line} variant="caption" tone="secondary">
          {line}
        </Text>
      ))}
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  box: {
    gap: Spacing.one,
    padding: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
  pressed: { backgroundColor: Palette.surfaceElevated },
}))
