import { shuffle } from '@/basics/shuffle'
import type { Side } from '@/battle/sides'
import { phrase } from '@/i18n/phrase'
import type { BattleSession, CpLogEntry, SecondaryEvent } from '../records'
import { canUndiscard, isReplacedByNewOrders, replacementsOf } from '../rules/cards/discards'
import { isDiscardedWhenSwapped } from '../rules/cards/secondaryCards'
import {
  type CardDeal,
  canDrawCard,
  deckOf,
  drawPile,
  heldBy,
  manualDrawsFor,
  newCardId,
  newSecondaryEvent,
  refillHand,
  secondaryDeckPatch,
  secondaryHandPatch,
  secondaryModeFor,
  withoutCard,
} from '../rules/cards/secondaryDeck'
import { isActiveCard, withEventChanged } from '../rules/cards/secondaryEvents'
import { NEW_ORDERS_CP } from '../rules/cards/secondaryHand'
import { bonusUsed, cpTotal, type Ledger, pushCp, undoEntry } from '../rules/ledger'
import { type Battle, type BattleChange, cardHolderSide, ledgerPatch } from './battle'

// How tactical cards are discarded, replaced and swapped, and how each of these is taken back.

/** A tactical card in the side's hand; undefined if the side doesn't hold it. */
const heldCard = (session: BattleSession, side: Side, name: string): SecondaryEvent | undefined =>
  secondaryModeFor(session, side) === 'tactical' && heldBy(session, side).includes(name)
    ? session.secondaryEvents.find((card) => card.side === side && card.name === name && isActiveCard(card))
    : undefined

const DISCARDED = 'Discarded: '
/** Start of the ledger entry for undoing a discard that has no entry of its own. */
export const UNDISCARDED_PREFIX = 'Undiscarded: '

function discardSecondary(battle: Battle, name: string, forCp = false, asked?: Side): BattleChange {
  const { session } = battle
  const side = cardHolderSide(battle, asked)
  const card = heldCard(session, side, name)
  if (!card) return undefined
  const { round, cpLog } = session
  const paid = forCp && session.activeTurn === side && !bonusUsed(cpLog, side, round)
  const reason = (paid ? 'Discard for CP: ' : DISCARDED) + name
  const ledger = pushCp(cpLog, { side, delta: paid ? 1 : 0, reason, kind: 'discard', round })
  return {
    ...ledgerPatch(battle, ledger),
    ...secondaryHandPatch(side, withoutCard(heldBy(session, side), name)),
    secondaryEvents: withEventChanged(session.secondaryEvents, card, {
      discarded: true,
      roundDiscarded: round,
      discardCpId: paid ? ledger.at(-1)?.id : undefined,
    }),
  }
}

/**
 * Whether the ledger entry records a discard, a swap or New Orders. Undoing the entry also puts the cards back, and
 * can't be redone.
 */
export const isCardMove = ({ kind, reason }: CpLogEntry): boolean =>
  kind === 'discard' || (kind === 'stratagem' && reason.startsWith(NEW_ORDERS_PREFIX))

export const NEW_ORDERS_PREFIX = 'New Orders: '
const SWAPPED_BACK = 'Swapped back: '

export const hasUsedNewOrders = ({ cpLog }: BattleSession, side: Side): boolean =>
  cpLog.some(
    (entry) =>
      entry.side === side &&
      entry.kind === 'stratagem' &&
      !entry.undone &&
      entry.reason.startsWith(NEW_ORDERS_PREFIX),
  )

