import { View } from 'react-native'
import { KeywordChip } from '@/datasheets/KeywordChip'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { getHH3 } from '../data/pack'
import type { HH3Weapon, HH3WeaponMode } from '../data/records'
import { modeRuleTokens, weaponRuleEntry, weaponRuleTokens } from './weaponRules'

interface HH3RuleChipsProps {
  /** Shows the rules of all the weapon's modes. Takes precedence over `mode`. */
  weapon?: HH3Weapon
  mode?: HH3WeaponMode
}

/** The rules and traits of a weapon, each opening its text. */
export function HH3RuleChips({ weapon, mode }: HH3RuleChipsProps) {
  useThemeRepaint()
  const tokens = weapon ? weaponRuleTokens(weapon) : mode ? modeRuleTokens(mode) : []
  if (!tokens.length) return null
  const data = getHH3()
  return (
    <View style={styles.chips}>
      {tokens.map((token, at) => (
        <KeywordChip
          // Include the index, since a weapon profile may print the same rule twice.
          key={`${at} ${token.label}`}
          small
          accent={token.kind === 'special'}
          label={token.label}
          entry={weaponRuleEntry(data, token) ?? null}
        />
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one, marginTop: 2 },
}))
