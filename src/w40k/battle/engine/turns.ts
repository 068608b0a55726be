/*
 * Works out the patches that take a battle to its next phase or turn, or to another position that
 * the player picks. Stepping past the last phase opens the next turn, which brings command points
 * and cards if it is reached for the first time. The furthest position is stored apart from the
 * current one, so going back and forward again gives nothing twice. A move that isn't allowed
 * yields undefined.
 */
import type { Side } from '@/battle/sides'
import { type Phrase, phrase, sayEnglish } from '@/i18n/phrase'
import { nextPhase, type PhaseId } from '@/w40k/data/phases'
import type { BattlePosition, SessionPatch } from '../records'
import { dealTurnCards } from '../rules/cards/secondaryDeck'
import { pushCp } from '../rules/ledger'
import {
  battlePositionOf,
  earlierPositions,
  furthestPositionPatch,
  highWaterOf,
  isBeyondFurthestPosition,
  LAST_ROUND,
  positionIndex,
  stepBack,
  turnAfter,
} from '../rules/positions'
import { positionPhrase } from '../rules/rows/phaseTexts'
import { asUnlinked, type Battle, type BattleChange, isLinked, ledgerPatch } from './battle'
import { ledgerWithTurnCp } from './commandPhase'

// Moves a battle through its phases, turns and rounds.

const isLastTurn = ({ session }: Battle): boolean =>
  session.round >= LAST_ROUND && session.activeTurn !== session.firstTurn

const atLastPhase = ({ session }: Battle): boolean => session.phase === 'end'

/**
 * A linked phone can advance only its own turns, and the opponent's once their phone has been gone for long. Nobody can
 * advance while the other player is being asked about a new turn order.
 */
const canAdvance = ({ session, link }: Battle): boolean => {
  const asked = link.outgoingRequest?.setup?.firstTurn
  // A request that names the current first turn asks for no new order, so it blocks nothing.
  if (asked && asked !== session.firstTurn) return false
  return !isLinked(session) || session.activeTurn === 'me' || link.handBack
}

function nextTurn(battle: Battle): SessionPatch {
  const { session } = battle
  const target = turnAfter(session, session.firstTurn)
  // A turn that was reached before gives no command points or cards again.
  if (!isBeyondFurthestPosition(session, target)) return { ...target, dismissedTriggers: [] }
  // On a linked phone, the opponent's card entries come from their own phone and replace those
  // stored here, so only this player's turns deal cards.
  const deals = !isLinked(session) || target.activeTurn === 'me'
  const unlinked = asUnlinked(battle)
  return {
    ...target,
    ...furthestPositionPatch(target),
    dismissedTriggers: [],
    ...ledgerPatch(unlinked, ledgerWithTurnCp(unlinked, target)),
    ...(deals && dealTurnCards(session, target.activeTurn, target.round)),
  }
}

function advancePhase(battle: Battle): BattleChange {
  const { session } = battle
  if (!canAdvance(battle)) return undefined
  const phase = nextPhase(session.phase)
  // Without a next phase the turn is over. After the second player's turn of the last round there
  // is none to open, so the battle stays where it is.
  if (!phase) return isLastTurn(battle) ? undefined : nextTurn(battle)
  // The furthest position may only move forward. After going back from fight to command, for
  // example, the next advance changes the phase but leaves the furthest position at fight.
  const target = { ...battlePositionOf(session), phase }
  return {
    phase,
    dismissedTriggers: [],
    ...(isBeyondFurthestPosition(session, target) && furthestPositionPatch(target)),
  }
}

const endTurn = (battle: Battle): BattleChange =>
  canAdvance(battle) && !isLastTurn(battle) ? nextTurn(battle) : undefined

/**
 * Within the current turn, the player can go back, and forward again as far as the battle has
 * been. If a later turn has already been reached, that covers all other phases of this one.
 */
const canReach = ({ session, link }: Battle, phase: PhaseId): boolean =>
  !link.outgoingRequest &&
  phase !== session.phase &&
  !isBeyondFurthestPosition(session, { ...battlePositionOf(session), phase })

