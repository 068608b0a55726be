import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from './Icon'
import type { PressHandlers } from './wayTo'

interface IconButtonProps extends PressHandlers {
  icon: IconName
  label: string
  /** For a button that removes something. */
  danger?: boolean
  /** Without a frame, for a button beside the one that most players want. */
  quiet?: boolean
  /** Looks disabled, but can be pressed, to explain why. */
  dim?: boolean
  disabled?: boolean
}

/** A small square button in a row or card. */
export function IconButton({ icon, label, danger, quiet, dim, disabled, ...way }: IconButtonProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      hitSlop={5}
      {...way}
      style={({ pressed }) => [
        styles.button,
        quiet && styles.quiet,
        (dim || disabled) && styles.dim,
        pressed && styles.pressed,
      ]}
    >
      <Icon name={icon} size={16} color={danger ? Palette.danger : quiet ? Palette.textMuted : accent} />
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
  quiet: { borderColor: 'transparent', backgroundColor: 'transparent' },
  dim: { opacity: 0.4 },
  pressed: { backgroundColor: Palette.surfaceHigh },
}))
