/*
 * Draws a counter for the enemy operatives that a team leaves out of the kill op, with their names
 * in the caption, or nothing for a team without any.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { rowStyles } from '@/ui/rowStyles'
import { StepControl } from '@/ui/StepControl'
import { Text } from '@/ui/Text'
import { leftOutOfKillOp } from '../../battle/scoring'

interface UnscoredEnemiesRowProps {
  teamId: string | undefined
  value: number
  /**
   * Both handlers go on to `StepControl` unchanged, together with `value`; the row keeps no count
   * of its own.
   */
  onMinus?: () => void
  onPlus?: () => void
}

/** Number of standing enemy operatives that never count for the kill op. Most teams have none. */
export function UnscoredEnemiesRow({ teamId, ...stepped }: UnscoredEnemiesRowProps) {
  const names = leftOutOfKillOp(teamId).map(({ name }) => name)
  if (!names.length) return null
  return (
    <View style={rowStyles.row}>
      <View style={rowStyles.name}>
        <Text>{tr('Others in Play')}</Text>
        <Text variant="caption" tone="muted">
          {tr('{names}: they activate, but never count for the kill op.', { names: names.join(', ') })}
        </Text>
      </View>
      <StepControl compact label={tr('Others in Play')} {...stepped} />
    </View>
  )
}
