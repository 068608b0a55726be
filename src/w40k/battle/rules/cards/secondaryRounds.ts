import type { Side } from '@/battle/sides'
import { FIXED_CARD_MAX, SECONDARY_ROUND_MAX } from '@/w40k/data/missions'
import type { CardSwap } from '@/w40k/data/secondaryCards'
import type { BattleSession, SecondaryEvent } from '../../records'
import { hasMissionCards, missionLimits } from '../formats/gameTypes'
import { canUndiscard } from './discards'
import { drawSwapOffer, secondaryPerTurnCap } from './secondaryCards'
import { heldBy, secondaryModeFor } from './secondaryDeck'
import {
  cardPointsInOtherRounds,
  FREE_SECONDARY,
  freePointsIn,
  isActiveCard,
  isFreeSecondary,
  otherCardPointsInRound,
  roundOfDiscard,
  secondaryTotal,
} from './secondaryEvents'

// A side's secondary cards in one battle round: which are listed, and how many points they can still score.

export interface SecondaryRow {
  /** For a card that was drawn, the id of that draw; for a Fixed card, its name. */
  id: string
  name: string
  /** Points scored in the round that is shown. */
  scored?: number
  choice?: string
  // The fields from here on are set for tactical cards only.
  roundDrawn?: number
  /** Neither scored nor discarded, in any round. */
  active?: boolean
  /** Discarded in the round that is shown. */
  discarded?: boolean
  /** The discard can be taken back. */
  undoable?: boolean
  swapped?: boolean
  swapUndoable?: boolean
  swapKept?: boolean
}

/**
 * The points that the round's limit leaves for the card: the limit minus the points from the side's other cards in that
 * round.
 */
export function secondaryRoundLeft(battle: BattleSession, side: Side, round: number, name: string): number {
  // Without mission cards, only the limit for the whole battle is known.
  const most = hasMissionCards(battle) ? SECONDARY_ROUND_MAX : missionLimits(battle).secondary
  return Math.max(0, most - otherCardPointsInRound(battle.secondaryEvents, side, round, name))
}

/** The most secondary points that the player can enter for the round without naming a card. */
export const maxPointsWithoutCard = (battle: BattleSession, side: Side, round: number): number =>
  hasMissionCards(battle)
    ? secondaryRoundLeft(battle, side, round, FREE_SECONDARY)
    : missionLimits(battle).secondary - secondaryTotal(battle, side) + freePointsIn(battle, side, round)

/**
 * The most that a fixed card can score in this round, given its limit for the whole battle. Drawn cards have no such
 * limit.
 */
export const fixedCardPointsLeft = (
  battle: BattleSession,
  side: Side,
  round: number,
  name: string,
): number =>
  secondaryModeFor(battle, side) === 'fixed' && !isFreeSecondary(name)
    ? Math.max(0, FIXED_CARD_MAX - cardPointsInOtherRounds(battle.secondaryEvents, side, round, name))
    : Number.POSITIVE_INFINITY

/** The most points that can be entered for the card in the round. */
export const maxPointsForCard = (battle: BattleSession, side: Side, round: number, name: string): number =>
  Math.min(
    isFreeSecondary(name)
      ? Number.POSITIVE_INFINITY
      : secondaryPerTurnCap(name, secondaryModeFor(battle, side)),
    secondaryRoundLeft(battle, side, round, name),
    fixedCardPointsLeft(battle, side, round, name),
  )

function fixedRows(battle: BattleSession, round: number, side: Side): SecondaryRow[] {
  return heldBy(battle, side).map((name) => {
    const events = battle.secondaryEvents.filter((event) => event.side === side && event.name === name)
    return {
      id: name,
      name,
      scored: events.find(({ roundScored }) => roundScored === round)?.points,
      choice: events.find(({ choice }) => choice)?.choice,
    }
  })
}

function tacticalRow(battle: BattleSession, round: number, card: SecondaryEvent): SecondaryRow {
  const discarded = roundOfDiscard(card) === round
  const swapped = Boolean(card.discarded && card.swapId)
  const undoable = card.discarded === true && canUndiscard(battle, card)
  const { id, name, roundDrawn, choice, swapKept } = card
  return {
    id,
    name,
    roundDrawn,
    choice,
    swapKept,
    scored: card.roundScored === round ? card.points : undefined,
    active: isActiveCard(card),
    discarded,
    undoable,
    swapped,
    swapUndoable: swapped && undoable,
  }
}

/** A tactical card is listed in every round from its draw to its score or discard. */
export function roundSecondaries(
  battle: BattleSession,
  round = battle.round,
  side: Side = 'me',
): SecondaryRow[] {
  if (secondaryModeFor(battle, side) === 'fixed') return fixedRows(battle, round, side)
  return battle.secondaryEvents
    .filter(
      (card) =>
        card.side === side &&
        !isFreeSecondary(card.name) &&
        // Also list a card that was drawn after this round but scored in it: players can add scores for earlier rounds.
        (card.roundDrawn <= round || card.roundScored === round) &&
        (card.roundScored ?? round) >= round &&
        (roundOfDiscard(card) ?? round) >= round,
    )
    .map((card) => tacticalRow(battle, round, card))
}

/** The next card drawn this round that the player may swap. `asked`: ids of the cards already offered. */
export function pendingSwap(
  battle: BattleSession,
  side: Side,
  asked: readonly string[] = [],
): { id: string; name: string; swap: CardSwap } | undefined {
  if (secondaryModeFor(battle, side) !== 'tactical') return undefined
  const { round } = battle
  const held = heldBy(battle, side)
  for (const card of battle.secondaryEvents) {
    if (card.side !== side || card.roundDrawn !== round || asked.includes(card.id)) continue
    const isOpen = isActiveCard(card) && !card.swapKept && held.includes(card.name)
    const swap = isOpen && drawSwapOffer(card.name, held, round)
    if (swap) return { id: card.id, name: card.name, swap }
  }
  return undefined
}
