import { View } from 'react-native'
import { themedSheet } from '@/theme/tokens'
import { Text } from '../Text'

/** One of the active force's numbers, under its name. */
export function HQFigure({ label, value }: { label: string; value: string }) {
  return (
    <View style={styles.figure}>
      <Text variant="label" tone="muted" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.7}>
        {label}
      </Text>
      <Text variant="stat" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.7}>
        {value}
      </Text>
    </View>
  )
}

// As wide as its text needs: the points are the longest by far. Where the line is too short, all become smaller.
const styles = themedSheet(() => ({ figure: { flexGrow: 1, flexShrink: 1, maxWidth: '100%' } }))
