import { memoize } from '@/basics/memoize'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { isLinked } from '@/w40k/battle/engine/battle'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import { CORE_STRATAGEMS } from '@/w40k/data/coreStratagems'
import { useBattleSession } from '../../useSession'
import { newOrdersState } from '../scores/newOrders'
import {
  activePlayerRows,
  type HiddenItem,
  hiddenItems,
  opponentStratagemRows,
  type RowItem,
  reactionRows,
  type TurnRole,
} from './rowItems'

export const COMMAND_REROLL = CORE_STRATAGEMS.find(({ name }) => name === 'Command Re-roll')

const reroll = COMMAND_REROLL !== undefined

/** What the player whose turn it is can do in the phase. */
export function useActivePlayerRows(): RowItem[] {
  const newOrders = useBattleSession(newOrdersState) !== undefined
  const acts = useBattleSession((session) => !isLinked(session) || session.activeTurn === 'me')
  return useBattleEngine((engine) => activePlayerRows(engine, { acts, newOrders, reroll }))
}

const reactions = memoize((engine: BattleEngine) => reactionRows(engine, reroll))

/** What can be used in response to the current turn. On a linked phone, `theirs` lists what the opponent can use. */
export const useReactingPlayerRows = () => ({
  items: useBattleEngine(reactions),
  theirs: useBattleEngine(opponentStratagemRows),
})

/** Computed outside `useBattleEngine`'s selector, which must not return new rows on every call. */
export function useHiddenRows(seat: TurnRole): HiddenItem[] {
  const engine = useBattleEngine()
  const newOrders = useBattleSession(newOrdersState) !== undefined
  return hiddenItems(engine, seat, { newOrders, reroll })
}

/** True even if all reactions are hidden. */
export const hasReactions = memoize((engine: BattleEngine): boolean =>
  [
    reactions(engine),
    opponentStratagemRows(engine),
    hiddenItems(engine, 'reacting', { newOrders: false, reroll }),
  ].some(({ length }) => length > 0),
)