/** Plays New Orders, the stratagem that replaces a card once per battle. */
function newOrders(battle: Battle, name: string, asked?: Side): BattleChange {
  const { session } = battle
  const side = cardHolderSide(battle, asked)
  const card = heldCard(session, side, name)
  const { round, cpLog } = session
  if (!card || cpTotal(cpLog, side) < NEW_ORDERS_CP || hasUsedNewOrders(session, side)) return undefined
  const reason = NEW_ORDERS_PREFIX + name
  const ledger = pushCp(cpLog, { side, delta: -NEW_ORDERS_CP, reason, kind: 'stratagem', round })
  const newOrdersId = ledger.at(-1)?.id
  const hand = withoutCard(heldBy(session, side), name)
  const deal = manualDrawsFor(session, side)
    ? null
    : refillHand('tactical', drawPile(session, side), hand, round, side, 1)
  return {
    ...ledgerPatch(battle, ledger),
    ...secondaryHandPatch(side, deal?.secondaries ?? hand),
    ...(deal && secondaryDeckPatch(side, deal.deck)),
    secondaryEvents: [
      ...withEventChanged(session.secondaryEvents, card, {
        discarded: true,
        roundDiscarded: round,
        newOrdersId,
      }),
      ...(deal?.events ?? []).map((dealt) => ({ ...dealt, newOrdersId })),
    ],
  }
}

// ---- Swaps ----

export interface CardSwapOptions {
  /**
   * If absent, the swap printed on the card is used: another card is dealt, or none if the side draws physical cards.
   */
  replacement?: 'random' | 'pick' | 'none'
  /** The card that the player has chosen as the replacement, if `replacement` is 'pick'. */
  card?: string
}

const isDiscarded = (name: string, { replacement }: CardSwapOptions) =>
  !replacement && isDiscardedWhenSwapped(name)

/** The hand and the deck after a swap. The old card is shuffled into the deck, unless its own swap rule discards it. */
function swapDeal(
  session: BattleSession,
  side: Side,
  name: string,
  options: CardSwapOptions,
): CardDeal | undefined {
  const { round } = session
  const { card = '' } = options
  const hand = withoutCard(heldBy(session, side), name)
  const pile = drawPile(session, side)
  const replacement = options.replacement ?? (manualDrawsFor(session, side) ? 'none' : 'random')
  const withSwapped = (deck: readonly string[]) =>
    isDiscarded(name, options) ? [...deck] : shuffle([...deck, name])
  const nothing = { secondaries: hand, deck: withSwapped(pile), events: [] }
  if (replacement === 'none') return nothing
  if (replacement === 'pick') {
    if (card === name || !canDrawCard(session, side, card, round)) return undefined
    const deck = withoutCard(nothing.deck, card)
    return { secondaries: [...hand, card], deck, events: [newSecondaryEvent(side, card, round)] }
  }
  const deal = refillHand('tactical', pile, hand, round, side, 1)
  return deal ? { ...deal, deck: withSwapped(deal.deck) } : nothing
}

function swapNote(name: string, drawn: string | undefined, options: CardSwapOptions) {
  const { replacement } = options
  const values = { name: { tg: name } }
  const isGone = isDiscarded(name, options)
  if (drawn === undefined) {
    if (isGone) return phrase('Discarded: {name}', values)
    return replacement === 'random' ? undefined : phrase('Put back in the deck: {name}', values)
  }
  const both = { ...values, card: { tg: drawn } }
  if (isGone) return phrase('Discarded: {name}, drew {card}', both)
  return replacement === 'pick'
    ? phrase('Swapped back: {name}, chose {card}', both)
    : phrase('Swapped back: {name}, drew {card}', both)
}

function swapSecondary(
  battle: Battle,
  name: string,
  asked?: Side,
  options: CardSwapOptions = {},
): BattleChange {
  const { session } = battle
  const side = cardHolderSide(battle, asked)
  const card = heldCard(session, side, name)
  const deal = card && swapDeal(session, side, name, options)
  if (!deal) return undefined
  const { round } = session
  const swapId = newCardId()
  const said = swapNote(name, deal.events[0]?.name, options)
  return {
    ...secondaryHandPatch(side, deal.secondaries),
    ...secondaryDeckPatch(side, deal.deck),
    secondaryEvents: [
      ...withEventChanged(session.secondaryEvents, card, { discarded: true, roundDiscarded: round, swapId }),
      ...deal.events.map((drawn) => ({ ...drawn, swapDrawId: swapId })),
    ],
    cpLog: pushCp(session.cpLog, {
      side,
      delta: 0,
      reason: (isDiscarded(name, options) ? DISCARDED : SWAPPED_BACK) + name,
      kind: 'discard',
      round,
      refId: swapId,
      ...(said && { said }),
    }),
  }
}

