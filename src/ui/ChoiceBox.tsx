import type { ReactNode } from 'react'
import { View } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'

interface ChoiceBoxProps {
  role?: 'button' | 'radio' | 'checkbox' | 'switch'
  on: boolean
  /** Colour while the box is on, instead of the accent. */
  colour?: string
  accessibilityLabel?: string
  disabled?: boolean
  /** For a choice that isn't available now. */
  dim?: boolean
  /** Without `onPress`, the box is only a frame. */
  onPress?: () => void
  children: ReactNode
}

/** The frame of a choice that may hold several lines, tinted while it is on. */
export function ChoiceBox(props: ChoiceBoxProps) {
  const { role = 'button', on, accessibilityLabel, disabled = false, dim, onPress, children } = props
  const { accent } = useFactionTheme().faction
  const colour = props.colour ?? accent
  const look = [
    styles.box,
    on && { borderColor: colour, backgroundColor: hexToRgba(colour, 0.14) },
    dim && styles.dim,
  ]
  if (!onPress) return <View style={look}>{children}</View>
  return (
    <Pressable
      accessibilityRole={role}
      accessibilityLabel={accessibilityLabel}
      accessibilityState={role === 'button' ? { selected: on, disabled } : { checked: on, disabled }}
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
    gap: Spacing.one,
    minHeight: 44,
    justifyContent: 'center',
    paddingHorizontal: Spacing.twoAndHalf,
    paddingVertical: Spacing.two,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  dim: { opacity: 0.4 },
  pressed: { opacity: 0.7 },
}))
