import { StyleSheet, View } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from './Icon'
import { Text } from './Text'

interface OptionRowBodyProps {
  label: string
  sub: string
  /** A colour shown before the label. */
  swatch?: string
  selected: boolean
  onPress: () => void
}

/** One row of a list of settings to choose from. */
export function OptionRowBody({ label, sub, swatch, selected, onPress }: OptionRowBodyProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityState={{ selected }}
      onPress={onPress}
      style={[styles.row, selected && { borderColor: accent, backgroundColor: hexToRgba(accent, 0.1) }]}
    >
      {swatch !== undefined && <View style={[styles.swatch, { backgroundColor: swatch }]} />}
      <View style={styles.texts}>
        <Text variant="subheading">{label}</Text>
        <Text variant="caption" tone="secondary">
          {sub}
        </Text>
      </View>
      {selected && <Icon name="check" size={18} color={accent} />}
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.three,
    paddingVertical: Spacing.two + 2,
    paddingHorizontal: Spacing.three,
    borderRadius: Radius.sm,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  swatch: { width: 18, height: 18, borderRadius: Radius.xs },
  texts: { flex: 1 },
}))
