import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { FIGHTER_ROLES, type FighterRole } from '../data/fighters'
import { creditsText } from './words'

/** What is asked about a fighter when it joins, and on its page. */

const CREDIT_STEP = 5
const LONG_STEP = 50

interface CreditsRowProps {
  label: string
  value: number
  /** Gets a function, so that two quick presses both count. */
  onChange: (next: (value: number) => number) => void
}

/** What a fighter is worth. */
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

interface RolePillsProps {
  role: FighterRole
  onChange: (role: FighterRole) => void
}

export const RolePills = ({ role, onChange }: RolePillsProps) => (
  <View style={rowStyles.pills}>
    {FIGHTER_ROLES.map(({ id, name }) => (
      <Pill key={id} label={tr(name)} on={id === role} onPress={() => onChange(id)} />
    ))}
  </View>
)
