import { tgRule } from '@/i18n/content'
import { movingUnits, type PreBattleMove } from '@/w40k/battle/setup/moves'
import { TickRow } from '../shared/TickRow'

/** Short text for a move: its units, and the ability that allows it. */
export const moveLabel = (move: PreBattleMove): string => `${movingUnits(move)} (${tgRule(move.ability)})`

interface MoveRowProps {
  move: PreBattleMove
  whose: string
  on: boolean
  tint: string
  /** Whether only another phone can tick off the move. */
  disabled: boolean
  onToggle: () => void
}

/** A move with a checkbox: which units make it, and which ability allows it. */
export function PreBattleMoveRow({ move, whose, tint, ...tick }: MoveRowProps) {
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
