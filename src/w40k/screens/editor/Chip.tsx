import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'

interface ChipProps {
  label: string
  chosen: boolean
  onPress: () => void
}

/** One of a few choices that stand side by side. */
export function Chip({ label, chosen, onPress }: ChipProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected: chosen }}
      hitSlop={4}
      onPress={onPress}
      style={({ pressed }) => [
        styles.chip,
        chosen && { borderColor: accent, backgroundColor: hexToRgba(accent, 0.16) },
        pressed && styles.pressed,
      ]}
    >
      <Text variant="subheading" tone="secondary" color={chosen ? accent : undefined}>
        {label}
      </Text>
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  chip: {
    minHeight: 40,
    justifyContent: 'center',
    paddingHorizontal: Spacing.three,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
  pressed: { opacity: 0.7 },
}))
