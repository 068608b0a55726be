import type { Href } from 'expo-router'
import { View } from 'react-native'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import type { IconName } from '../Icon'
import { useWayToPage } from '../wayTo'
import { useLayout } from '../windowLayout'
import { QuickAction } from './QuickAction'
import { quickActionGrid } from './quickActionGrid'

export interface QuickActionTile {
  title: string
  sub: string
  icon: IconName
  path: Href & string
}

/** The tiles on a game's home that lead to its other pages. */
export function QuickActions({ tiles }: { tiles: readonly QuickActionTile[] }) {
  const wayTo = useWayToPage()
  const { accent } = useFactionTheme().faction
  const { columnsFor, gridCellWidth } = useLayout()
  const { cols, lastAlone } = quickActionGrid(columnsFor(170, { min: 2, max: 4 }), tiles.length)
  return (
    <View style={styles.tiles}>
      {tiles.map(({ path, ...tile }, at) => (
        <QuickAction
          key={path}
          {...tile}
          accent={accent}
          width={gridCellWidth(lastAlone && at === tiles.length - 1 ? 1 : cols)}
          {...wayTo(path)}
        />
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
