import { type StyleProp, View, type ViewStyle } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from './Icon'
import { Text } from './Text'

interface FieldButtonProps {
  label: string
  sub?: string
  /** Of the bar at its left edge. */
  accentColor?: string
  /** The label asks for a value instead of showing one. */
  placeholder?: boolean
  /** For screen readers, where the label does not say what the field is for. */
  accessibilityLabel?: string
  /** Whether the choices stand open right under it. */
  open?: boolean
  onPress: () => void
  style?: StyleProp<ViewStyle>
}

/** A form field that shows its value and opens what chooses it. */
export function FieldButton({ label, sub, accentColor, placeholder = false, ...button }: FieldButtonProps) {
  useThemeRepaint()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={button.accessibilityLabel}
      accessibilityState={button.open === undefined ? undefined : { expanded: button.open }}
      onPress={button.onPress}
      style={({ pressed }) => [styles.field, pressed && styles.pressed, button.style]}
    >
      {accentColor !== undefined && <View style={[styles.bar, { backgroundColor: accentColor }]} />}
      <View style={styles.texts}>
        <Text
          tone={placeholder ? 'muted' : 'primary'}
          numberOfLines={1}
          adjustsFontSizeToFit
          minimumFontScale={0.8}
        >
          {label}
        </Text>
        {sub !== undefined && (
          <Text variant="caption" tone="secondary" numberOfLines={2}>
            {sub}
          </Text>
        )}
      </View>
      <Icon name={button.open ? 'chevron-down' : 'chevron-right'} size={16} color={Palette.textMuted} />
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  field: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 48,
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.two,
    overflow: 'hidden',
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.well,
  },
  pressed: { backgroundColor: Palette.surfaceHigh },
  bar: { position: 'absolute', top: 0, bottom: 0, left: 0, width: 4 },
  texts: { flex: 1, minWidth: 0 },
}))
