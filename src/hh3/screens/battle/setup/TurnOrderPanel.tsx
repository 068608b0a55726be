/*
 * Shows who takes the first turn as a pair of radio chips, and below them a button that doubles as
 * the display of the seize roll. The panel neither rolls nor flips the order: presses go to the
 * caller, and the outcome comes back through `firstSide` and `seize`.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { Panel } from '@/ui/Panel'
import { rowStyles } from '@/ui/rowStyles'
import type { BothSides, HH3Side } from '../../../battle/records'
import { Caption } from '../parts'
import { sideName } from './sideName'

interface TurnOrderPanelProps {
  /**
   * A side whose name is undefined is labelled "Side One" or "Side Two".
   */
  names: BothSides<string | undefined>
  firstSide: HH3Side
  onChoose: (side: HH3Side) => void
  /**
   * Undefined until there is a roll to show. The text follows `stolen`, not the number: a roll of
   * 4 with `stolen` false reads "Seize roll: 4 · the order holds".
   */
  seize: { roll: number; stolen: boolean } | undefined
  onSeize: () => void
}

/** Who plays first, and whether the other player seizes the first turn. */
export const TurnOrderPanel = ({ names, firstSide, onChoose, seize, onSeize }: TurnOrderPanelProps) => (
  <Panel title={tr('First Player Turn')}>
    <View style={rowStyles.roomy}>
      <View style={rowStyles.pills}>
        {([0, 1] as const).map((side) => (
          <Chip
            key={side}
            role="radio"
            label={sideName(side, names[side])}
            on={side === firstSide}
            onPress={() => onChoose(side)}
          />
        ))}
      </View>
      <AccentButton
        fullWidth
        variant="outline"
        title={
          seize
            ? tr('Seize roll: {roll} · {v}', {
                roll: seize.roll,
                v: seize.stolen
                  ? tr('the initiative is SEIZED, the turn order flips')
                  : tr('the order holds'),
              })
            : tr('Second Player: Roll To Seize The Initiative')
        }
        onPress={onSeize}
      />
      <Caption>
        {tr('Settle the order with a roll-off, then the second player may try to seize on a 6.')}
      </Caption>
    </View>
  </Panel>
)
