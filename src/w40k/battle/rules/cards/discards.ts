import type { BattleSession, SecondaryEvent } from '../../records'
import { heldBy } from './secondaryDeck'
import { isActiveCard } from './secondaryEvents'

// Finds the cards drawn in place of discarded ones, and whether a discard can be undone.

/**
 * New Orders gives the replaced card and the new one the same id. The replaced card is the first event with that id.
 */
export const isReplacedByNewOrders = (events: readonly SecondaryEvent[], card: SecondaryEvent): boolean =>
  card.newOrdersId !== undefined &&
  events.find(({ newOrdersId }) => newOrdersId === card.newOrdersId) === card

/** The cards drawn to replace this one after a swap or New Orders. */
export function replacementsOf(events: readonly SecondaryEvent[], card: SecondaryEvent): SecondaryEvent[] {
  if (card.swapId) return events.filter(({ swapDrawId }) => swapDrawId === card.swapId)
  if (!isReplacedByNewOrders(events, card)) return []
  return events.filter((event) => event.newOrdersId === card.newOrdersId && event !== card)
}

/**
 * A discard can be undone until its replacement leaves the hand or the same card is drawn again. A copy that was
 * swapped away doesn't count.
 */
export function canUndiscard(battle: BattleSession, card: SecondaryEvent): boolean {
  const { secondaryEvents: events } = battle
  const hand = heldBy(battle, card.side)
  return (
    replacementsOf(events, card).every((event) => isActiveCard(event) && hand.includes(event.name)) &&
    !events.some(
      (event) =>
        event !== card &&
        event.side === card.side &&
        event.name === card.name &&
        !(event.discarded && event.swapId),
    )
  )
}
