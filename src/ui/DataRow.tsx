import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { accentForMode } from '@/theme/factionThemes'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { paletteMode, Spacing, themedSheet } from '@/theme/tokens'
import { Text } from './Text'

interface DataRowProps {
  label: string
  value?: string
  /** Shown if there is no value, in place of "n/a". */
  none?: string
  /** Colour of the value, such as an army's accent; adjusted until it is readable. */
  valueColor?: string
  /** At the right end. */
  right?: ReactNode
}

/** A fact about something: its label, and the value below. */
export function DataRow({ label, value, none, valueColor, right }: DataRowProps) {
  useThemeRepaint()
  return (
    <View style={styles.row}>
      <View style={styles.texts}>
        <Text variant="label" tone="muted">
          {label}
        </Text>
        <Text
          variant="subheading"
          tone={value ? 'primary' : 'muted'}
          color={value && valueColor ? accentForMode(valueColor, paletteMode()) : undefined}
          numberOfLines={2}
        >
          {value || (none ?? tr('n/a'))}
        </Text>
      </View>
      {right}
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  texts: { flex: 1, minWidth: 0, gap: 2 },
}))
