import type { ReactNode } from 'react'
import { Pressable, View } from 'react-native'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'

interface ChoiceBoxProps {
  role: 'button' | 'radio' | 'checkbox' | 'switch'
  label?: string
  chosen: boolean
  /** In place of the accent, while chosen. */
  colour?: string
  disabled?: boolean
  dim?: boolean
  /** Without it the box only frames what it holds. */
  onPress?: () => void
  children: ReactNode
}

/** The frame of one choice; it is tinted while the choice is made. */
export function ChoiceBox(props: ChoiceBoxProps) {
  const { role, label, chosen, disabled = false, dim, onPress, children } = props
  const { accent } = useFactionTheme().faction
  const colour = props.colour ?? accent
  const look = [
    styles.box,
    chosen && { borderColor: colour, backgroundColor: hexToRgba(colour, 0.14) },
    dim && styles.dim,
  ]
  if (!onPress) return <View style={look}>{children}</View>
  return (
    <Pressable
      accessibilityRole={role}
      accessibilityLabel={label}
      accessibilityState={role === 'button' ? { selected: chosen, disabled } : { checked: chosen, disabled }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [look, pressed && styles.pressed]}
    >
      {children}
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  box: {
    gap: Spacing.one + 2,
    minHeight: 44,
    justifyContent: 'center',
    paddingHorizontal: Spacing.two + 4,
    paddingVertical: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  dim: { opacity: 0.4 },
  pressed: { opacity: 0.7 },
}))
