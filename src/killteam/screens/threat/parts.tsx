/*
 * Holds the small pieces shared within the threat screens: the line describing an operative and
 * two kinds of tappable row. They keep no state; values come in as props and taps go back through
 * callbacks.
 */
import { memo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { fxWords } from '../../datasheets/effects'
import type { KTFxEntry } from '../../threat/threat'

/**
 * Expects the save with its plus sign: "4+" and 8 give "Save 4+ · 8 wounds" in English.
 */
export const operativeLine = (save: string, wounds: number): string =>
  tr('Save {s} · {w} wounds', { s: save, w: wounds })

interface PickRowProps {
  label: string
  /**
   * Undefined leaves out the second line, as when no attacker is found.
   */
  sub?: string
  onPress: () => void
}

/** The operative on one side; a tap chooses another. */
export const PickRow = ({ label, sub, onPress }: PickRowProps) => (
  <ChoiceRow onPress={onPress}>
    <View style={rowStyles.name}>
      <Text numberOfLines={1}>{label}</Text>
      {sub !== undefined && (
        <Text variant="caption" tone="muted" numberOfLines={2}>
          {sub}
        </Text>
      )}
    </View>
    <Text variant="label" tone="accent">
      {tr('CHANGE')}
    </Text>
  </ChoiceRow>
)

/**
 * `FxToggle` is redrawn for new props only if `entry` or `on` changes.
 */
interface FxToggleProps {
  /**
   * Compared by identity, so the caller should keep its entries between renders. A fresh but equal
   * entry would merely cost a redraw.
   */
  entry: KTFxEntry
  on: boolean
  /**
   * Gets the entry's key. An old version may be called long after it was made, so it must work
   * from the current state and not from values of its own render.
   */
  onFlip: (key: string) => void
}

/** Switch for an effect that may apply to the attack. */
export const FxToggle = memo(
  function FxToggle({ entry: { key, source, fx }, on, onFlip }: FxToggleProps) {
    // Colours the wording of the effect, to set it apart from its source on the same line. The
    // condition in `fx.if` follows on a line of its own when there is one.
    const { accent } = useFactionTheme().faction
    return (
      <ChoiceRow selected={on} onPress={() => onFlip(key)}>
        <View style={rowStyles.name}>
          <Text numberOfLines={2}>
            <Text color={accent}>{fxWords(fx)}</Text>
            {` ${source}`}
          </Text>
          {fx.if !== undefined && (
            <Text variant="caption" tone="muted" numberOfLines={2}>
              {fx.if}
            </Text>
          )}
        </View>
        <ChoiceCheck on={on} />
      </ChoiceRow>
    )
  },
  // Ignores `onFlip`: all its versions do the same.
  (before, after) => before.entry === after.entry && before.on === after.on,
)
