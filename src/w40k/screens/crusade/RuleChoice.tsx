import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { Text } from '@/ui/Text'
import type { CrusadeRule } from '@/w40k/data/crusadeTables'
import { ruleBoxStyles } from './RuleBox'

/** The rule's name, preceded by the roll that picks it. */
export const ruleLabel = ({ roll, name }: CrusadeRule & { roll?: number }): string =>
  `${roll ? `${roll}. ` : ''}${tg(name)}`

interface RuleChoiceProps {
  rule: CrusadeRule & { roll?: number }
  picked: boolean
  onPick: () => void
  /** Short label, such as "Held", if the rule is already taken. */
  held?: string
  /** Whether the rule can't be picked. */
  barred?: boolean
  /** Why the rule can't be picked. */
  reason?: string
}

/** A selectable row of a Crusade table. */
export function RuleChoice({ rule, picked, onPick, held, barred = false, reason }: RuleChoiceProps) {
  const name = ruleLabel(rule)
  return (
    <ChoiceRow
      selected={picked}
      dim={barred || held !== undefined}
      accessibilityLabel={[name, held].filter(Boolean).join(' · ')}
      onPress={onPick}
    >
      <View style={ruleBoxStyles.texts}>
        <Text variant="subheading">{[name, held].filter(Boolean).join(' · ')}</Text>
        {reason && (
          <Text variant="caption" tone="muted">
            {reason}
          </Text>
        )}
        <RulesText inert text={rule.text} />
      </View>
      <ChoiceCheck on={picked} />
    </ChoiceRow>
  )
}

export const takenRuleLabel = (held: boolean): string | undefined => (held ? tr('Held') : undefined)
