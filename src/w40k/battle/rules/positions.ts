import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { PHASE_IDS, prevPhase } from '@/w40k/data/phases'
import type { BattlePosition, BattleSession, SessionPatch } from '../records'

export const LAST_ROUND = 5
const TURNS = 2
const EARLIER_AT_MOST = 200

/** Index of a position in the battle, for comparing positions. */
export function positionIndex({ round, activeTurn, phase }: BattlePosition, firstTurn: Side): number {
  const turn = (round - 1) * TURNS + (activeTurn === firstTurn ? 0 : 1)
  return turn * PHASE_IDS.length + Math.max(0, PHASE_IDS.indexOf(phase))
}

export const battlePositionOf = ({ round, activeTurn, phase }: BattlePosition): BattlePosition => ({
  round,
  activeTurn,
  phase,
})

/** The furthest position that the battle has reached. */
export const highWaterOf = (session: BattleSession): BattlePosition => ({
  round: session.maxRound ?? session.round,
  activeTurn: session.maxTurn ?? session.activeTurn,
  phase: session.maxPhase ?? session.phase,
})

export const furthestPositionPatch = ({ round, activeTurn, phase }: BattlePosition): SessionPatch => ({
  maxRound: round,
  maxTurn: activeTurn,
  maxPhase: phase,
})

export const isBeyondFurthestPosition = (session: BattleSession, position: BattlePosition): boolean =>
  positionIndex(position, session.firstTurn) > positionIndex(highWaterOf(session), session.firstTurn)

/** The start of the next turn. */
export const turnAfter = ({ round, activeTurn }: BattlePosition, firstTurn: Side): BattlePosition => ({
  round: activeTurn === firstTurn ? round : round + 1,
  activeTurn: flip(activeTurn),
  phase: 'command',
})

/** One phase back; null at the start of the battle. */
export function stepBack(position: BattlePosition, firstTurn: Side): BattlePosition | null {
  const { round, activeTurn, phase } = position
  const before = prevPhase(phase)
  if (before) return { ...position, phase: before }
  if (activeTurn !== firstTurn) return { round, activeTurn: firstTurn, phase: 'end' }
  return round <= 1 ? null : { round: round - 1, activeTurn: flip(firstTurn), phase: 'end' }
}

/** The phases before `position`, each with its round and turn, the latest first. */
export function earlierPositions(
  position: BattlePosition,
  firstTurn: Side,
  limit = EARLIER_AT_MOST,
): BattlePosition[] {
  const earlier: BattlePosition[] = []
  let at = stepBack(position, firstTurn)
  while (at && earlier.length < limit) {
    earlier.push(at)
    at = stepBack(at, firstTurn)
  }
  return earlier
}
