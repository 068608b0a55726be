import { genId } from '@/basics/ids'
import { isManualTracking } from '@/prefs/trackingMode'
import { SECONDARY_MISSIONS, shuffle } from '@/w40k/data/missions'
import type { BattleSession, SecondaryEvent, SecondaryMode, SessionPatch, Side } from '../records'

/** The tactical decks and hands, and who draws from them. */

export const DRAW_PER_TURN = 2

export const secondaryModeFor = (battle: BattleSession, side: Side): SecondaryMode | undefined =>
  (side === 'opponent' ? battle.oppSecondaryMode : undefined) ?? battle.secondaryMode

/** Whether the side draws real cards, and the app deals it none. */
export function manualDrawsFor(battle: BattleSession, side: Side): boolean {
  if (isManualTracking(battle)) return true
  return Boolean((side === 'opponent' ? battle.oppManualDraws : undefined) ?? battle.manualDraws)
}

/** Cards that go back under the deck when they are drawn in the first battle round. */
const REDRAWN_IN_ROUND_1: readonly string[] = ['Defend Stronghold']

export const buriedInRound = (name: string, round: number): boolean =>
  round === 1 && REDRAWN_IN_ROUND_1.includes(name)

export const newEvent = (side: Side, name: string, round: number): SecondaryEvent => ({
  id: `se-${genId()}`,
  side,
  name,
  roundDrawn: round,
})

export interface Deal {
  secondaries: string[]
  deck: string[]
  events: SecondaryEvent[]
}

/** Deals from the top of the deck into the hand; null where there is nothing to deal. */
export function refillHand(
  mode: SecondaryMode | undefined,
  deck: readonly string[],
  hand: readonly string[],
  round: number,
  side: Side = 'me',
  count = DRAW_PER_TURN,
): Deal | null {
  const dealt = mode === 'tactical' ? deck.filter((name) => !buriedInRound(name, round)).slice(0, count) : []
  const last = dealt.at(-1)
  if (last === undefined) return null
  const reached = dealt.length < count ? deck.length : deck.indexOf(last) + 1
  const buried = deck.slice(0, reached).filter((name) => buriedInRound(name, round))
  return {
    secondaries: [...hand, ...dealt],
    deck: [...deck.slice(reached), ...buried],
    events: dealt.map((name) => newEvent(side, name, round)),
  }
}

/** The hand with which a battle opens. */
export function openingHand(deck: readonly string[], count = DRAW_PER_TURN) {
  const deal = refillHand('tactical', deck, [], 1, 'me', count)
  return { hand: deal?.secondaries ?? [], deck: deal?.deck ?? [...deck] }
}

const drewInRoundOne = ({ secondaryEvents }: BattleSession, side: Side): boolean =>
  secondaryEvents.some((event) => event.side === side && event.roundDrawn === 1)

/** Deals the cards of a side's Command phase, where the app deals them. */
export function dealTurn(battle: BattleSession, side: Side, round: number): SessionPatch {
  if (manualDrawsFor(battle, side) || (round === 1 && drewInRoundOne(battle, side))) return {}
  const mine = side === 'me'
  const deck = mine ? battle.deck : (battle.oppDeck ?? shuffle(SECONDARY_MISSIONS))
  const hand = mine ? battle.secondaries : battle.oppSecondaries
  const deal = refillHand(secondaryModeFor(battle, side), deck ?? [], hand ?? [], round, side)
  if (!deal) return {}
  const secondaryEvents = [...battle.secondaryEvents, ...deal.events]
  return mine
    ? { secondaries: deal.secondaries, deck: deal.deck, secondaryEvents }
    : { oppSecondaries: deal.secondaries, oppDeck: deal.deck, secondaryEvents }
}
