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
 * Whether a discard can be undone. Its replacements must still be in the hand. The same card must not have been drawn
 * again, unless it was swapped away.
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
