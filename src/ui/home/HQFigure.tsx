import { View } from 'react-native'
import { themedSheet } from '@/theme/tokens'
import { Text, type TextTone } from '../Text'

interface HQFigureProps {
  label: string
  value: string
  tone?: TextTone
}

/** One of the active force's numbers, under its name. */
export function HQFigure({ label, value, tone }: HQFigureProps) {
  return (
    <View style={styles.figure}>
      <Text variant="label" tone="muted" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.7}>
        {label}
      </Text>
      <Text variant="stat" tone={tone} numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.7}>
        {value}
      </Text>
    </View>
  )
}

// Each figure is as wide as its text: the points are by far the longest. If the line is too short, all figures shrink.
const styles = themedSheet(() => ({ figure: { flexGrow: 1, flexShrink: 1, maxWidth: '100%' } }))