/** Declines the swap that a drawn card offers. */
export function keepSecondary(battle: Battle, name: string, asked?: Side): BattleChange {
  const { secondaryEvents } = battle.session
  const side = cardHolderSide(battle, asked)
  const card = secondaryEvents.find(
    (event) => event.side === side && event.name === name && isActiveCard(event) && !event.swapKept,
  )
  return card && { secondaryEvents: withEventChanged(secondaryEvents, card, { swapKept: true }) }
}

// ---- Undo ----

/** The ledger entry that records a discard. */
function entryOf({ cpLog, secondaryEvents }: BattleSession, card: SecondaryEvent): CpLogEntry | undefined {
  const { side, name, swapId, newOrdersId, discardCpId } = card
  if (swapId) return cpLog.findLast(({ refId, kind }) => refId === swapId && kind === 'discard')
  const id = isReplacedByNewOrders(secondaryEvents, card) ? newOrdersId : discardCpId
  if (id) return cpLog.find((entry) => entry.id === id)
  return cpLog.findLast((entry) => entry.side === side && !entry.undone && entry.reason === DISCARDED + name)
}

/** Undoes a discard, including its command point and the cards drawn in its place. */
export function undiscard(battle: Battle, card: SecondaryEvent | undefined): BattleChange {
  const { session } = battle
  if (!card || !canUndiscard(session, card)) return undefined
  const { side, name } = card
  const { secondaryEvents: events, cpLog, round } = session
  const entry = entryOf(session, card)
  const ledger: Ledger = entry
    ? (undoEntry(cpLog, entry.id, round) ?? cpLog)
    : pushCp(cpLog, { side, delta: 0, reason: UNDISCARDED_PREFIX + name, kind: 'discard', round })
  const came = replacementsOf(events, card)
  const returned = came.map((event) => event.name)
  const hand = heldBy(session, side).filter((held) => held !== name && !returned.includes(held))
  const cameFromDeck = card.swapId !== undefined || returned.length > 0
  return {
    ...ledgerPatch(battle, [...ledger]),
    ...secondaryHandPatch(side, [...hand, name]),
    ...(cameFromDeck && secondaryDeckPatch(side, [...returned, ...withoutCard(deckOf(session, side), name)])),
    secondaryEvents: withEventChanged(events, card, {
      discarded: undefined,
      roundDiscarded: undefined,
      discardCpId: undefined,
      swapId: undefined,
      ...(isReplacedByNewOrders(events, card) && { newOrdersId: undefined }),
      ...(card.swapId && { swapKept: true }),
    }).filter((event) => !came.includes(event)),
  }
}

/**
 * Returns a discarded card to the hand. If it was discarded twice, undoes the latest discard that can still be undone.
 */
function undiscardSecondary(battle: Battle, name: string, asked?: Side): BattleChange {
  const { session } = battle
  const side = cardHolderSide(battle, asked)
  return undiscard(
    battle,
    session.secondaryEvents.findLast(
      (card) => card.side === side && card.name === name && card.discarded && canUndiscard(session, card),
    ),
  )
}

/** Undoes the New Orders that a ledger entry records. */
export const reverseNewOrders = (battle: Battle, entryId: string): BattleChange =>
  undiscard(
    battle,
    battle.session.secondaryEvents.find((card) => card.newOrdersId === entryId && card.discarded),
  )

/** Undoes the discard or swap that a ledger entry records. */
export const reverseDiscard = (battle: Battle, entry: CpLogEntry): BattleChange =>
  undiscard(
    battle,
    battle.session.secondaryEvents.findLast(
      (card) => card.discarded && entryOf(battle.session, card)?.id === entry.id,
    ),
  )

export const discardOperations = {
  discardSecondary,
  undiscardSecondary,
  newOrders,
  swapSecondary,
}

export const discardQueries = {
  newOrdersUsed: (battle: Battle) => (side?: Side) =>
    hasUsedNewOrders(battle.session, cardHolderSide(battle, side)),
}
