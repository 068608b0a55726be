import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { StepButton } from './StepButton'
import { Text } from './Text'

interface StepControlProps {
  value: number
  /** What is counted, for the spoken labels of the buttons. */
  label: string
  /** A button that could do nothing now has no action. */
  onMinus?: () => void
  onPlus?: () => void
  /** Bigger steps. */
  onLongMinus?: () => void
  onLongPlus?: () => void
  /** As wide as its content. */
  compact?: boolean
}

/** A value between the buttons that change it. */
export function StepControl(props: StepControlProps) {
  const { value, label, onMinus, onPlus, onLongMinus, onLongPlus, compact = false } = props
  useThemeRepaint()
  const size = compact ? 32 : 36
  return (
    <View style={[styles.box, compact && styles.compact]}>
      <StepButton
        sign="−"
        label={tr('{label} down', { label })}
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
        label={tr('{label} up', { label })}
        size={size}
        disabled={!onPlus}
        onPress={onPlus}
        onLongPress={onLongPlus}
      />
    </View>
  )
}

const styles = themedSheet(() => ({
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: Spacing.one,
    padding: 2,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
  compact: { alignSelf: 'center' },
  value: { minWidth: 24, textAlign: 'center' },
}))
