/*
 * Draws a radio group with one row per box and reports a tap by the id of the box. The picker
 * keeps no selection itself: the row whose id equals `value` is lit, and a tap changes nothing on
 * screen until the parent passes the new `value` back.
 */
import { type StyleProp, View, type ViewStyle } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, themedSheet } from '@/theme/tokens'
import { ChoiceRow } from '@/ui/ChoiceRow'
import { Icon } from '@/ui/Icon'
import { SectionLabel } from '@/ui/SectionLabel'
import { Text } from '@/ui/Text'
import type { CombatPatrol } from '@/w40k/lists/formats/patrols'

interface PatrolBoxPickerProps {
  boxes: readonly Pick<CombatPatrol, 'id' | 'name'>[]
  /**
   * If this is undefined, or an id that isn't in `boxes`, no row is selected.
   */
  value: string | undefined
  onChange: (boxId: string) => void
  accent: string
  style?: StyleProp<ViewStyle>
}

/** Lets the player choose one of several Combat Patrol boxes. Hidden if there is only one. */
export function PatrolBoxPicker({ boxes, value, onChange, accent, style }: PatrolBoxPickerProps) {
  useThemeRepaint()
  if (boxes.length < 2) return null
  return (
    <View accessibilityRole="radiogroup" accessibilityLabel={tr('Which Box')} style={[styles.group, style]}>
      <SectionLabel>{tr('Which Box')}</SectionLabel>
      {boxes.map(({ id, name }) => {
        const selected = id === value
        // Stays undefined for a row that isn't selected: the name then sets no colour of its own,
        // and the icon falls back to the secondary text colour.
        const colour = selected ? accent : undefined
        return (
          <ChoiceRow key={id} radio selected={selected} accent={accent} onPress={() => onChange(id)}>
            <Icon name="banner" size={16} color={colour ?? Palette.textSecondary} />
            <Text color={colour} style={styles.name}>
              {tg(name)}
            </Text>
          </ChoiceRow>
        )
      })}
    </View>
  )
}

const styles = themedSheet(() => ({ group: { gap: 6 }, name: { flex: 1, minWidth: 0 } }))
