/*
 * Lays out the settings screen's controls: `Setting` puts a label above its choices, and
 * `Settings` stacks several with a wider gap.
 */
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { SectionLabel } from '@/ui/SectionLabel'

/** The name of a setting above its choices. */
export function Setting({ title, children }: { title: string; children: ReactNode }) {
  // Called for its effect alone: the styles come from the sheet below, and no prop tells of a new
  // theme.
  useThemeRepaint()
  return (
    <View style={styles.setting}>
      <SectionLabel>{title}</SectionLabel>
      {children}
    </View>
  )
}

/** The settings of one panel. */
export function Settings({ children }: { children: ReactNode }) {
  useThemeRepaint()
  return <View style={styles.settings}>{children}</View>
}

const styles = themedSheet(() => ({
  setting: { gap: Spacing.two },
  settings: { gap: Spacing.four },
}))
