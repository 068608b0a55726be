/*
 * Shows the two armies of a battle as a pair of radio chips, each in its own accent colour. The
 * caller holds the chosen side and gets the new one through `onChoose`.
 */
import { View } from 'react-native'
import { tgHeresy as tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Chip } from '@/ui/Chip'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import type { BothSides, HH3Side } from '../battle/records'

interface YourArmyProps {
  /**
   * Indexed by side, 0 or 1, like `accents`, so both must list the armies in the same order.
   */
  names: BothSides<string>
  accents: BothSides<string>
  side: HH3Side
  onChoose: (side: HH3Side) => void
}

/** Asks which side belongs to this phone's player. */
export const YourArmy = ({ names, accents, side, onChoose }: YourArmyProps) => (
  <Labelled label={tr('Your Army')}>
    <View style={rowStyles.row}>
      {([0, 1] as const).map((each) => (
        <Chip
          key={each}
          role="radio"
          lines={1}
          label={tg(names[each])}
          on={each === side}
          accent={accents[each]}
          style={rowStyles.side}
          onPress={() => onChoose(each)}
        />
      ))}
    </View>
  </Labelled>
)
