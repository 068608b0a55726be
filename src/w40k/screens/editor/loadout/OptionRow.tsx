import type { ReactNode } from 'react'
import { View } from 'react-native'
import { RulesText } from '@/datasheets/RulesText'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceBox } from '@/ui/ChoiceBox'
import { Text } from '@/ui/Text'
import { Tick } from '@/ui/Tick'
import type { WeaponOption } from '@/w40k/data/records'
import { optionOwnCount } from '@/w40k/lists/loadout/carriedWeapons'
import { countTag, optionLabelShown, optionWeaponLabelShown } from './optionLabels'
import { type WeaponBuff, WeaponStats } from './WeaponStats'

/** Look-ups for the rows of a loadout: prices, counts, rules, and what the list changes about a weapon. */
export interface LoadoutLookups {
  priceOf: (name: string) => number | undefined
  countOf: (weapon: string) => number
  ruleOf: (option: WeaponOption, sharedText: string | undefined) => string | undefined
  buff?: WeaponBuff
}

interface OptionRowProps {
  option: WeaponOption
  facts: LoadoutLookups
  sharedText?: string
  on: boolean
  /** Text beside the name that says how many models may take the option at most. */
  cap?: string
  /** Mark of an option without a counter. It is round if only one option of the slot can be taken. */
  mark?: 'one' | 'any'
  /** Whether the row ignores taps. */
  still?: boolean
  /** Whether the option isn't available at the moment. */
  dim?: boolean
  onPress?: () => void
  /** The counter of an option that can be taken more than once. */
  control?: ReactNode
}

/** One choice of a wargear slot, with the weapons that it brings. */
export function OptionRow(props: OptionRowProps) {
  const { option, facts, sharedText, on, cap, mark, still = false, dim, onPress, control } = props
  const { accent } = useFactionTheme().faction
  const price = facts.priceOf(option.name)
  const rule = facts.ruleOf(option, sharedText)
  const label = optionLabelShown(option) + countTag(option.name, optionOwnCount(option), facts.countOf)
  return (
    <ChoiceBox
      role={mark === 'one' ? 'radio' : 'checkbox'}
      on={on}
      accessibilityLabel={label}
      disabled={still}
      dim={dim}
      onPress={mark && onPress}
    >
      <View style={styles.head}>
        {mark && <Tick round={mark === 'one'} on={on} />}
        <View style={styles.texts}>
          <Text variant="subheading" color={on ? accent : undefined}>
            {label}
          </Text>
          {cap !== undefined && (
            <Text variant="caption" tone="muted">
              {cap}
            </Text>
          )}
        </View>
        {price !== undefined && (
          <Text variant="mono" tone={on ? 'accent' : 'secondary'}>
            {tr('+{cost} pts', { cost: price })}
          </Text>
        )}
        {control}
      </View>
      {rule !== undefined && <RulesText variant="caption" text={rule} />}
      {option.weapons.map((weapon) => (
        <WeaponStats
          key={weapon.name}
          weapon={weapon}
          label={optionWeaponLabelShown(option, weapon)}
          buff={facts.buff}
        />
      ))}
    </ChoiceBox>
  )
}

const styles = themedSheet(() => ({
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  texts: { flex: 1 },
}))
