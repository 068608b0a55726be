/*
 * Renders what an option adds to a unit: up to two muted captions, then a wrapping row of chips
 * that open the texts of the granted rules. The content comes from `optionDetail`, and nothing is
 * rendered while there is no data or no detail.
 */
import { View } from 'react-native'
import { KeywordChip } from '@/datasheets/KeywordChip'
import { RulesText } from '@/datasheets/RulesText'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { getHH3 } from '../data/pack'
import type { HH3Option, HH3Unit } from '../data/records'
import { optionDetail } from './optionDetails'

/** The rules of a unit's option: its text, and chips for the rules that it grants. */
export function HH3OptionDetail({ unit, option }: { unit: HH3Unit; option: HH3Option }) {
  // Stays above the early returns, since React needs the same hooks in the same order on every
  // render.
  useThemeRepaint()
  const data = getHH3()
  const detail = data && optionDetail(data, unit, option)
  if (!detail) return null
  const { text, rite, grants } = detail
  // A detail can exist with all its parts empty, which would otherwise leave an empty `View` in
  // the layout.
  if (!text && !rite && !grants.length) return null
  return (
    <View style={styles.detail}>
      {text && <RulesText variant="caption" tone="muted" text={text} />}
      {rite && <RulesText variant="caption" tone="muted" text={rite} />}
      {grants.length > 0 && (
        <View style={styles.chips}>
          {grants.map(({ name, description }) => (
            <KeywordChip key={name} small label={name} entry={{ title: name, text: description }} />
          ))}
        </View>
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  detail: { gap: Spacing.one },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
}))
