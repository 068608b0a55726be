/*
 * Turns changes in the battle's cards into tracker sheets, with the flow state as memory between
 * steps. `moved` compares the session with the one before it, and each `due` returns a sheet
 * together with a flow change that marks the question as asked. Dismissing a swap offer takes one
 * more step: `closed` stores the card in `declined`, and `act` passes it to the engine.
 */
import type { Side } from '@/battle/sides'
import { actingSide, isLinked } from '@/w40k/battle/engine/battle'
import { deckOf } from '@/w40k/battle/rules/cards/secondaryDeck'
import { drawnInRound, isActiveCard } from '@/w40k/battle/rules/cards/secondaryEvents'
import { drawsPhysicalCards } from '@/w40k/battle/rules/cards/secondaryHand'
import { pendingSwap } from '@/w40k/battle/rules/cards/secondaryRounds'
import { positionIndex } from '@/w40k/battle/rules/positions'
import { isArmyChoiceDue } from '../choices/armyChoiceAutomation'
import type { TrackerAutomation } from '../flow/flow'

// What the tracker asks about newly drawn cards.

/** Asks in each Command phase for the cards that were drawn at the table. */
export const drawnCardsAutomation: TrackerAutomation = {
  moved(flow, { session }, { session: before }) {
    const { firstTurn } = session
    // Going back, for instance from round 3 to round 2, forgets the turn already asked about, so
    // its Command phase can ask again.
    const isBack = positionIndex(session, firstTurn) < positionIndex(before, firstTurn)
    return isBack ? { ...flow, drawAsked: null } : flow
  },
  due(flow, now) {
    const { session, viewed } = now
    const { round, activeTurn, phase } = session
    const side = actingSide(session)
    const turn = `${round}|${activeTurn}`
    // The `drawAsked` check is what stops a repeat: if the sheet is dismissed without a draw, the
    // count for the round is still 0 and the other conditions still hold.
    const isDue =
      viewed === round &&
      phase === 'command' &&
      side === activeTurn &&
      flow.drawAsked !== turn &&
      drawsPhysicalCards(session, side) &&
      drawnInRound(session, side, round) === 0 &&
      deckOf(session, side).length > 0 &&
      // Ask for the army choice first.
      !isArmyChoiceDue(flow, now)
    return isDue ? { sheet: { kind: 'draw', side }, flow: { drawAsked: turn }, atOnce: true } : null
  },
}

/** Shows the card drawn with New Orders. */
export const newOrdersCardAutomation: TrackerAutomation = {
  moved(flow, { session }, { session: before }) {
    // Comparing ids with the earlier session picks out a card that has just arrived. While linked,
    // the opponent's cards are skipped.
    const came = session.secondaryEvents.find(
      (card) =>
        card.newOrdersId &&
        isActiveCard(card) &&
        (card.side === 'me' || !isLinked(session)) &&
        !before.secondaryEvents.some(({ id }) => id === card.id),
    )
    return came ? { ...flow, drawn: { name: came.name, side: came.side } } : flow
  },
  due: ({ drawn }) => drawn && { sheet: { kind: 'drawn', ...drawn }, flow: { drawn: null } },
}

/** Offers the free swap that some new cards allow. Dismissing the sheet keeps the card. */
export const cardSwapAutomation: TrackerAutomation = {
  closed: (flow, sheet) =>
    sheet.kind === 'whenDrawn' ? { ...flow, declined: { name: sheet.name, side: sheet.side } } : flow,
  act(flow) {
    const { declined } = flow
    // `declined` is cleared along with the engine call, so one dismissal is reported once.
    return (
      declined && {
        flow: { ...flow, declined: null },
        run: (engine) => engine.keepSecondary(declined.name, declined.side),
      }
    )
  },
  due({ askedSwaps }, { session, viewed }) {
    if (viewed !== session.round) return null
    const sides: readonly Side[] = isLinked(session) ? ['me'] : ['me', 'opponent']
    // One offer is returned at a time, so if both sides have one, the opponent's waits for a later
    // call.
    for (const side of sides) {
      const offer = pendingSwap(session, side, askedSwaps)
      if (offer)
        return {
          sheet: { kind: 'whenDrawn', side, name: offer.name },
          flow: { askedSwaps: [...askedSwaps, offer.id] },
        }
    }
    return null
  },
}
