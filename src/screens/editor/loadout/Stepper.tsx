/*
 * Shows a number between a minus and a plus button. The number belongs to the caller: a tap
 * reports the value one lower or higher, and the display moves only when the new value comes back
 * as a prop. The bounds work by disabling the buttons.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'

interface StepperProps {
  /**
   * May lie outside the bounds and is shown as it is. With 7 and a maximum of 5, plus is disabled
   * and minus reports 6, so the player can step back into range.
   */
  value: number
  /**
   * If it equals the maximum, both buttons are disabled at that value.
   */
  min: number
  max: number
  /** What is counted, for the spoken labels. */
  name: string
  small?: boolean
  onChange: (value: number) => void
}

/** Counts something up and down within its bounds. */
export function Stepper({ value, min, max, name, small = false, onChange }: StepperProps) {
  return (
    <View style={styles.row}>
      <StepButton
        sign="−"
        label={tr('Fewer {name}', { name })}
        small={small}
        disabled={value <= min}
        onPress={() => onChange(value - 1)}
      />
      <Text variant="stat" tone={value ? 'primary' : 'muted'} style={styles.value}>
        {value}
      </Text>
      <StepButton
        sign="+"
        label={tr('More {name}', { name })}
        small={small}
        disabled={value >= max}
        onPress={() => onChange(value + 1)}
      />
    </View>
  )
}

interface StepButtonProps {
  sign: string
  label: string
  small: boolean
  disabled: boolean
  onPress: () => void
}

/**
 * The touch area reaches beyond the drawn square, and further for the small one: 32 + 2 × 6 = 44
 * against 38 + 2 × 4 = 46, so both stay easy to hit.
 */
function StepButton({ sign, label, small, disabled, onPress }: StepButtonProps) {
  const { accent } = useFactionTheme().faction
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      hitSlop={small ? 6 : 4}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        small && styles.small,
        { borderColor: disabled ? Palette.lineStrong : hexToRgba(accent, 0.6) },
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

/**
 * The least width of the number keeps the buttons from shifting between narrow values, such as 1
 * and 8.
 */
const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one },
  value: { minWidth: 24, textAlign: 'center' },
  button: {
    width: 38,
    height: 38,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: Radius.sm,
  },
  small: { width: 32, height: 32 },
  disabled: { opacity: 0.4 },
  pressed: { backgroundColor: Palette.surfaceHigh },
}))
