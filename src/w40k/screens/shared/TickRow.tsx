/*
 * Draws a checkbox row that can be pressed anywhere along its width. The parent owns the state:
 * `onToggle` carries no value, and the tick changes only when a new `on` comes back.
 */
import { View } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { Tick } from '@/ui/Tick'

interface TickRowProps {
  on: boolean
  onToggle: () => void
  title: string
  caption: string
  accent?: string
  /**
   * Stops presses, dims the row and draws the tick dashed; `on` still reaches the tick and the
   * accessibility state.
   */
  disabled?: boolean
  /** Defaults to the title. */
  accessibilityLabel?: string
}

/** A checkbox with a title, and an explanation below it. */
export function TickRow(props: TickRowProps) {
  // The fallback label is the title alone, so a caller that wants the caption read out has to
  // include it in `accessibilityLabel`.
  const { on, onToggle, title, caption, accent, disabled = false, accessibilityLabel = title } = props
  useThemeRepaint()
  return (
    <Pressable
      accessibilityRole="checkbox"
      accessibilityState={{ checked: on, disabled }}
      accessibilityLabel={accessibilityLabel}
      disabled={disabled}
      onPress={onToggle}
      style={({ pressed }) => [styles.row, (pressed || disabled) && styles.faint]}
    >
      <Tick on={on} colour={accent} dashed={disabled} />
      <View style={styles.texts}>
        <Text>{title}</Text>
        <Text variant="caption" tone="muted">
          {caption}
        </Text>
      </View>
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, minHeight: 44 },
  faint: { opacity: 0.7 },
  texts: { flex: 1, minWidth: 0 },
}))
