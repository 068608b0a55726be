import { createContext, use } from 'react'
import { View } from 'react-native'
import { joinWithColon, tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { FontFamily, Spacing, themedSheet } from '@/theme/tokens'
import { NUMERIC_INPUT } from './Field'
import { StepButton } from './StepButton'
import { Text } from './Text'
import { TextField } from './TextField'
import { TypingContext, useSaveOnLeaving, useTypedText } from './typedText'

interface ModelStepperProps {
  value: number
  /** Gets a number within the bounds that differs from `value`. */
  onChange: (value: number) => void
  min?: number
  max?: number
  small?: boolean
  accentColor?: string
  /** What is counted; "Models owned", when absent. */
  accessibilityLabel?: string
}

/** Whether the steppers inside only show their numbers. */
export const StepperLock = createContext(false)

/** A field for a whole number, which the player types or changes with plus and minus buttons. */
export function ModelStepper(props: ModelStepperProps) {
  const { value, accessibilityLabel = tr('Models owned') } = props
  useThemeRepaint()
  if (!use(StepperLock)) return <OpenStepper {...props} accessibilityLabel={accessibilityLabel} />
  return (
    <View accessible accessibilityLabel={joinWithColon(accessibilityLabel, value)} style={styles.locked}>
      <Text variant="stat">{value}</Text>
    </View>
  )
}

function OpenStepper(props: ModelStepperProps & { accessibilityLabel: string }) {
  const { value, onChange, min = 0, max = 999, small = false, accentColor, accessibilityLabel } = props
  const { typed, setTyped, latest, held } = useTypedText(String(value))
  const onTyping = use(TypingContext)
  const size = small ? 32 : 40
  // Whether the player has typed a number that isn't saved yet. The plus and minus buttons start from that number.
  const isTyped = (text: string) => text !== '' && text !== held.current
  const count = isTyped(typed) ? Number(typed) : value

  const change = (wanted: number) => {
    const next = Math.max(min, Math.min(max, wanted))
    setTyped(held.current)
    if (next === value) return
    onTyping?.()
    onChange(next)
  }
  // A stored number beyond the bounds is kept until the player types another.
  const leave = () => (isTyped(latest.current) ? change(Number(latest.current)) : setTyped(held.current))
  useSaveOnLeaving(leave)

  return (
    <View style={styles.row}>
      <StepButton
        sign="−"
        label={joinWithColon(accessibilityLabel, tr('One fewer'))}
        size={size}
        accent={accentColor}
        disabled={count <= min}
        onPress={() => change(count - 1)}
      />
      <TextField
        {...NUMERIC_INPUT}
        accessibilityLabel={accessibilityLabel}
        value={typed}
        onChangeText={(text) => setTyped(text.replace(/\D/g, '').slice(0, 3))}
        onBlur={leave}
        frameStyle={[styles.frame, { width: small ? 48 : 60, minHeight: size }]}
        style={[styles.number, small && styles.smallNumber]}
      />
      <StepButton
        sign="+"
        label={joinWithColon(accessibilityLabel, tr('One more'))}
        size={size}
        accent={accentColor}
        disabled={count >= max}
        onPress={() => change(count + 1)}
      />
    </View>
  )
}

const styles = themedSheet(() => ({
  locked: { minWidth: 40, alignItems: 'center' },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one + 2 },
  frame: { paddingHorizontal: Spacing.one },
  number: { paddingVertical: 0, textAlign: 'center', fontFamily: FontFamily.stat, fontSize: 20 },
  smallNumber: { fontSize: 17 },
}))
