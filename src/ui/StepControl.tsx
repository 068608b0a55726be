import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { StepButton } from './StepButton'
import { Text } from './Text'

interface StepControlProps {
  value: number
  /** For screen readers: what is counted, or the full label of each button. */
  label: string | { minus: string; plus: string }
  /** Left out if the button could do nothing now. */
  onMinus?: () => void
  onPlus?: () => void
  /** Called on a long press, for bigger steps. */
  onLongMinus?: () => void
  onLongPlus?: () => void
  compact?: boolean
  /** Without a frame, as wide as its content. */
  bare?: boolean
}

/** A value between the buttons that change it. */
export function StepControl(props: StepControlProps) {
  const { value, label, onMinus, onPlus, onLongMinus, onLongPlus, compact, bare } = props
  const spoken =
    typeof label === 'string'
      ? { minus: tr('{label} down', { label }), plus: tr('{label} up', { label }) }
      : label
  useThemeRepaint()
  const size = compact ? 32 : 36
  return (
    <View style={[styles.row, !bare && styles.frame]}>
      <StepButton
        sign="−"
        label={spoken.minus}
        size={size}
        disabled={!onMinus}
        onPress={onMinus}
        onLongPress={onLongMinus}
      />
      <Text variant="stat" tone={value ? 'primary' : 'muted'} style={styles.value}>
        {value}
      </Text>
      <StepButton
        sign="+"
        label={spoken.plus}
        size={size}
        disabled={!onPlus}
        onPress={onPlus}
        onLongPress={onLongPlus}
      />
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one },
  frame: {
    justifyContent: 'space-between',
    padding: 2,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
  value: { minWidth: 24, textAlign: 'center' },
}))
