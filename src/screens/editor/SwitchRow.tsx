/*
 * Draws a row with an icon and a text that acts as a switch. It keeps no state: "on" comes from
 * the caller, and a tap only calls back. While on, one tint colours border, background, icon and
 * text, and a check mark is added.
 */
import { Pressable } from 'react-native'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from '@/ui/Icon'
import { Text } from '@/ui/Text'

interface SwitchRowProps {
  icon: IconName
  text: string
  /**
   * Independent of "disabled": a row can be on and locked, and then shows both its tint and the
   * lowered opacity.
   */
  on?: boolean
  disabled?: boolean
  /** In place of the accent, while on. */
  colour?: string
  onPress?: () => void
}

/** A mark that a unit bears or not; the text says which, and why it can't be changed. */
export function SwitchRow({ icon, text, on = false, disabled = false, colour, onPress }: SwitchRowProps) {
  const { accent } = useFactionTheme().faction
  // Used only while the row is on, so a given colour makes no difference to one that is off.
  const tint = colour ?? accent
  return (
    <Pressable
      accessibilityRole="switch"
      accessibilityLabel={text}
      accessibilityState={{ checked: on, disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.row,
        on && { borderColor: tint, backgroundColor: hexToRgba(tint, 0.14) },
        disabled && styles.disabled,
        pressed && styles.pressed,
      ]}
    >
      <Icon name={icon} size={16} color={on ? tint : Palette.textSecondary} />
      <Text variant="bodySm" color={on ? tint : undefined} numberOfLines={3} style={styles.text}>
        {text}
      </Text>
      {on && <Icon name="check" size={14} color={tint} />}
    </Pressable>
  )
}

/**
 * The pressed style comes last in the row's list, so its background covers the tint during a
 * touch, while the tinted border stays.
 */
const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    minHeight: 44,
    paddingHorizontal: Spacing.two + 4,
    paddingVertical: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  disabled: { opacity: 0.5 },
  pressed: { backgroundColor: Palette.surfaceHigh },
  text: { flex: 1 },
}))
