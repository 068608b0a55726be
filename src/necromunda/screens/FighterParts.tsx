import { memo } from 'react'
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { ChoiceCheck, ChoiceRow } from '@/ui/ChoiceRow'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { useStableCallback } from '@/ui/useStableCallback'
import { FIGHTER_ROLES, type FighterRole } from '../data/fighters'
import { fighterName } from '../lists/gang'
import type { NecroFighter } from '../lists/records'
import { creditsText, fighterCaption } from './words'

// Form fields about a fighter, used when it joins and on its page.

const CREDIT_STEP = 5
const LONG_STEP = 50

interface CreditsRowProps {
  label: string
  value: number
  /** Called with a function, so that two quick presses both count. */
  onChange: (next: (value: number) => number) => void
}

/** Shows a fighter's value, and lets the player change it. */
export function CreditsRow({ label, value, onChange }: CreditsRowProps) {
  const step = (by: number) => () => onChange((now) => Math.max(0, now + by))
  return (
    <View style={rowStyles.row}>
      <Text style={rowStyles.name}>{creditsText(value)}</Text>
      <StepControl
        compact
        label={label}
        value={value}
        onMinus={value > 0 ? step(-CREDIT_STEP) : undefined}
        onLongMinus={value > 0 ? step(-LONG_STEP) : undefined}
        onPlus={step(CREDIT_STEP)}
        onLongPlus={step(LONG_STEP)}
      />
    </View>
  )
}

interface FighterChoiceProps {
  fighter: NecroFighter
  chosen: boolean
  disabled?: boolean
  onPress: () => void
}

/** Lets the player choose a fighter for a battle. */
export const FighterChoice = ({ fighter, chosen, disabled, onPress }: FighterChoiceProps) => (
  <ChoiceRow selected={chosen} dim={disabled} onPress={onPress}>
    <View style={rowStyles.name}>
      <Text variant="subheading" numberOfLines={1}>
        {fighterName(fighter)}
      </Text>
      <Text variant="caption" tone="muted" numberOfLines={1}>
        {[fighterCaption(fighter), creditsText(fighter.cost)].filter(Boolean).join(' · ')}
      </Text>
    </View>
    <ChoiceCheck on={chosen} />
  </ChoiceRow>
)

interface ChoicePillsProps<Id> {
  choices: readonly { id: Id; name: string }[]
  chosen: Id
  onChange: (id: Id) => void
}

/** A pill for each choice. A press re-renders only the pills that it changes. */
export function ChoicePills<Id extends string>({ choices, chosen, onChange }: ChoicePillsProps<Id>) {
  const choose = useStableCallback(onChange)
  return (
    <View style={rowStyles.pills}>
      {choices.map(({ id, name }) => (
        <ChoicePill
          key={id}
          id={id}
          label={tr(name)}
          on={id === chosen}
          choose={choose as (id: string) => void}
        />
      ))}
    </View>
  )
}

interface ChoicePillProps {
  id: string
  label: string
  on: boolean
  choose: (id: string) => void
}

const ChoicePill = memo(({ id, label, on, choose }: ChoicePillProps) => (
  <Pill label={label} on={on} onPress={() => choose(id)} />
))

interface RolePillsProps {
  role: FighterRole
  onChange: (role: FighterRole) => void
}

export const RolePills = ({ role, onChange }: RolePillsProps) => (
  <ChoicePills choices={FIGHTER_ROLES} chosen={role} onChange={onChange} />
)
