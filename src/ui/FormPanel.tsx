import { View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Panel, type PanelProps } from '@/ui/Panel'

/** A panel with gaps between its fields and buttons. */
export function FormPanel({ children, ...panel }: PanelProps) {
  useThemeRepaint()
  return (
    <Panel {...panel}>
      <View style={styles.fields}>{children}</View>
    </Panel>
  )
}

const styles = themedSheet(() => ({ fields: { gap: Spacing.two } }))
