import { type StyleProp, View, type ViewStyle } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from './Icon'
import { Text } from './Text'
import type { PressHandlers } from './wayTo'

interface FieldButtonProps extends Partial<PressHandlers> {
  /** What the field is for, shown above `label`. */
  name?: string
  label: string
  /** Maximum lines of the label; when absent, it shrinks to fit one. */
  lines?: number
  sub?: string
  /** Colour of the bar at the left edge. */
  accentColor?: string
  /** The label asks for a value instead of showing one. */
  placeholder?: boolean
  /** For screen readers, if the label doesn't say what the field is for. */
  accessibilityLabel?: string
  /** Whether the choices are expanded right below. */
  open?: boolean
  /** Can't be pressed yet, and looks like it. */
  disabled?: boolean
  style?: StyleProp<ViewStyle>
}

/** A form field that shows its value and opens the choices. Without `onPress`, the value is fixed. */
export function FieldButton(props: FieldButtonProps) {
  const { name, label, lines, sub, accentColor, placeholder = false, disabled = false, ...button } = props
  useThemeRepaint()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={button.accessibilityLabel}
      accessibilityState={{ expanded: button.open, disabled: disabled || !button.onPress }}
      disabled={disabled || !button.onPress}
      onPress={button.onPress}
      onPressIn={button.onPressIn}
      style={({ pressed }) => [
        styles.field,
        pressed && styles.pressed,
        disabled && styles.disabled,
        button.style,
      ]}
    >
      {accentColor !== undefined && <View style={[styles.bar, { backgroundColor: accentColor }]} />}
      <View style={styles.texts}>
        {name !== undefined && (
          <Text variant="caption" tone="muted" numberOfLines={2}>
            {name}
          </Text>
        )}
        <Text
          tone={placeholder ? 'muted' : 'primary'}
          numberOfLines={lines ?? 1}
          adjustsFontSizeToFit={lines === undefined}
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
      {button.onPress && (
        <Icon name={button.open ? 'chevron-down' : 'chevron-right'} size={16} color={Palette.textMuted} />
      )}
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
  disabled: { opacity: 0.45 },
  bar: { position: 'absolute', top: 0, bottom: 0, left: 0, width: 4 },
  texts: { flex: 1, minWidth: 0 },
}))
