import { flip } from '@/battle/sides'
import { phrase, sayEnglish } from '@/i18n/phrase'
import type { Battle } from '../engine/battle'
import type { BattleChangeRequest, Verdict } from '../engine/link'
import type { LinkOutcome } from '../engine/proposals'
import { setupPatch, turnOrderEditable } from '../engine/setupChange'
import { moveTo } from '../engine/turns'
import type { SessionPatch } from '../records'
import { furthestPositionPatch, highWaterOf, positionIndex } from '../rules/positions'
import { positionPhrase } from '../rules/rows/phaseTexts'
import { applySessionPatch } from '../rules/sessionPatch'
import { catchUpPatch, isSameTurn } from './adopt'
import { setupFromWire } from './setupWire'

// Answers to the other player's requests.

/** The requested first turn, from this phone's point of view; undefined if this phone can no longer apply it. */
function newFirstTurn({ session }: Battle, { setup }: BattleChangeRequest) {
  const asked = setup?.firstTurn && flip(setup.firstTurn)
  return asked && (asked === session.firstTurn || turnOrderEditable(session)) ? asked : undefined
}

export function verdictOn(battle: Battle, request: BattleChangeRequest, approved: boolean): Verdict {
  const follows = approved && newFirstTurn(battle, request) !== undefined
  return { id: request.id, approved, ...(follows && { firstTurn: request.setup?.firstTurn }) }
}

/** The changes that an approved request makes on this phone. */
export function requestOutcome(battle: Battle, request: BattleChangeRequest): LinkOutcome {
  const { session } = battle
  const { position, from, said, title } = request
  if (position) {
    const target = { ...position, activeTurn: flip(position.activeTurn) }
    const place = positionPhrase(target, target.activeTurn === 'me', session.opponentName)
    const isBack = positionIndex(target, session.firstTurn) < positionIndex(session, session.firstTurn)
    const note = isBack
      ? phrase('{from} went back to {target}', { from, target: place })
      : phrase('Went on to {target}', { target: place })
    // If this phone is behind the requested phase, first add what it has missed, such as the command points of a new
    // turn.
    const opened = catchUpPatch(battle, target)
    const there = { ...battle, session: applySessionPatch(session, opened) }
    // Log the move as the opponent's: the entry from their phone then replaces this one.
    return { patch: { ...opened, ...moveTo(there, target, note, 'opponent') } }
  }
  const note = { side: 'opponent', reason: said ? sayEnglish(said.title) : title, said: said?.title } as const
  const change = {
    patch: setupFromWire(session, request.setup ?? {}),
    list: battle.roster,
    firstTurn: newFirstTurn(battle, request),
  }
  return { patch: setupPatch(battle, change, note) }
}

/**
 * Applies an approved phase change again. The other phone missed the answer, so its state may have undone the change.
 */
export function approvedPositionPatch({ session }: Battle, { position }: BattleChangeRequest): SessionPatch {
  const target = position && { ...position, activeTurn: flip(position.activeTurn) }
  // Change nothing if the requested turn is already over on this phone: the other phone then finishes that turn alone.
  return target && isSameTurn(target, session)
    ? { ...target, ...furthestPositionPatch(highWaterOf(session)) }
    : {}
}
