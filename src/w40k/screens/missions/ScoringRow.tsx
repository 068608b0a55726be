import { View } from 'react-native'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'

interface ScoringRowProps {
  text: string
  points: string
  /** Colour of the points; defaults to the accent. */
  color?: string
}

/** One way to score, with its points. */
export const ScoringRow = ({ text, points, color }: ScoringRowProps) => (
  <View style={styles.row}>
    <Text variant="bodySm" tone="secondary" style={styles.text}>
      {text}
    </Text>
    <Text variant="mono" tone="accent" color={color}>
      {points}
    </Text>
  </View>
)

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.two },
  text: { flex: 1 },
}))
