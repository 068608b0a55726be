import { Pressable } from '@/platform/Pressable'
import { Text } from './Text'

interface LinkButtonProps {
  label: string
  onPress: () => void
  disabled?: boolean
  /** For a way out beside the button that most players want. */
  quiet?: boolean
  /** In capitals, for the end of a heading or field. */
  small?: boolean
  /** In a column, which it would fill from side to side. */
  align?: 'flex-start' | 'center'
  accessibilityLabel?: string
}

/** A button that is only its text. */
export function LinkButton(props: LinkButtonProps) {
  const { label, onPress, disabled = false, quiet, small, align, accessibilityLabel } = props
  const tone = quiet ? 'secondary' : 'accent'
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ disabled }}
      disabled={disabled}
      hitSlop={13}
      onPress={onPress}
      style={{ alignSelf: align }}
    >
      <Text variant={small ? 'label' : 'bodySm'} tone={disabled ? 'muted' : tone}>
        {label}
      </Text>
    </Pressable>
  )
}
