import { View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { StatLine } from '@/w40k/datasheets/StatLine'
import type { StatBlock } from '@/w40k/lists/stats/statBlocks'
import { statBlockTitle } from './texts'

/** A unit's characteristics, a row for each kind of model. */
export function StatRows({ blocks, unit }: { blocks: readonly StatBlock[]; unit: string }) {
  useThemeRepaint()
  return (
    <View style={styles.rows}>
      {blocks.map((block, at) => {
        const title = statBlockTitle(block, unit, blocks.length > 1)
        return (
          <View key={at} style={styles.block}>
            {title !== undefined && (
              <Text variant="caption" tone="secondary" numberOfLines={2}>
                {title}
              </Text>
            )}
            <StatLine stats={block.stats} boosts={block.boosts} />
          </View>
        )
      })}
    </View>
  )
}

const styles = themedSheet(() => ({ rows: { gap: Spacing.two }, block: { gap: Spacing.one } }))
