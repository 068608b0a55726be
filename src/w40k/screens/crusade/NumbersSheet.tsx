/*
 * Corrects the tallies on a crusade card with one stepper for each number. Only the numbers that
 * the player steps are collected; they are laid over the given values for display, and Save passes
 * on just those, which leaves the merging to the caller.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tr, trk } from '@/i18n/tr'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { ModelStepper } from '@/ui/ModelStepper'
import { Text } from '@/ui/Text'
import { CRUSADE_CARD_NUMBERS, type CrusadeCardNumbers } from '@/w40k/lists/crusade/transactions'
import { ruleBoxStyles } from './RuleBox'

/**
 * The Record type makes a missing label a type error when a number is added to the card.
 */
const LABELS: Readonly<Record<keyof CrusadeCardNumbers, string>> = {
  xp: trk('Experience points'),
  battles: trk('Battles played'),
  survived: trk('Battles survived'),
  destroyed: trk('Enemy units destroyed'),
  honoursDue: trk('Battle Honours to claim'),
}

interface NumbersSheetProps {
  values: CrusadeCardNumbers
  /** Called with only the numbers that were changed. */
  onSave: (changed: Partial<CrusadeCardNumbers>) => void
  onClose: () => void
}

/** Corrects the tallies of a card by hand. */
export function NumbersSheet({ values, onSave, onClose }: NumbersSheetProps) {
  // Starts empty rather than as a copy of `values`. A number stepped from 3 to 4 and back stays
  // in, as 3.
  const [changed, setChanged] = useState<Partial<CrusadeCardNumbers>>({})
  // The fallback uses ?? so that a corrected 0 counts: with 2 on the card and 0 entered, the row
  // shows 0.
  return (
    <CrusadeSheet
      visible
      onClose={onClose}
      eyebrow={tr('CRUSADE CARD')}
      title={tr('Correct the Numbers')}
      caption={tr(
        'For a battle settled away from the app, or a tally that went wrong. The rank follows the XP.',
      )}
      primary={{ title: tr('Save'), onPress: () => onSave(changed) }}
    >
      {CRUSADE_CARD_NUMBERS.map((key) => (
        <View key={key} style={ruleBoxStyles.row}>
          <Text style={ruleBoxStyles.texts}>{tr(LABELS[key])}</Text>
          <ModelStepper
            small
            accessibilityLabel={tr(LABELS[key])}
            value={changed[key] ?? values[key]}
            onChange={(value) => setChanged((now) => ({ ...now, [key]: value }))}
          />
        </View>
      ))}
    </CrusadeSheet>
  )
}
