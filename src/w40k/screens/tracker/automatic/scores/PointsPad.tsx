import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'

interface PointsPadProps {
  value: number
  max: number
  onChange: (value: number) => void
}

/** Pad for entering victory points as a number. */
export const PointsPad = ({ value, max, onChange }: PointsPadProps) => (
  <StepControl
    value={value}
    label={tr('VP')}
    onMinus={value > 0 ? () => onChange(value - 1) : undefined}
    onPlus={value < max ? () => onChange(value + 1) : undefined}
  />
)

/** Total such as "4 / 15 VP", shown under the scoring lines. */
export const PointsTotal = ({ value, cap }: { value: number; cap: number }) => (
  <View style={styles.total}>
    <Text variant="hero" tone="accent">
      {value}
    </Text>
    <Text tone="secondary">{tr('/ {cap} VP', { cap })}</Text>
  </View>
)

const styles = themedSheet(() => ({
  total: { flexDirection: 'row', alignItems: 'baseline', justifyContent: 'center', gap: Spacing.two },
}))
