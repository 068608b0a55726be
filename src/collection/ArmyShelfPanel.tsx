import type { ReactNode } from 'react'
import { View } from 'react-native'
import { tr, trn } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { useGameText } from '@/ui/gameText'
import { Panel, type PanelProps } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { shareMessage } from '@/ui/shareMessage'
import { Text } from '@/ui/Text'
import { useCollection } from './CollectionProvider'
import type { ShoppingRow } from './coverage'
import { liveEntries } from './queries'
import type { CollectionEdition, CollectionTarget } from './records'
import { modelCountText } from './ShelfCount'
import { shoppingListText } from './shoppingList'
import { WishChip } from './WishChip'

/** Whether the player has recorded any models. Until then lists don't mention the collection. */
export const useHasCollection = (edition?: CollectionEdition): boolean =>
  useCollection(({ collection }) => liveEntries(collection, edition).length > 0)

export const shareShoppingList = (list: Parameters<typeof shoppingListText>[0]): void =>
  void shareMessage(shoppingListText(list)).catch(() => {})

interface ArmyShelfPanelProps extends Pick<PanelProps, 'accent' | 'headerRight' | 'headerRightWraps'> {
  /** Shown while the panel is collapsed. */
  summary: ReactNode
  /** The models that the player still has to buy. */
  shopping: readonly ShoppingRow[]
  edition?: CollectionTarget['edition']
  /** Shown above the models that are still to buy. */
  children: ReactNode
  foot?: ReactNode
}

/** Shows which models of an army the player owns, and which are still to buy. */
export function ArmyShelfPanel({
  summary,
  shopping,
  edition,
  children,
  foot,
  ...panel
}: ArmyShelfPanelProps) {
  const { accent } = useFactionTheme().faction
  const tg = useGameText()
  return (
    <Panel {...panel} collapsible defaultCollapsed title={tr('Collection')} collapsedSummary={summary}>
      <View style={rowStyles.roomy}>
        {children}
        {shopping.map(({ factionId, unitId, formerIds, name, models, counting }) => (
          <View key={unitId} style={rowStyles.row}>
            <Text variant="bodySm" numberOfLines={1} style={rowStyles.name}>
              {tg(name)}
            </Text>
            <Text variant="caption" tone="muted">
              {counting === 'copies' ? `${models} ${trn(models, 'unit', 'units')}` : modelCountText(models)}
            </Text>
            <WishChip
              target={{ factionId, unitId, formerIds, name, ...(edition && { edition }) }}
              count={models}
              label={tg(name)}
              accent={accent}
            />
          </View>
        ))}
        {foot}
      </View>
    </Panel>
  )
}
