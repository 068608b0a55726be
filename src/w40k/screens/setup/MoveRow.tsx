import { tgRule } from '@/i18n/content'
import { movingUnits, type PreBattleMove } from '@/w40k/battle/setup/moves'
import { TickRow } from '../shared/TickRow'

/** A move in one line. */
export const moveLabel = (move: PreBattleMove): string => `${movingUnits(move)} (${tgRule(move.ability)})`

interface MoveRowProps {
  move: PreBattleMove
  whose: string
  on: boolean
  tint: string
  /** Another phone ticks it. */
  disabled: boolean
  onToggle: () => void
}

/** A move to tick off: who makes it, and what allows it. */
export function MoveRow({ move, whose, tint, ...tick }: MoveRowProps) {
  const units = movingUnits(move)
  const ability = tgRule(move.ability)
  return (
    <TickRow
      {...tick}
      accent={tint}
      title={units}
      caption={`${ability} · ${whose}`}
      accessibilityLabel={[units, ability, whose].join(', ')}
    />
  )
}
