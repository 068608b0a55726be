import { StyleSheet } from 'react-native'
import { Text, type TextProps } from './Text'

interface NoticeProps extends Pick<TextProps, 'tone' | 'variant'> {
  text?: string
}

/**
 * Reports the result of an operation below its fields, and has screen readers announce it. It is rendered even without
 * a text: screen readers miss a live region that appears together with its text.
 */
export const Notice = ({ text, tone, variant = 'caption' }: NoticeProps) => (
  <Text variant={variant} tone={tone} accessibilityLiveRegion="polite" style={!text && styles.waiting}>
    {text}
  </Text>
)

// Keeps a notice without a text from adding a gap between its neighbours.
const styles = StyleSheet.create({ waiting: { position: 'absolute' } })
