import { Text } from './Text'

interface NoticeProps {
  text?: string
  tone: 'secondary' | 'danger' | 'success'
}

/** How an operation went, told under its fields and read out when it comes; without a text there is nothing. */
export function Notice({ text, tone }: NoticeProps) {
  if (!text) return null
  return (
    <Text variant="caption" tone={tone} accessibilityLiveRegion="polite">
      {text}
    </Text>
  )
}
