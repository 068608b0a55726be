/*
 * Draws the dispositions as one radio group of chips. It keeps no state: a tap only calls
 * `onPick`, and the mark moves once the caller passes the new `value` back.
 */
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { DISPOSITIONS, type Disposition } from '@/w40k/data/missions'

interface DispositionPickerProps {
  value: Disposition
  onPick: (disposition: Disposition) => void
  /** The army's own disposition, marked with a star. */
  star?: Disposition
  /**
   * Turns a disposition into its chip's text. It is translated with `tg` unless the caller passes
   * another function.
   */
  nameOf?: (disposition: Disposition) => string
}

/**
 * Without a `star` no disposition matches it, so no chip is starred.
 */
export const DispositionPicker = ({ value, onPick, star, nameOf = tg }: DispositionPickerProps) => (
  <View accessibilityRole="radiogroup" style={styles.chips}>
    {DISPOSITIONS.map((disposition) => (
      <Chip
        key={disposition}
        small
        role="radio"
        label={nameOf(disposition) + (disposition === star ? ' ★' : '')}
        on={disposition === value}
        onPress={() => onPick(disposition)}
      />
    ))}
  </View>
)

const styles = themedSheet(() => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one + 2 },
}))
