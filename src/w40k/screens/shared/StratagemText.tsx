import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'
import type { Stratagem } from '@/w40k/data/records'

/** A stratagem's timing, target, effect and restrictions, each under its title. */
export const StratagemText = ({ when, target, effect, restrictions }: Stratagem) => (
  <>
    <RuleLine label={tr('When')} text={when} />
    <RuleLine label={tr('Target')} text={target} />
    <RuleLine label={tr('Effect')} text={effect} />
    <RuleLine label={tr('Restrictions')} text={restrictions} />
  </>
)

/** A rule with its title. Hidden if there is no text. */
export function RuleLine({ label, text }: { label: string; text?: string }) {
  if (!text) return null
  return (
    <View>
      <Text variant="label" tone="muted">
        {label}
      </Text>
      <RulesText text={text} />
    </View>
  )
}
