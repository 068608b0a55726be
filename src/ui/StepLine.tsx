import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { StepButton } from './StepButton'
import { Text } from './Text'

interface StepLineProps {
  label: string
  value: number
  least: number
  most: number
  /** For the target of a dice roll, such as "4+": the plus button makes it smaller. */
  lowIsBetter?: boolean
  /** Formats the value. */
  text?: (value: number) => string
  onChange: (value: number) => void
}

/** A number that goes into a calculation: its name, and the value between the buttons that change it. */
export function StepLine(props: StepLineProps) {
  const { label: name, value, least, most, lowIsBetter = false, text = String, onChange } = props
  useThemeRepaint()
  const step = (by: number) => {
    const next = Math.max(least, Math.min(most, value + by))
    return next === value ? undefined : () => onChange(next)
  }
  const less = step(lowIsBetter ? 1 : -1)
  const more = step(lowIsBetter ? -1 : 1)
  return (
    <View style={styles.line}>
      <Text numberOfLines={2} style={styles.label}>
        {name}
      </Text>
      <StepButton sign="−" size={34} label={tr('Fewer {name}', { name })} disabled={!less} onPress={less} />
      <Text variant="stat" numberOfLines={1} style={styles.value}>
        {text(value)}
      </Text>
      <StepButton sign="+" size={34} label={tr('More {name}', { name })} disabled={!more} onPress={more} />
    </View>
  )
}

/** Text of a characteristic that is rolled for: "4+". */
export const rollText = (value: number): string => `${value}+`

const styles = themedSheet(() => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one, minHeight: 40 },
  label: { flex: 1, minWidth: 0 },
  value: { minWidth: 44, textAlign: 'center' },
}))
