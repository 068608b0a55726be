import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { StepButton } from './StepButton'
import { Text } from './Text'

interface StepperProps {
  value: number
  min: number
  max: number
  /** What is counted, for the spoken labels. */
  name: string
  small?: boolean
  onChange: (value: number) => void
}

/** Counts something up and down within its bounds. */
export function Stepper({ value, min, max, name, small = false, onChange }: StepperProps) {
  useThemeRepaint()
  return (
    <View style={styles.row}>
      <StepButton
        sign="−"
        label={tr('Fewer {name}', { name })}
        size={small ? 32 : 38}
        disabled={value <= min}
        onPress={() => onChange(value - 1)}
      />
      <Text variant="stat" tone={value ? 'primary' : 'muted'} style={styles.value}>
        {value}
      </Text>
      <StepButton
        sign="+"
        label={tr('More {name}', { name })}
        size={small ? 32 : 38}
        disabled={value >= max}
        onPress={() => onChange(value + 1)}
      />
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one },
  value: { minWidth: 24, textAlign: 'center' },
}))
