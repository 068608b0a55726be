import { memo } from 'react'
import { View } from 'react-native'
import { hh3Theme } from '@/theme/factionThemes'
import { getHH3Banner } from '@/theme/hh3Banners'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { FactionCard } from '@/ui/FactionCard'
import type { PressHandlers } from '@/ui/wayTo'
import { useLayout } from '@/ui/windowLayout'

interface ArmyGridProps {
  /** Ids of the army lists, in the order shown. */
  lists: readonly string[]
  selected: string | undefined
  /**
   * Returns the press handlers for the card of an army list. Pass the same function on every render, so that the cards
   * don't re-render.
   */
  wayOf: (id: string) => PressHandlers
}

/** A card for each army list. */
export const ArmyGrid = memo(function ArmyGrid({ lists, selected, wayOf }: ArmyGridProps) {
  useThemeRepaint()
  const { columnsFor, gridCellWidth } = useLayout()
  const width = gridCellWidth(columnsFor(200, { min: 2, max: 3 }))
  return (
    <View style={styles.grid}>
      {lists.map((id) => (
        <FactionCard
          key={id}
          faction={hh3Theme(id)}
          image={getHH3Banner(id)}
          width={width}
          selected={id === selected}
          {...wayOf(id)}
        />
      ))}
    </View>
  )
})

const styles = themedSheet(() => ({ grid: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two } }))
