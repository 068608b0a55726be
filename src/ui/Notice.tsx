import { StyleSheet } from 'react-native'
import { Text, type TextProps } from './Text'

interface NoticeProps extends Pick<TextProps, 'tone' | 'variant'> {
  text?: string
}

/**
 * How an operation went, told under its fields and read out when it comes. Without a text nothing is seen, but its place
 * is there: screen readers miss what comes into the page together with it.
 */
export const Notice = ({ text, tone, variant = 'caption' }: NoticeProps) => (
  <Text variant={variant} tone={tone} accessibilityLiveRegion="polite" style={!text && styles.waiting}>
    {text}
  </Text>
)

// Takes no gap between its neighbours.
const styles = StyleSheet.create({ waiting: { position: 'absolute' } })
