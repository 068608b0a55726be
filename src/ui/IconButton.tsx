import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from './Icon'

interface IconButtonProps {
  icon: IconName
  label: string
  /** It takes something away. */
  danger?: boolean
  /** Looks as if it were off, but explains itself when pressed. */
  dim?: boolean
  disabled?: boolean
  onPress: () => void
}

/** A small square button in a row or card. */
export function IconButton({ icon, label, danger, dim, disabled, onPress }: IconButtonProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      hitSlop={5}
      onPress={onPress}
      style={({ pressed }) => [styles.button, (dim || disabled) && styles.dim, pressed && styles.pressed]}
    >
      <Icon name={icon} size={16} color={danger ? Palette.danger : accent} />
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  button: {
    width: 34,
    height: 34,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: Palette.lineStrong,
    borderRadius: Radius.sm,
    backgroundColor: Palette.surfaceElevated,
  },
  dim: { opacity: 0.4 },
  pressed: { backgroundColor: Palette.surfaceHigh },
}))
