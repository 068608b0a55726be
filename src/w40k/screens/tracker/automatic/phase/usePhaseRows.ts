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
  theirItems,
} from './rowItems'

export const COMMAND_REROLL = CORE_STRATAGEMS.find(({ name }) => name === 'Command Re-roll')

export interface PhaseRows {
  engine: BattleEngine
  items: RowItem[]
  hidden: HiddenItem[]
}

/** What the side in turn can do in the phase. */
export function useActingRows(): PhaseRows {
  const engine = useBattleEngine()
  const newOrders = useSession(newOrdersState) !== undefined
  const acts = useSession((session) => !isLinked(session) || session.activeTurn === 'me')
  const offers = { acts, newOrders, reroll: COMMAND_REROLL !== undefined }
  return { engine, items: actingItems(engine, offers), hidden: hiddenItems(engine, 'acting', offers) }
}

/** What the other side can answer with; on a linked phone, what the other player can do stands apart. */
export function useReactingRows(): PhaseRows & { theirs: RowItem[] } {
  const engine = useBattleEngine()
  const reroll = COMMAND_REROLL !== undefined
  return {
    engine,
    items: reactingItems(engine, reroll),
    theirs: theirItems(engine),
    hidden: hiddenItems(engine, 'reacting', { newOrders: false, reroll }),
  }
}
