/*
 * Lays out label and value pairs side by side in a bordered bar that takes its border and glow
 * from the current faction's accent. It keeps no state: the caller supplies finished strings, and
 * their order in the array is the order on screen.
 */
import { View } from 'react-native'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { glowStyle, Palette, Radius, SMALLEST_TEXT, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '../Text'

interface SummaryFigure {
  /**
   * Serves as the React key too, so two figures in one bar must not share a label.
   */
  label: string
  /**
   * Stays on one line: a long one shrinks, to 0.7 of its size at the least.
   */
  value: string
  /** Less important than the other figures. */
  dim?: boolean
}

/** The expected result of an attack, in a few figures that stay in view. */
export function SummaryBar({ figures }: { figures: readonly SummaryFigure[] }) {
  const { accent } = useFactionTheme().faction
  return (
    <View
      style={[styles.bar, { borderColor: hexToRgba(accent, 0.5) }, glowStyle(accent, 10, 0.2)]}
      testID="summary"
    >
      {figures.map(({ label, value, dim }) => (
        <View key={label} accessible style={[styles.figure, dim && styles.dim]}>
          <Text variant="label" tone="muted" numberOfLines={1} adjustsFontSizeToFit style={styles.label}>
            {label}
          </Text>
          <Text variant="stat" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.7}>
            {value}
          </Text>
        </View>
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  bar: {
    flexDirection: 'row',
    gap: Spacing.two,
    paddingVertical: Spacing.one + 2,
    paddingHorizontal: Spacing.three,
    borderWidth: 1,
    borderRadius: Radius.sm,
    backgroundColor: Palette.surfaceElevated,
  },
  figure: { flex: 1, minWidth: 0, alignItems: 'center' },
  dim: { opacity: 0.65 },
  label: { fontSize: SMALLEST_TEXT, letterSpacing: 1.2 },
}))
