import { View } from 'react-native'
import { GAME_RESULTS, type GameResult } from '@/basics/gameResult'
import { tr } from '@/i18n/tr'
import { Pill } from '@/ui/Pill'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import type { NecroOutcome } from '../lists/records'
import { resultName } from './words'

// Form fields about a battle that is over, whether it was tracked here or not.

interface ResultPillsProps {
  result: GameResult | undefined
  onChange: (result: GameResult) => void
}

export const ResultPills = ({ result, onChange }: ResultPillsProps) => (
  <View style={rowStyles.pills}>
    {GAME_RESULTS.map((each) => (
      <Pill key={each} label={resultName(each)} on={each === result} onPress={() => onChange(each)} />
    ))}
  </View>
)

export type Funds = Pick<NecroOutcome, 'credits' | 'reputation'>

interface FundsRowsProps {
  funds: Funds
  onChange: (change: (funds: Funds) => Funds) => void
}

const CREDIT_STEP = 5
const LONG_STEP = 50

/** Fields for the credits and reputation that a battle has brought or cost. */
export function FundsRows({ funds, onChange }: FundsRowsProps) {
  const step = (field: keyof Funds, by: number) => () =>
    onChange((now) => ({ ...now, [field]: now[field] + by }))
  return (
    <>
      <View style={rowStyles.row}>
        <Text style={rowStyles.name}>{tr('Credits')}</Text>
        <StepControl
          compact
          label={tr('Credits')}
          value={funds.credits}
          onMinus={step('credits', -CREDIT_STEP)}
          onPlus={step('credits', CREDIT_STEP)}
          onLongMinus={step('credits', -LONG_STEP)}
          onLongPlus={step('credits', LONG_STEP)}
        />
      </View>
      <View style={rowStyles.row}>
        <Text style={rowStyles.name}>{tr('Reputation')}</Text>
        <StepControl
          compact
          label={tr('Reputation')}
          value={funds.reputation}
          onMinus={step('reputation', -1)}
          onPlus={step('reputation', 1)}
        />
      </View>
    </>
  )
}
