/*
 * Draws a button between two thin gradient lines, one in each side's accent, both strongest next
 * to the button and fading out away from it. It holds no state and swaps nothing itself: a tap
 * only calls `onSwap`, and new colours arrive as props.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '../Text'
import { ThemedGradient } from '../ThemedGradient'

interface SwapSidesProps {
  /** The accents of attacker and defender. */
  left: string
  /**
   * Like `left`, a hex colour, since `hexToRgba` makes the line's tint from it.
   */
  right: string
  onSwap: () => void
}

/**
 * Runs from left to right, so the first colour of a pair is the leftmost: `transparent` comes
 * first in the left line and last in the right one.
 */
const ACROSS = { start: { x: 0, y: 0 }, end: { x: 1, y: 0 } }

/** The button between attacker and defender that swaps them. */
export function SwapSides({ left, right, onSwap }: SwapSidesProps) {
  useThemeRepaint()
  return (
    <View style={styles.row}>
      <ThemedGradient {...ACROSS} colors={['transparent', hexToRgba(left, 0.55)]} style={styles.rule} />
      <Pressable
        accessibilityRole="button"
        hitSlop={6}
        onPress={onSwap}
        style={({ pressed }) => [styles.button, pressed && styles.pressed]}
      >
        <Text variant="label" tone="secondary" numberOfLines={1}>
          {tr('Swap Sides')}
        </Text>
      </Pressable>
      <ThemedGradient {...ACROSS} colors={[hexToRgba(right, 0.55), 'transparent']} style={styles.rule} />
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  rule: { flex: 1, height: 2 },
  button: {
    justifyContent: 'center',
    minHeight: 36,
    paddingHorizontal: Spacing.three,
    borderWidth: 1,
    borderRadius: Radius.pill,
    borderColor: Palette.lineStrong,
    backgroundColor: hexToRgba(Palette.well, 0.5),
  },
  pressed: { opacity: 0.7 },
}))
