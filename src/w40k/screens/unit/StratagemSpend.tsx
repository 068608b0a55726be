import { flip } from '@/battle/sides'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import type { BattlePosition } from '@/w40k/battle/records'
import type { Stratagem } from '@/w40k/data/records'
import { StratUseButton } from '../shared/StratUseButton'

interface StratagemSpendProps {
  strat: Stratagem
  unitName: string
  /** The earlier phase that it was used in, if not now. */
  at?: BattlePosition
}

/** Spends a stratagem on the unit. */
export function StratagemSpend({ strat, unitName, at }: StratagemSpendProps) {
  const { session, linked, stratagemState, spendStratagem } = useBattleEngine(
    ({ session, linked, stratagemState, spendStratagem }) => ({
      session,
      linked,
      stratagemState,
      spendStratagem,
    }),
  )
  if (!session) return null
  const state = stratagemState(strat, unitName, at)
  const { activeTurn } = at ?? session
  const payer = linked ? 'me' : state.reactive ? flip(activeTurn) : activeTurn
  return (
    <StratUseButton
      state={state}
      available={session[payer].cp}
      cost={strat.cost}
      onUse={(cost) => spendStratagem(strat.name, cost, state.reactive, unitName, undefined, at)}
    />
  )
}
