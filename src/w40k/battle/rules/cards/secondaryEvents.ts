import { withFields } from '@/basics/fields'
import type { Side } from '@/battle/sides'
import { trk } from '@/i18n/tr'
import type { BattleSession, SecondaryEvent } from '../../records'
import { hasMissionCards, missionLimits } from '../formats/gameTypes'

/** Name of the event that holds secondary points scored without a card. There is one for each side and round. */
export const FREE_SECONDARY = trk('Secondary Points')

export const isFreeSecondary = (name: string): boolean => name === FREE_SECONDARY

export const isActiveCard = ({ roundScored, discarded }: SecondaryEvent): boolean =>
  roundScored === undefined && !discarded

/** The events with one of them changed. */
export const withEventChanged = (
  events: readonly SecondaryEvent[],
  changed: SecondaryEvent,
  fields: Partial<SecondaryEvent>,
): SecondaryEvent[] => events.map((event) => (event === changed ? withFields(event, fields) : event))

/** Older events don't store the round of their discard, so the round of the draw is used. */
export const roundOfDiscard = ({
  discarded,
  roundDiscarded,
  roundDrawn,
}: SecondaryEvent): number | undefined => (discarded ? (roundDiscarded ?? roundDrawn) : undefined)

const counted = (events: readonly SecondaryEvent[], side: Side) =>
  events.filter((event) => event.side === side && event.roundScored !== undefined && !event.discarded)

const pointsOf = (events: readonly SecondaryEvent[]) =>
  events.reduce((sum, { points = 0 }) => sum + points, 0)

/** The side's secondary points, up to the battle's limit. */
export const secondaryTotal = (
  battle: Pick<BattleSession, 'edition' | 'secondaryEvents'>,
  side: Side,
): number => Math.min(missionLimits(battle).secondary, pointsOf(counted(battle.secondaryEvents, side)))

/**
 * The events as shown in the log and on the score sheet. Without mission cards, players can enter more points than the
 * battle's limit allows, since the surplus may count once an earlier round is corrected. It is cut off here.
 */
export function loggedSecondaryEvents(
  battle: Pick<BattleSession, 'edition' | 'secondaryEvents'>,
): SecondaryEvent[] {
  const { secondaryEvents: events } = battle
  if (hasMissionCards(battle)) return events
  const most = missionLimits(battle).secondary
  return events.map((event) => {
    const { side, roundScored = 0, points = 0 } = event
    const earlier = counted(events, side).filter((other) => (other.roundScored ?? 0) < roundScored)
    const left = Math.max(0, most - pointsOf(earlier))
    return points > left ? { ...event, points: left } : event
  })
}

export const secondaryPointsInRound = (
  events: readonly SecondaryEvent[],
  side: Side,
  round: number,
): number => pointsOf(counted(events, side).filter(({ roundScored }) => roundScored === round))

/** Points that the side scored in a round with all cards but one. */
export const otherCardPointsInRound = (
  events: readonly SecondaryEvent[],
  side: Side,
  round: number,
  card: string,
): number =>
  pointsOf(counted(events, side).filter(({ roundScored, name }) => roundScored === round && name !== card))

/** Points that the side scored in the battle, without those of one card in one round. */
export const otherSecondaryPoints = (
  events: readonly SecondaryEvent[],
  side: Side,
  round: number,
  card: string,
): number =>
  pointsOf(counted(events, side).filter(({ roundScored, name }) => roundScored !== round || name !== card))

/** Points from one card in all rounds but one. */
export const cardPointsInOtherRounds = (
  events: readonly SecondaryEvent[],
  side: Side,
  round: number,
  card: string,
): number =>
  pointsOf(counted(events, side).filter(({ roundScored, name }) => roundScored !== round && name === card))

/** Points scored without a card in the round, as the log shows them. */
export const freePointsIn = (battle: BattleSession, side: Side, round = battle.round): number =>
  loggedSecondaryEvents(battle).find(
    (event) => event.side === side && isFreeSecondary(event.name) && event.roundScored === round,
  )?.points ?? 0

/** How many cards the side drew in a round. */
export const drawnInRound = (battle: BattleSession, side: Side, round = battle.round): number =>
  drawnCards(battle, side, round).length

export const drawnCards = (battle: BattleSession, side: Side, round = battle.round): SecondaryEvent[] =>
  battle.secondaryEvents.filter(
    (event) => event.side === side && event.roundDrawn === round && !isFreeSecondary(event.name),
  )
