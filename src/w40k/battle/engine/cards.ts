import { shuffle } from '@/basics/shuffle'
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import type { BattleSession } from '../records'
import { secondaryInfo } from '../rules/cards/secondaryCards'
import {
  canDrawCard,
  deckOf,
  drawPile,
  heldBy,
  newSecondaryEvent,
  secondaryDeckPatch,
  secondaryHandPatch,
  secondaryModeFor,
  withoutCard,
} from '../rules/cards/secondaryDeck'
import { isActiveCard, withEventChanged } from '../rules/cards/secondaryEvents'
import { drawsPhysicalCards, pickRandomCard } from '../rules/cards/secondaryHand'
import { unitsBlockingCardSwap } from '../rules/rows/unitsBlockingCardSwap'
import { type Battle, type BattleChange, cardHolderSide, isLinked } from './battle'
import { asStoredPick } from './choices'
import { forcesOf } from './forces'

// Cards that players draw or choose at the table and enter in the app.

const playsTactical = (session: BattleSession, side: Side) => secondaryModeFor(session, side) === 'tactical'

/** Enters a card that was drawn at the table. */
export function recordDraw(
  battle: Battle,
  name: string,
  asked?: Side,
  drawnIn = battle.session.round,
): BattleChange {
  const { session } = battle
  const side = cardHolderSide(battle, asked)
  const round = Math.min(session.round, Math.max(1, Math.floor(drawnIn)))
  if (!playsTactical(session, side) || !canDrawCard(session, side, name, round)) return undefined
  return {
    ...secondaryHandPatch(side, [...heldBy(session, side), name]),
    ...secondaryDeckPatch(side, withoutCard(drawPile(session, side), name)),
    secondaryEvents: [...session.secondaryEvents, newSecondaryEvent(side, name, round)],
  }
}

/** A random card for a side that usually draws physical cards; null if there is none to draw. */
export function randomCard(battle: Battle, asked?: Side): string | null {
  const { session } = battle
  const side = cardHolderSide(battle, asked)
  return drawsPhysicalCards(session, side) ? pickRandomCard(deckOf(session, side), session.round) : null
}

/** Removes a card that was entered by mistake. */
function putBackSecondary(battle: Battle, id: string, asked?: Side): BattleChange {
  const { session } = battle
  const side = cardHolderSide(battle, asked)
  const card = session.secondaryEvents.find((event) => event.id === id && event.side === side)
  if (!card || !isActiveCard(card) || !drawsPhysicalCards(session, side)) return undefined
  const deck = deckOf(session, side)
  return {
    ...secondaryHandPatch(side, withoutCard(heldBy(session, side), card.name)),
    ...(!deck.includes(card.name) && secondaryDeckPatch(side, shuffle([...deck, card.name]))),
    secondaryEvents: session.secondaryEvents.filter((event) => event !== card),
  }
}

// ---- Picks, and the opponent's fixed cards ----

const activeCard = ({ secondaryEvents }: BattleSession, side: Side, name: string) =>
  secondaryEvents.find((event) => event.side === side && event.name === name && isActiveCard(event))

/**
 * The pick that this phone's player made for a card of the other player. It applies only to the draw for which it was
 * made.
 */
function peerChoiceFor({ session }: Battle) {
  return (name: string): string | undefined => {
    const answer = session.peerChoices?.find((pick) => pick.name === name)
    return answer && (!answer.event || answer.event === activeCard(session, 'opponent', name)?.id)
      ? answer.choice
      : undefined
  }
}

/** Stores what a player picked for a card. */
function setSecondaryChoice(battle: Battle, name: string, choice: string, asked?: Side): BattleChange {
  const { session } = battle
  if (isLinked(session) && asked === 'opponent') {
    const others = (session.peerChoices ?? []).filter((pick) => pick.name !== name)
    const event = activeCard(session, 'opponent', name)?.id
    return {
      peerChoices: [...others, { name, choice, ...(event && { event }), at: new Date().toISOString() }],
    }
  }
  const side = cardHolderSide(battle, asked)
  const events = session.secondaryEvents
  const own = events.filter((event) => event.side === side && event.name === name)
  const card = own.find(isActiveCard) ?? own.find((event) => event.choice) ?? own.at(-1)
  const { pick, ...order } = asStoredPick(battle, side, name, choice)
  return {
    ...order,
    secondaryEvents: card
      ? withEventChanged(events, card, { choice: pick })
      : [...events, { ...newSecondaryEvent(side, name, session.round), choice: pick }],
  }
}

function addOpponentSecondary({ session }: Battle, name: string): BattleChange {
  const held = heldBy(session, 'opponent')
  return isLinked(session) || held.includes(name)
    ? undefined
    : secondaryHandPatch('opponent', [...held, name])
}

const removeOpponentSecondary = ({ session }: Battle, name: string): BattleChange =>
  isLinked(session)
    ? undefined
    : secondaryHandPatch('opponent', withoutCard(heldBy(session, 'opponent'), name))

export const cardOperations = {
  recordDraw,
  putBackSecondary,
  setSecondaryChoice,
  addOpponentSecondary,
  removeOpponentSecondary,
}

/** The enemy units that keep the side from swapping its new card, as far as the army lists tell. */
const swapBarsFor = (battle: Battle) => (name: string, side: Side) => {
  const swap = secondaryInfo(name)?.swap
  const enemy = flip(side)
  return swap && unitsBlockingCardSwap(swap, forcesOf(battle)[enemy], battle.session.deadCpUnits?.[enemy])
}

export const cardQueries = { peerChoiceFor, swapBarsFor }
