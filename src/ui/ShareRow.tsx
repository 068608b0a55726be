import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceRow } from './ChoiceRow'
import { Icon, type IconName } from './Icon'
import { Text } from './Text'

interface ShareRowProps {
  label: string
  hint: string
  icon?: IconName
  onPress: () => void
  /** Shown beside the row, and pressed separately. */
  children?: ReactNode
}

/** One way to share something. */
export function ShareRow({ label, hint, icon = 'share', onPress, children }: ShareRowProps) {
  const { accent } = useFactionTheme().faction
  return (
    <View style={styles.line}>
      <ChoiceRow accessibilityLabel={label} onPress={onPress} style={styles.fill}>
        <View style={styles.fill}>
          <Text variant="subheading">{label}</Text>
          {hint !== '' && (
            <Text variant="caption" tone="secondary">
              {hint}
            </Text>
          )}
        </View>
        <Icon name={icon} size={18} color={accent} />
      </ChoiceRow>
      {children}
    </View>
  )
}

const styles = themedSheet(() => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  fill: { flex: 1 },
}))
