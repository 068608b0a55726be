/*
 * Draws a small switch that keeps no state of its own: `on` sets its colours and the checked state
 * for screen readers, and a press just calls `onPress`, so the caller must flip `on`.
 */
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'

interface FilterChipProps {
  label: string
  /** What the chip does, for screen readers. */
  hint: string
  on: boolean
  onPress: () => void
}

/** Narrows a list down, or lets it go again. */
export function FilterChip({ label, hint, on, onPress }: FilterChipProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole="switch"
      accessibilityState={{ checked: on }}
      accessibilityLabel={hint}
      hitSlop={HIT_SLOP}
      onPress={onPress}
      style={[styles.chip, on && { borderColor: accent, backgroundColor: hexToRgba(accent, 0.16) }]}
    >
      <Text variant="label" tone="secondary" color={on ? accent : undefined} numberOfLines={1}>
        {label}
      </Text>
    </Pressable>
  )
}

/**
 * Enlarges the touch area without changing the layout: the minimum height of 32 plus 6 above and 6
 * below gives 44.
 */
const HIT_SLOP = { top: 6, bottom: 6, left: 3, right: 3 }

const styles = themedSheet(() => ({
  chip: {
    minHeight: 32,
    justifyContent: 'center',
    paddingHorizontal: Spacing.two + 2,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
}))
