import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { themedSheet } from '@/theme/tokens'
import { ChoiceRow, choiceListStyle } from '@/ui/ChoiceRow'
import { Icon } from '@/ui/Icon'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Text } from '@/ui/Text'

interface CardListProps {
  /** `buried`: a card that can't be kept in the first round and goes back into the deck. */
  cards: readonly { name: string; buried?: boolean }[]
  onPick: (name: string) => void
}

/** Secondary missions to choose from. */
export function CardList({ cards, onPick }: CardListProps) {
  const { accent } = useFactionTheme().faction
  return (
    <SheetScrollView style={styles.list} contentContainerStyle={choiceListStyle}>
      {cards.map(({ name, buried }) => (
        <ChoiceRow key={name} dim={buried} onPress={singleTap(() => onPick(name))}>
          <View style={styles.card}>
            <Text>{tg(name)}</Text>
            {buried && (
              <Text variant="caption" tone="muted">
                {tr('Round 1: shuffle it back into the deck and draw another')}
              </Text>
            )}
          </View>
          {!buried && <Icon name="chevron-right" size={16} color={accent} />}
        </ChoiceRow>
      ))}
    </SheetScrollView>
  )
}

const styles = themedSheet(() => ({ list: { maxHeight: 420 }, card: { flex: 1 } }))
