/*
 * Renders detachment rules in two forms: the full texts, stacked under their headings, or only the
 * names in one caption. Both take the same name-and-description records and pass the names through
 * `tgRule` when they render, so callers hand over untranslated names.
 */
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tgRule } from '@/i18n/content'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import type { DetachmentRule } from '@/w40k/data/records'

type Rule = Pick<DetachmentRule, 'name' | 'description'>

/** Rules in full, one under the other. */
export function RuleTexts({ rules }: { rules: readonly Rule[] }) {
  useThemeRepaint()
  return (
    <View style={styles.rules}>
      {rules.map(({ name, description }) => (
        <View key={name} style={styles.rule}>
          <Text variant="subheading" tone="accent">
            {tgRule(name)}
          </Text>
          <RulesText text={description} />
        </View>
      ))}
    </View>
  )
}

/** The names of the rules, shown while their texts are folded away. */
export function RuleNames({ rules, lines = 1 }: { rules: readonly Rule[]; lines?: number }) {
  // The names are joined into one string, so `lines` limits the caption as a whole, not each rule.
  // An empty array gives an empty caption.
  return (
    <Text variant="caption" tone="secondary" numberOfLines={lines}>
      {rules.map(({ name }) => tgRule(name)).join(', ')}
    </Text>
  )
}

const styles = themedSheet(() => ({
  rules: { gap: Spacing.three },
  rule: { gap: Spacing.one },
}))
