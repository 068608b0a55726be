/*
 * Draws one radio chip for each allegiance and disables those that `allegiancesOf` doesn't give
 * for the chosen army list. The component holds no state: a press only reports the side through
 * `onChange`, and the mark moves once the caller passes the new `allegiance` back.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { Labelled } from '@/ui/Labelled'
import { HH3_ALLEGIANCES, type HH3Allegiance, type HH3Data } from '../data/records'
import { allegiancesOf } from '../lists/pack'
import { sideOf } from './words'

interface AllegianceChipsProps {
  data: HH3Data
  /**
   * Handed to `allegiancesOf` as it is, so the chips are drawn even before a list is chosen.
   */
  listId: string | undefined
  allegiance: HH3Allegiance
  onChange: (allegiance: HH3Allegiance) => void
}

/** Chooses the allegiance of a force. Some army lists have only one. */
export const AllegianceChips = ({ data, listId, allegiance, onChange }: AllegianceChipsProps) => (
  <Labelled tone="muted" label={tr('Allegiance')}>
    <View style={styles.sides}>
      {HH3_ALLEGIANCES.map((side) => (
        <Chip
          key={side}
          role="radio"
          label={sideOf(side)}
          on={side === allegiance}
          disabled={!allegiancesOf(data, listId).includes(side)}
          onPress={() => onChange(side)}
          style={styles.side}
        />
      ))}
    </View>
  </Labelled>
)

const styles = themedSheet(() => ({
  sides: { flexDirection: 'row', gap: Spacing.two },
  side: { flex: 1 },
}))
