import { singleTap } from '@/platform/doubleTap'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, themedSheet } from '@/theme/tokens'
import { Text } from './Text'

interface MarkToggleProps {
  text: string
  /** For screen readers, if the text doesn't say enough. */
  label?: string
  on: boolean
  disabled?: boolean
  accent?: string
  onPress: () => void
}

/** A low, full-width button that sets and clears a mark. */
export function MarkToggle({ text, label, on, disabled = false, accent, onPress }: MarkToggleProps) {
  const { faction } = useFactionTheme()
  const colour = accent ?? faction.accent
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected: on, disabled }}
      accessibilityLabel={label}
      disabled={disabled}
      onPress={singleTap(onPress)}
      style={[styles.button, on && { borderColor: colour, backgroundColor: hexToRgba(colour, 0.16) }]}
    >
      <Text variant="label" tone="muted" color={on ? colour : undefined}>
        {text}
      </Text>
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  button: {
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: 36,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
}))
