/*
 * Lays out the armies of a battle as rows of compact buttons, which become denser as soon as there
 * is more than one row.
 */
import { View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import type { CoverSource } from '@/ui/CoverImage'
import type { PressHandlers } from '@/ui/wayTo'
import { ArmyRefButton } from './ArmyRefButton'

export interface DockEntry extends PressHandlers {
  /**
   * Must be unique within its row. The keys of a row, joined together, also identify the row
   * itself, so changing an army's key remounts the whole row.
   */
  key: string
  factionId?: string
  accent: string
  accentBright: string
  title: string
  sub?: string
  disabled?: boolean
  image?: CoverSource
}

/** A button for each army of a battle. In doubles, each side has its own row. */
export function ArmyDock({ rows }: { rows: readonly (readonly DockEntry[])[] }) {
  // The styles below depend on the theme, so the dock has to render again when it changes.
  useThemeRepaint()
  return (
    <View style={styles.dock}>
      {rows.map((entries) => (
        <View key={entries.map(({ key }) => key).join()} style={styles.row}>
          {entries.map(({ key, ...entry }) => (
            <ArmyRefButton key={key} {...entry} compact dense={rows.length > 1} />
          ))}
        </View>
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  dock: { gap: Spacing.one + 2 },
  row: { flexDirection: 'row', gap: Spacing.two },
}))
