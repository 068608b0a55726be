import { type StyleProp, View, type ViewStyle } from 'react-native'
import { themedSheet } from '@/theme/tokens'
import { Text } from './Text'

interface FigureProps {
  label: string
  value: number | string
  tone?: 'accent' | 'danger'
  style?: StyleProp<ViewStyle>
}

/** One of several numbers side by side, each over its name. */
export const Figure = ({ label, value, tone, style }: FigureProps) => (
  <View style={[styles.figure, style]}>
    <Text variant="stat" tone={tone} numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.65}>
      {value}
    </Text>
    <Text variant="caption" tone="muted" numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.75}>
      {label}
    </Text>
  </View>
)

const styles = themedSheet(() => ({ figure: { flex: 1, minWidth: 0, alignItems: 'center' } }))
