import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { StepButton } from './StepButton'
import { Text } from './Text'

interface StepLineProps {
  label: string
  value: string | number
  /** A button that could do nothing now has no action. */
  onLess?: () => void
  onMore?: () => void
}

/** A figure of a calculation between the buttons that change it, behind its name. */
export function StepLine({ label, value, onLess, onMore }: StepLineProps) {
  useThemeRepaint()
  return (
    <View style={styles.line}>
      <Text numberOfLines={2} style={styles.label}>
        {label}
      </Text>
      <StepButton sign="−" size={34} label={tr('Less')} disabled={!onLess} onPress={onLess} />
      <Text variant="stat" numberOfLines={1} style={styles.value}>
        {value}
      </Text>
      <StepButton sign="+" size={34} label={tr('More')} disabled={!onMore} onPress={onMore} />
    </View>
  )
}

const styles = themedSheet(() => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one, minHeight: 40 },
  label: { flex: 1, minWidth: 0 },
  value: { minWidth: 44, textAlign: 'center' },
}))
