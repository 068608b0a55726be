import { StyleSheet, View } from 'react-native'
import { Spacing } from '@/theme/tokens'
import { Panel, type PanelProps } from '@/ui/Panel'

/** A panel whose fields and buttons stand apart. */
export const FormPanel = ({ children, ...panel }: PanelProps) => (
  <Panel {...panel}>
    <View style={styles.fields}>{children}</View>
  </Panel>
)

const styles = StyleSheet.create({ fields: { gap: Spacing.two } })
