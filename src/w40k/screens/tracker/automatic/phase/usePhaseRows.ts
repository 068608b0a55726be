import { remember } from '@/basics/remember'
import { useBattleEngine } from '@/w40k/battle/BattleEngineProvider'
import { isLinked } from '@/w40k/battle/engine/battle'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import { CORE_STRATAGEMS } from '@/w40k/data/coreStratagems'
import { useSession } from '../../useSession'
import { newOrdersState } from '../scores/newOrders'
import {
  actingItems,
  type HiddenItem,
  hiddenItems,
  type RowItem,
  reactingItems,
  type Seat,
  theirItems,
} from './rowItems'

export const COMMAND_REROLL = CORE_STRATAGEMS.find(({ name }) => name === 'Command Re-roll')

const reroll = COMMAND_REROLL !== undefined

/** What the side in turn can do in the phase. */
export function useActingRows(): RowItem[] {
  const newOrders = useSession(newOrdersState) !== undefined
  const acts = useSession((session) => !isLinked(session) || session.activeTurn === 'me')
  return useBattleEngine((engine) => actingItems(engine, { acts, newOrders, reroll }))
}

const reactions = remember((engine: BattleEngine) => reactingItems(engine, reroll))

/** What the other side can answer with; on a linked phone, what the other player can do stands apart. */
export const useReactingRows = () => ({
  items: useBattleEngine(reactions),
  theirs: useBattleEngine(theirItems),
})

/** Made outside a selector, which has to give the same rows each time it is asked. */
export function useHiddenRows(seat: Seat): HiddenItem[] {
  const engine = useBattleEngine()
  const newOrders = useSession(newOrdersState) !== undefined
  return hiddenItems(engine, seat, { newOrders, reroll })
}

/** Also where all of them are hidden. */
export const hasReactions = remember((engine: BattleEngine): boolean =>
  [reactions(engine), theirItems(engine), hiddenItems(engine, 'reacting', { newOrders: false, reroll })].some(
    ({ length }) => length > 0,
  ),
)
