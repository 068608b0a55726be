import type { BattleSession, SecondaryEvent } from '../../records'
import { heldBy } from './secondaryDeck'
import { isActive } from './secondaryEvents'

/** Cards that another came for: what belongs together, and whether it can be taken back. */

/** New Orders marks the card that it discards and then the one that it deals. */
export const isReplacedByNewOrders = (events: readonly SecondaryEvent[], card: SecondaryEvent): boolean =>
  card.newOrdersId !== undefined &&
  events.find(({ newOrdersId }) => newOrdersId === card.newOrdersId) === card

/** What came for a card that was swapped away or replaced. */
export function replacementsOf(events: readonly SecondaryEvent[], card: SecondaryEvent): SecondaryEvent[] {
  if (card.swapId) return events.filter(({ swapDrawId }) => swapDrawId === card.swapId)
  if (!isReplacedByNewOrders(events, card)) return []
  return events.filter((event) => event.newOrdersId === card.newOrdersId && event !== card)
}

/** A discarded card can come back while what came for it is untouched, and no other draw of it counts. */
export function canUndiscard(battle: BattleSession, card: SecondaryEvent): boolean {
  const { secondaryEvents: events } = battle
  const hand = heldBy(battle, card.side)
  return (
    replacementsOf(events, card).every((event) => isActive(event) && hand.includes(event.name)) &&
    !events.some(
      (event) =>
        event !== card &&
        event.side === card.side &&
        event.name === card.name &&
        !(event.discarded && event.swapId),
    )
  )
}
