import { View } from 'react-native'
import { joinWithColon } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Pill } from '@/ui/Pill'
import { Text } from '@/ui/Text'
import type { KTRule } from '../data/records'
import type { RulePicksChange } from '../lists/roster'

interface RulePicksProps {
  rule: KTRule
  picked: readonly string[]
  /** How many options can be picked: the oldest pick makes room for a new one. */
  count?: number
  /** Receives a function that turns the current picks into the new ones, so that two quick taps both count. */
  onChange: (next: RulePicksChange) => void
}

/** The options of a rule that asks for a pick. */
export function RulePicks({ rule, picked, count = 1, onChange }: RulePicksProps) {
  const { accent } = useFactionTheme().faction
  const { name, line, options = [] } = rule
  const press = (option: string) =>
    onChange((now) =>
      now.includes(option) ? now.filter((each) => each !== option) : [...now, option].slice(-count),
    )
  return (
    <View style={styles.column}>
      <View>
        <Text variant="subheading">{name}</Text>
        <Text variant="caption" tone="muted">
          {line}
        </Text>
      </View>
      <View style={styles.pills}>
        {options.map((option) => (
          <Pill
            key={option.name}
            label={option.name}
            on={picked.includes(option.name)}
            onPress={() => press(option.name)}
          />
        ))}
      </View>
      {options
        .filter((option) => picked.includes(option.name))
        .map((option) => (
          <Text key={option.name} variant="bodySm" tone="secondary">
            <Text variant="bodySm" color={accent}>
              {joinWithColon(option.name, '')}
            </Text>
            {option.line}
          </Text>
        ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  column: { gap: Spacing.two },
  pills: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
