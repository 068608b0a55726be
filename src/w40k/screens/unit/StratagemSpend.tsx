import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { BattlePosition } from '@/w40k/battle/records'
import type { Stratagem } from '@/w40k/data/records'
import { StratUseButton } from '../shared/StratUseButton'

interface StratagemSpendProps {
  strat: Stratagem
  unitName: string
  /** The earlier phase in which the Stratagem was used, if not in the current one. */
  at?: BattlePosition
}

/** Uses a Stratagem on one of the player's own units. The player pays for it, whoever's turn it is. */
export function StratagemSpend({ strat, unitName, at }: StratagemSpendProps) {
  const { session, stratagemState, spendStratagem } = useBattleEngine(
    ({ session, stratagemState, spendStratagem }) => ({ session, stratagemState, spendStratagem }),
  )
  if (!session) return null
  const state = stratagemState(strat, unitName, at, 'me')
  return (
    <StratUseButton
      state={state}
      available={session.me.cp}
      cost={strat.cost}
      onUse={(cost) => spendStratagem(strat.name, cost, state.reactive, unitName, undefined, at)}
    />
  )
}
