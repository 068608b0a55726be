/*
 * Draws a panel with one radio row for each item, showing its name and caption. It keeps no choice
 * of its own: a press reports the item's id, and the mark moves once the caller passes another
 * `chosen`.
 */
import { View } from 'react-native'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'

interface ItemPanelProps<T> {
  title: string
  accent?: boolean
  items: readonly T[]
  captionOf: (item: T) => string
  /**
   * Compared by identity, so it must be the very object from `items`; a copy with the same id
   * would leave every row unmarked.
   */
  chosen: T | undefined
  onChoose: (id: string) => void
}

/** Lets the player choose the roster or gang for a battle, or for a game that is being logged. */
export const RosterOrGangPicker = <T extends { id: string; name: string }>(props: ItemPanelProps<T>) => (
  <Panel accent={props.accent} title={props.title}>
    <View style={rowStyles.column}>
      {props.items.map((item) => (
        <ChoiceRow
          key={item.id}
          radio
          selected={item === props.chosen}
          onPress={() => props.onChoose(item.id)}
        >
          <View style={rowStyles.name}>
            <Text variant="subheading" numberOfLines={1}>
              {item.name}
            </Text>
            <Text variant="caption" tone="muted" numberOfLines={1}>
              {props.captionOf(item)}
            </Text>
          </View>
          <ChoiceCheck on={item === props.chosen} />
        </ChoiceRow>
      ))}
    </View>
  </Panel>
)
