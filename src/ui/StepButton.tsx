/*
 * Draws a square, bordered button with a plus or minus sign and hands its presses to the caller.
 * It keeps no count: what a press does and whether the button is disabled both come in through
 * props. The accent, given or taken from the faction theme, colours the sign and the border; a
 * disabled button gets a neutral border and is faded as a whole.
 */
import { Pressable } from '@/platform/Pressable'
import { withoutScrollJump } from '@/platform/withoutScrollJump'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, themedSheet } from '@/theme/tokens'
import { Text } from './Text'

interface StepButtonProps {
  sign: '−' | '+'
  label: string
  /**
   * Side of the square. The hit slop adds what is missing from the touch size: a size of 34 gets
   * (44 − 34) / 2 = 5 on each side.
   */
  size: number
  /** Defaults to the faction's accent. */
  accent?: string
  disabled: boolean
  onPress?: () => void
  onLongPress?: () => void
}

/** The size that a finger needs. */
const TOUCH_SIZE = 44

/** The plus or minus button of a counter. */
export function StepButton(props: StepButtonProps) {
  const { sign, label, size, disabled, onPress, onLongPress } = props
  const { faction } = useFactionTheme()
  const { accent = faction.accent } = props
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      hitSlop={(TOUCH_SIZE - size) / 2}
      onPress={onPress && withoutScrollJump(onPress)}
      onLongPress={onLongPress}
      style={({ pressed }) => [
        styles.step,
        { width: size, height: size, borderColor: disabled ? Palette.lineStrong : hexToRgba(accent, 0.6) },
        disabled && styles.disabled,
        pressed && styles.pressed,
      ]}
    >
      <Text variant="heading" color={accent}>
        {sign}
      </Text>
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  step: { alignItems: 'center', justifyContent: 'center', borderWidth: 1, borderRadius: Radius.sm },
  disabled: { opacity: 0.4 },
  pressed: { backgroundColor: Palette.surfaceHigh },
}))
