import { View } from 'react-native'
import type { Side } from '@/battle/sides'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { Icon } from '@/ui/Icon'
import { rowStyles } from '@/ui/rowStyles'
import { SheetHeader } from '@/ui/SheetHeader'
import { secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { handAddList } from '@/w40k/battle/rules/cards/secondaryHand'
import { sideHeading } from '@/w40k/battle/rules/formats/teams'
import type { TrackerView } from '../view'
import { CardList } from './CardList'
import { useBattleWithOnlyCardsOf } from './useBattleWithOnlyCardsOf'

interface AddCardSheetProps {
  side: Side
  view: TrackerView
  /** The round in which the cards were drawn. */
  drawnIn: number
  onAdd: (name: string) => void
  onRandom?: () => void
  onClose: () => void
}

/** Sheet for entering the cards that a side drew at the table. */
export function AddCardSheet({ side, view, drawnIn, onAdd, onRandom, onClose }: AddCardSheetProps) {
  const { accent } = useFactionTheme().faction
  const battle = useBattleWithOnlyCardsOf(side)
  const tactical = secondaryModeFor(battle, side) === 'tactical'
  return (
    <BottomSheet scrollsWhole onClose={onClose} testID="add-card">
      <SheetHeader
        eyebrow={cardEyebrow(side, view, tr('SECONDARY MISSION'))}
        title={tr('Add a Secondary Mission')}
        caption={
          tactical
            ? tr('Tap the card drawn from the deck. Score it from its row when it is achieved.')
            : tr('Tap a mission to add it to the hand.')
        }
      />
      <CardList cards={handAddList(battle, side, drawnIn)} onPick={onAdd} />
      <View style={[rowStyles.buttons, styles.actions]}>
        {onRandom && (
          <AccentButton
            variant="outline"
            title={tr('Draw Random')}
            left={<Icon name="spark" size={15} color={accent} />}
            onPress={onRandom}
          />
        )}
        <AccentButton title={tr('DONE')} onPress={onClose} style={rowStyles.half} />
      </View>
    </BottomSheet>
  )
}

/** Heading of a sheet about a card. For the opponent's cards it includes their name. */
export const cardEyebrow = (side: Side, { sides }: TrackerView, label: string): string =>
  side === 'me' ? label : sideHeading(sides.opponent.name, label)

const styles = themedSheet(() => ({
  actions: { marginTop: Spacing.two },
}))
