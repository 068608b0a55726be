import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { SheetEyebrow } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'

interface BlockProps {
  label: string
  /** Shown at the right end of the heading. */
  trailing?: string
  /** Places the switches one below the other instead of side by side. */
  column?: boolean
  children: ReactNode
}

/** Switches under their heading. */
export function SwitchGroup({ label, trailing, column = false, children }: BlockProps) {
  useThemeRepaint()
  return (
    <View style={styles.block}>
      <SheetEyebrow
        label={label}
        trailing={
          trailing !== undefined && (
            <Text variant="caption" tone="secondary">
              {trailing}
            </Text>
          )
        }
      />
      <View style={column ? styles.column : styles.row}>{children}</View>
    </View>
  )
}

const styles = themedSheet(() => ({
  block: { gap: Spacing.two },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  column: { gap: 6 },
}))
