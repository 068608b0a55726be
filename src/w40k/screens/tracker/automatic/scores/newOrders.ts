import type { Side } from '@/battle/sides'
import { actingSide, isLinked } from '@/w40k/battle/engine/battle'
import { hasUsedNewOrders } from '@/w40k/battle/engine/discards'
import type { BattleSession } from '@/w40k/battle/records'
import { secondaryModeFor } from '@/w40k/battle/rules/cards/secondaryDeck'
import { NEW_ORDERS_CP } from '@/w40k/battle/rules/cards/secondaryHand'
import { roundSecondaries, type SecondaryRow } from '@/w40k/battle/rules/cards/secondaryRounds'

// When the tracker offers New Orders, the Stratagem that replaces a secondary card.

/** The cards that New Orders can replace. */
export function newOrdersCards(battle: BattleSession): SecondaryRow[] {
  const side = actingSide(battle)
  return secondaryModeFor(battle, side) === 'tactical'
    ? roundSecondaries(battle, battle.round, side).filter(({ active }) => active)
    : []
}

/** State of the New Orders row in the Command phase; undefined if the row isn't shown. */
export function newOrdersState(battle: BattleSession): 'usable' | 'used' | undefined {
  const side = actingSide(battle)
  const acts = !isLinked(battle) || battle.activeTurn === 'me'
  if (!acts || battle.phase !== 'command' || secondaryModeFor(battle, side) !== 'tactical') return undefined
  if (hasUsedNewOrders(battle, side)) return 'used'
  return newOrdersCards(battle).length > 0 && battle[side].cp >= NEW_ORDERS_CP ? 'usable' : undefined
}

/** Why a card's own New Orders button is disabled; undefined if it is enabled. */
export function whyNewOrdersDisabled(battle: BattleSession, side: Side): 'phase' | 'points' | undefined {
  if (battle.phase !== 'command' || battle.activeTurn !== side) return 'phase'
  return battle[side].cp < NEW_ORDERS_CP ? 'points' : undefined
}
