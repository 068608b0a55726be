import type { Side } from '@/battle/sides'
import { tg } from '@/i18n/content'
import { joinWithColon, tr } from '@/i18n/tr'
import { SECONDARY_MISSIONS } from '@/w40k/data/missions'
import type { BattleSession, SecondaryMode } from '../../records'
import { hasMissionCards } from '../formats/gameTypes'
import { cpTotal } from '../ledger'
import { activeVariant, secondaryInfo } from './secondaryCards'
import {
  buriedInRound,
  DRAW_PER_TURN,
  deckOf,
  heldBy,
  manualDrawsFor,
  secondaryModeFor,
} from './secondaryDeck'
import { drawnInRound } from './secondaryEvents'
import type { SecondaryRow } from './secondaryRounds'

// What can be changed in the hand of a player who draws physical cards.

export const NEW_ORDERS_CP = 1
export const FIXED_HAND_SIZE = 2

const playsTactical = (battle: BattleSession, side: Side) => secondaryModeFor(battle, side) === 'tactical'

const drawable = (deck: readonly string[], round: number) =>
  deck.filter((name) => !buriedInRound(name, round))

export function pickRandomCard(deck: readonly string[], round: number): string | null {
  const cards = drawable(deck, round)
  return cards[Math.floor(Math.random() * cards.length)] ?? null
}

/**
 * The cards that can be added to the hand. `buried`: the card can't be kept in the first round and has to go back into
 * the deck.
 */
export function handAddList(battle: BattleSession, side: Side, round = battle.round) {
  const isTactical = playsTactical(battle, side)
  const held = heldBy(battle, side)
  const cards = isTactical ? deckOf(battle, side) : SECONDARY_MISSIONS.filter((name) => !held.includes(name))
  return [...cards]
    .sort((a, b) => tg(a).localeCompare(tg(b)))
    .map((name) => ({ name, buried: isTactical && buriedInRound(name, round) }))
}

export interface HandContext {
  /** The screen shows an earlier round. */
  pastRound: boolean
  /** This phone may edit the side. */
  owns: boolean
  linked: boolean
}

/**
 * Whether a card can be added to the side's hand. Fixed missions can be added only for an opponent without a linked
 * phone.
 */
export function handCanAdd(battle: BattleSession, side: Side, { pastRound, owns, linked }: HandContext) {
  if (pastRound || !owns || !hasMissionCards(battle)) return false
  if (playsTactical(battle, side)) return drawable(deckOf(battle, side), battle.round).length > 0
  return side === 'opponent' && !linked && heldBy(battle, side).length < FIXED_HAND_SIZE
}

/** Whether one more card completes the side's draw or its fixed hand. */
export const handFullAfterAdd = (battle: BattleSession, side: Side, round = battle.round): boolean =>
  playsTactical(battle, side)
    ? drawnInRound(battle, side, round) + 1 >= DRAW_PER_TURN
    : heldBy(battle, side).length + 1 >= FIXED_HAND_SIZE

export const drawsPhysicalCards = (battle: BattleSession, side: Side) =>
  playsTactical(battle, side) && manualDrawsFor(battle, side)

export const canDrawRandom = (battle: BattleSession, side: Side): boolean =>
  drawsPhysicalCards(battle, side) && drawable(deckOf(battle, side), battle.round).length > 0

export const handCanPutBack = (battle: BattleSession, side: Side, row: Pick<SecondaryRow, 'active'>) =>
  drawsPhysicalCards(battle, side) && row.active === true

/** A Fixed mission can be removed only for an opponent without a linked phone, and only until it has scored. */
export const canRemoveFixedMission = (
  battle: BattleSession,
  side: Side,
  name: string,
  linked: boolean,
): boolean =>
  side === 'opponent' &&
  !linked &&
  !playsTactical(battle, side) &&
  !battle.secondaryEvents.some(
    (event) => event.side === side && event.name === name && event.roundScored !== undefined,
  )

/** Whether the side can play New Orders. `used`: it has already done so. */
export const manualNewOrdersOffered = (battle: BattleSession, side: Side, used: boolean): boolean =>
  !used &&
  playsTactical(battle, side) &&
  battle.activeTurn === side &&
  cpTotal(battle.cpLog, side) >= NEW_ORDERS_CP

/** The card's full text, line by line. */
export function secondaryCardLines(name: string, mode: SecondaryMode): string[] {
  const card = secondaryInfo(name)
  const { when, scoring = [], max } = activeVariant(card, mode) ?? {}
  return [
    card?.whenDrawn && `${tr('WHEN DRAWN:')} ${tg(card.whenDrawn)}`,
    card?.note && tg(card.note),
    card?.action && `${tr('ACTION:')} ${tg(card.action)}`,
    when && tg(when),
    ...scoring.map(
      ({ label, vp, per }) =>
        `• ${joinWithColon(tg(label), per ? tr('{vp} VP each', { vp }) : tr('{vp} VP', { vp }))}`,
    ),
    max !== undefined && tr('Maximum {max} VP', { max }),
  ].filter((line): line is string => Boolean(line))
}