/**
 * Moves the battle to another round, turn or phase, and logs this. Scores, cards and command points stay as they are.
 */
export function moveTo(
  { session }: Battle,
  target: BattlePosition,
  note: Phrase,
  side: Side = isLinked(session) ? 'me' : session.activeTurn,
): SessionPatch {
  // A delta of 0 logs the move without changing a total. The entry belongs to the round moved to,
  // not the one being left.
  const cpLog = pushCp(session.cpLog, {
    side,
    delta: 0,
    reason: sayEnglish(note),
    kind: 'change',
    round: target.round,
    said: note,
  })
  // The current position changes but the furthest one is kept. Without it, replaying the turns
  // after a step back would give their points and cards again.
  return {
    ...battlePositionOf(target),
    cpLog,
    dismissedTriggers: [],
    ...furthestPositionPatch(highWaterOf(session)),
  }
}

/** The move to another phase of this turn; undefined if it isn't possible. */
export function phaseChangeTo(battle: Battle, phase: PhaseId) {
  const { session } = battle
  if (!canReach(battle, phase)) return undefined
  const target = { ...battlePositionOf(session), phase }
  // Both positions are in the same turn, so the order of the phases decides. They can't be equal,
  // since `canReach` has ruled that out.
  const isBack = positionIndex(target, session.firstTurn) < positionIndex(session, session.firstTurn)
  return { target, isBack }
}

export const phaseChangeNote = (isBack: boolean, target: Phrase): Phrase =>
  isBack ? phrase('Went back to {target}', { target }) : phrase('Went on to {target}', { target })

function goToPhase(battle: Battle, phase: PhaseId): BattleChange {
  const move = phaseChangeTo(battle, phase)
  if (!move) return undefined
  const { target, isBack } = move
  const place = positionPhrase(target, target.activeTurn === 'me', battle.session.opponentName)
  return moveTo(battle, target, phaseChangeNote(isBack, place))
}

// ---- Rows that the player has dismissed for the current phase ----

const rowKey = ({ session: { round, activeTurn, phase } }: Battle, id: string) =>
  [round, activeTurn, phase, id].join('-')

/**
 * The keys hold the position, such as `2-me-shooting-army:waaagh`, so a row dismissed in one phase
 * still shows in the next. Without ids, the existing array is passed on and nothing changes.
 */
const dismissTriggers = (battle: Battle, ids: readonly string[]): BattleChange => ({
  dismissedTriggers: ids.length
    ? [...battle.session.dismissedTriggers, ...ids.map((id) => rowKey(battle, id))]
    : battle.session.dismissedTriggers,
})

export const turnOperations = {
  advancePhase,
  endTurn,
  goToPhase,
  dismissTriggers,
  dismissTrigger: (battle: Battle, id: string): BattleChange => dismissTriggers(battle, [id]),
}

/**
 * True while the round still has its second turn to come, which is what `midRound` reports.
 */
const isFirstTurnOfRound = ({ session }: Battle): boolean => session.activeTurn === session.firstTurn

export const turnQueries = {
  isLastTurn,
  atLastPhase,
  canAdvance,
  midRound: isFirstTurnOfRound,
  roundStart: (battle: Battle): boolean => battle.session.phase === 'command' && isFirstTurnOfRound(battle),
  phaseReachable: (battle: Battle) => (phase: PhaseId) => canReach(battle, phase),
  previousPosition: ({ session }: Battle) => stepBack(battlePositionOf(session), session.firstTurn),
  earlierPositions: ({ session }: Battle) => earlierPositions(battlePositionOf(session), session.firstTurn),
  dismissedHere: (battle: Battle) => {
    // Built once per query, so the returned function can check many rows without searching the
    // array each time.
    const dismissed = new Set(battle.session.dismissedTriggers)
    return (id: string): boolean => dismissed.has(rowKey(battle, id))
  },
}
