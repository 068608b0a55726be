import { genId } from '@/basics/ids'
import { shuffle } from '@/basics/shuffle'
import type { Side } from '@/battle/sides'
import { isManualTracking } from '@/prefs/trackingMode'
import { SECONDARY_MISSIONS } from '@/w40k/data/missions'
import type { BattleSession, SecondaryEvent, SecondaryMode, SessionPatch } from '../../records'
import { isDiscardedWhenSwapped, isFirstRoundRedraw } from './secondaryCards'
import { drawnInRound, isActiveCard } from './secondaryEvents'

// The cards of each side: its mode, deck and hand, and who draws from the deck.

export const DRAW_PER_TURN = 2

export const secondaryModeFor = (battle: BattleSession, side: Side): SecondaryMode =>
  (side === 'opponent' ? battle.oppSecondaryMode : undefined) ?? battle.secondaryMode ?? 'fixed'

/** Whether the side draws physical cards instead of being dealt them by the app. */
export function manualDrawsFor(battle: BattleSession, side: Side): boolean {
  if (isManualTracking(battle)) return true
  return Boolean((side === 'opponent' ? battle.oppManualDraws : undefined) ?? battle.manualDraws)
}

const NO_CARDS: readonly string[] = []

/**
 * The cards left in the side's deck, the top one first. The opponent's deck is only stored once a card is drawn from
 * it; until then, it has all cards.
 */
export const deckOf = (battle: BattleSession, side: Side): readonly string[] =>
  side === 'me' ? (battle.deck ?? NO_CARDS) : (battle.oppDeck ?? SECONDARY_MISSIONS)

/** The deck to draw from. The opponent's is shuffled when it is first used. */
export const drawPile = (battle: BattleSession, side: Side): readonly string[] =>
  side === 'opponent' && !battle.oppDeck ? shuffle(SECONDARY_MISSIONS) : deckOf(battle, side)

/** The cards in the side's hand, or its chosen fixed missions. */
export const heldBy = (battle: BattleSession, side: Side): readonly string[] =>
  (side === 'me' ? battle.secondaries : battle.oppSecondaries) ?? NO_CARDS

export const withoutCard = (cards: readonly string[], name: string): string[] =>
  cards.filter((other) => other !== name)

export const secondaryHandPatch = (side: Side, hand: string[]): SessionPatch =>
  side === 'me' ? { secondaries: hand } : { oppSecondaries: hand }

export const secondaryDeckPatch = (side: Side, deck: string[]): SessionPatch =>
  side === 'me' ? { deck } : { oppDeck: deck }

/** Whether the card goes to the bottom of the deck if it is drawn in that round. */
export const buriedInRound = (name: string, round: number): boolean => round === 1 && isFirstRoundRedraw(name)

/** Whether the card can be drawn from the side's deck in that round. */
export const canDrawCard = (battle: BattleSession, side: Side, name: string, round: number): boolean =>
  deckOf(battle, side).includes(name) && !buriedInRound(name, round)

export const newCardId = (): string => `se-${genId()}`

export const newSecondaryEvent = (side: Side, name: string, round: number): SecondaryEvent => ({
  id: newCardId(),
  side,
  name,
  roundDrawn: round,
})

export interface CardDeal {
  secondaries: string[]
  deck: string[]
  events: SecondaryEvent[]
}

/** Deals from the top of the deck into the hand; null if there is nothing to deal. */
export function refillHand(
  mode: SecondaryMode | undefined,
  deck: readonly string[],
  hand: readonly string[],
  round: number,
  side: Side = 'me',
  count = DRAW_PER_TURN,
): CardDeal | null {
  const dealt = mode === 'tactical' ? deck.filter((name) => !buriedInRound(name, round)).slice(0, count) : []
  const last = dealt.at(-1)
  if (last === undefined) return null
  const reached = dealt.length < count ? deck.length : deck.indexOf(last) + 1
  const buried = deck.slice(0, reached).filter((name) => buriedInRound(name, round))
  return {
    secondaries: [...hand, ...dealt],
    deck: [...deck.slice(reached), ...buried],
    events: dealt.map((name) => newSecondaryEvent(side, name, round)),
  }
}

/** The hand and the deck at the start of a battle. */
export function openingHand(deck: readonly string[]) {
  const deal = refillHand('tactical', deck, [], 1)
  return { hand: deal?.secondaries ?? [], deck: deal?.deck ?? [...deck] }
}

/** Deals a side its cards for the Command phase, unless the player draws physical cards. */
export function dealTurnCards(battle: BattleSession, side: Side, round: number): SessionPatch {
  if (manualDrawsFor(battle, side) || (round === 1 && drawnInRound(battle, side, 1) > 0)) return {}
  const mode = secondaryModeFor(battle, side)
  const deal = refillHand(mode, drawPile(battle, side), heldBy(battle, side), round, side)
  return deal
    ? {
        ...secondaryHandPatch(side, deal.secondaries),
        ...secondaryDeckPatch(side, deal.deck),
        secondaryEvents: [...battle.secondaryEvents, ...deal.events],
      }
    : {}
}

/** Deals the turn's cards to a side that has just switched from physical cards and drawn none this round. */
export function dealAfterSwitchToAppDeck(before: BattleSession, after: BattleSession): SessionPatch {
  const { activeTurn: side, round, roomCode } = after
  const isKeptHere = side === 'me' || roomCode === undefined
  const isSwitched = manualDrawsFor(before, side) && !manualDrawsFor(after, side)
  return isKeptHere && isSwitched && !drawnInRound(after, side, round)
    ? dealTurnCards(after, side, round)
    : {}
}

/**
 * Rebuilds the opponent's hand and deck when this phone takes over tracking them. While linked, it only knew what
 * happened to each drawn card.
 */
export function rebuildOpponentCards(battle: BattleSession): SessionPatch {
  if (battle.oppDeck || secondaryModeFor(battle, 'opponent') === 'fixed') return {}
  const theirs = battle.secondaryEvents.filter(({ side }) => side === 'opponent')
  const isBack = ({ name, discarded, swapId }: SecondaryEvent) =>
    discarded && swapId !== undefined && !isDiscardedWhenSwapped(name)
  const drawn = theirs.filter((card) => !isBack(card)).map(({ name }) => name)
  return {
    oppSecondaries: theirs.filter(isActiveCard).map(({ name }) => name),
    oppDeck: shuffle(SECONDARY_MISSIONS.filter((name) => !drawn.includes(name))),
  }
}
