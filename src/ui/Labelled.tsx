import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { SectionLabel, type SectionLabelProps } from './SectionLabel'

interface LabelledProps extends Pick<SectionLabelProps, 'tone'> {
  label: string
  children: ReactNode
}

/** Rows or controls under their heading. */
export function Labelled({ label, tone, children }: LabelledProps) {
  useThemeRepaint()
  return (
    <View style={styles.group}>
      <SectionLabel tone={tone}>{label}</SectionLabel>
      {children}
    </View>
  )
}

const styles = themedSheet(() => ({ group: { gap: Spacing.two } }))
