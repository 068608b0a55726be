import type { Side } from '@/battle/sides'
import { actingSide, isLinked } from '@/w40k/battle/engine/battle'
import type { BattleEngine } from '@/w40k/battle/engine/engine'
import type { BattleSession } from '@/w40k/battle/records'
import { missionOf, primaryBlocksAt, primaryInfo } from '@/w40k/battle/rules/cards/primaryMissions'
import {
  isScoringWindowAnswered,
  primaryBaseFor,
  primaryPointsInRound,
  primaryPointsLeftForRound,
  scoringWindowPoints,
} from '@/w40k/battle/rules/cards/primaryWindows'
import {
  cardTurnKey,
  commandEndQueue,
  endOfTurnQueue,
  OTHER_SIDE_CARD_PREFIX,
  PRIMARY_AT_COMMAND_KEY,
  PRIMARY_AT_TURN_END_KEY,
  type QueueSpot,
  queueSpots,
  turnEndPrompts,
} from '@/w40k/battle/rules/cards/scoringWindows'
import { roundSecondaries, type SecondaryRow } from '@/w40k/battle/rules/cards/secondaryRounds'
import { battlePositionOf, earlierPositions, positionIndex } from '@/w40k/battle/rules/positions'
import { rosterEdition } from '@/w40k/data/registry'
import { editionRules } from '@/w40k/lists/playRules'
import type { TrackerAutomation, TrackerFlowInputs, TrackerFlowState } from '../flow/flow'
import type { TrackerFlowStore } from '../flow/flowStore'
import type { TrackerSheet, TrackerSheetOf } from '../flow/sheets'
import { pointsOfCard } from './cardForm'
import type { DueScore } from './records'

// The scores that are due at the end of a Command phase and of a turn: one sheet after the other.

const isAhead = (now: BattleSession, before: BattleSession): boolean =>
  positionIndex(now, now.firstTurn) > positionIndex(before, before.firstTurn)

const turnOf = ({ round, activeTurn }: Pick<BattleSession, 'round' | 'activeTurn'>): string =>
  `${round}|${activeTurn}`

function dueScores(
  battle: BattleSession,
  window: DueScore['window'],
  spots: ReadonlyMap<string, QueueSpot>,
): DueScore[] {
  const { round, activeTurn: ended } = battle
  return [...spots].map(([key, spot]) => {
    const isPrimary = key === PRIMARY_AT_COMMAND_KEY || key === PRIMARY_AT_TURN_END_KEY
    const card = isPrimary ? undefined : key.replace(OTHER_SIDE_CARD_PREFIX, '')
    // The id must stay the same when the link to the other phone ends. Otherwise, this phone would ask for the same
    // score again.
    const id = [turnOf(battle), window, spot.side, card].join('|')
    return { id, round, spot, window, ended, card }
  })
}

/** False once the other rounds have used up the battle's limit, so that there is nothing left to enter. */
const hasPrimaryRoom = (battle: BattleSession, side: Side, window: DueScore['window']): boolean =>
  primaryPointsLeftForRound(battle, { round: battle.round, side, window }) > 0

function commandEndScores(battle: BattleSession): DueScore[] {
  const due = commandEndQueue(battle, isLinked(battle))
  if (!due) return []
  const { side } = due
  const queue = due.queue.filter(
    (key) => key !== PRIMARY_AT_COMMAND_KEY || hasPrimaryRoom(battle, side, 'command'),
  )
  return dueScores(battle, 'command', queueSpots(queue.map((key) => ({ key, side }))))
}

function turnEndScores(battle: BattleSession): DueScore[] {
  const { round } = battle
  const isPrimaryDue = (side: Side) => {
    if (!hasPrimaryRoom(battle, side, 'turn')) return false
    const mission = primaryInfo(missionOf(battle, side))
    if (mission) return primaryBlocksAt(mission, round, 'turn').length > 0
    // A mission without a scoring table gets one score for the whole round, so don't ask if there already is one.
    return (
      !primaryPointsInRound(battle, side, round) && round >= editionRules(rosterEdition(battle)).primaryFrom
    )
  }
  const prompts = turnEndPrompts(battle, isLinked(battle), isPrimaryDue)
  return dueScores(battle, 'turn', endOfTurnQueue(prompts, actingSide(battle)).spots)
}

/** A score is no longer due if its card has left the hand, or if the battle has gone back to before it fell due. */
function isStillDue(battle: BattleSession, { round, spot, window, ended, card }: DueScore): boolean {
  const moment = { round, activeTurn: ended, phase: window === 'turn' ? 'end' : window } as const
  if (positionIndex(moment, battle.firstTurn) > positionIndex(battle, battle.firstTurn)) return false
  const isHeld = ({ name, active }: SecondaryRow) => name === card && active !== false
  return card === undefined || roundSecondaries(battle, round, spot.side).some(isHeld)
}

/** Closes the open sheet if its score is no longer due: anything entered there would count for the wrong moment. */
function withoutLateSheet(flow: TrackerFlowState, battle: BattleSession): TrackerFlowState {
  const { sheet, dueScores } = flow
  const due = sheet && 'due' in sheet && dueScores.find(({ id }) => id === sheet.due)
  return due && !isStillDue(battle, due) ? { ...flow, sheet: null } : flow
}

/** Whether there is nothing left to ask: the player has entered the score, even as 0, or no more points can count. */
function isEntered(battle: BattleSession, { round, spot: { side }, window, ended, card }: DueScore): boolean {
  if (card !== undefined) {
    const at = { round, side, name: card }
    const ticks = battle.ticks?.[cardTurnKey(at, ended)]
    // Empty `ticks` are an answer too: no points. Other ticks without points are left over from a deleted score.
    return ticks !== undefined && (!Object.keys(ticks).length || pointsOfCard(battle, at) !== undefined)
  }
  const at = { round, side, window }
  return (
    isScoringWindowAnswered(battle, at) || primaryBaseFor(battle, at) >= primaryPointsLeftForRound(battle, at)
  )
}

/** Scores that this phone hasn't asked for, because the other phone moved the battle on. */
function missedScores(battle: BattleSession): DueScore[] {
  const { unaskedFrom, firstTurn, roomCode, linkRoomCode } = battle
  if (!unaskedFrom) return []
  const since = positionIndex(battle, firstTurn) - positionIndex(unaskedFrom, firstTurn)
  return earlierPositions(battlePositionOf(battle), firstTurn, since)
    .reverse()
    .flatMap((position) => {
      // The phones were linked when the battle was at this position, so treat them as linked, even if the link has
      // ended since.
      const then = { ...battle, ...position, roomCode: roomCode ?? linkRoomCode }
      if (position.phase === 'command') return commandEndScores(then)
      return position.phase === 'end' ? turnEndScores(then) : []
    })
    .filter(({ card }) => card === undefined || unaskedFrom.hand.includes(card))
}

/** Scores to ask for that aren't in the queue yet, for instance because the app was closed. */
function unansweredScores(
  { dueScores, putAway }: TrackerFlowState,
  { session }: TrackerFlowInputs,
): DueScore[] {
  const known = new Set([...dueScores, ...putAway].map(({ id }) => id))
  const due = [...missedScores(session), ...(session.phase === 'end' ? turnEndScores(session) : [])]
  return due.filter((score) => !known.has(score.id) && !isEntered(session, score))
}

/** Adds the unanswered scores to the queue. */
export function withUnansweredScores(flow: TrackerFlowState, scene: TrackerFlowInputs): TrackerFlowState {
  const due = unansweredScores(flow, scene)
  return due.length ? { ...flow, dueScores: [...flow.dueScores, ...due] } : flow
}

/** Queues the scores that must be asked for before the phase ends; null if the battle can move on at once. */
function askBeforeLeaving(flow: TrackerFlowState, scene: TrackerFlowInputs): TrackerFlowState | null {
  if (flow.leaving) return flow
  const { session } = scene
  const due = session.phase === 'command' ? commandEndScores(session) : unansweredScores(flow, scene)
  return due.length ? { ...flow, leaving: 'asked', dueScores: [...flow.dueScores, ...due] } : null
}

/** Moves the battle to the next phase, after asking for any scores that are still due in the current one. */
export function advanceAfterScoring(
  { change }: Pick<TrackerFlowStore, 'change'>,
  engine: Pick<BattleEngine, 'advancePhase'>,
) {
  let isFree = false
  change((flow, scene) => {
    const asked = scene && askBeforeLeaving(flow, scene)
    isFree = !asked
    return asked ?? flow
  })
  if (isFree) engine.advancePhase()
}

/** Cancels a pending phase change or end of the battle. Scores due by then are asked for at the next attempt. */
const withAdvanceCancelled = (flow: TrackerFlowState): TrackerFlowState =>
  flow.leaving || flow.endRun ? { ...flow, dueScores: [], leaving: null, endRun: null } : flow

export function undoLastAction(
  { change }: Pick<TrackerFlowStore, 'change'>,
  engine: Pick<BattleEngine, 'undoLast'>,
) {
  change(withAdvanceCancelled)
  engine.undoLast()
}

const isDueNow = (
  { round, activeTurn, phase }: BattleSession,
  { ended, window, ...due }: DueScore,
): boolean => due.round === round && ended === activeTurn && phase === (window === 'turn' ? 'end' : window)

/** Removes an answered score from the queue. Call this before closing the sheet, or the score counts as dismissed. */
export const withoutDueScore = (flow: TrackerFlowState, id: string | undefined): TrackerFlowState => ({
  ...flow,
  dueScores: flow.dueScores.filter((due) => due.id !== id),
})

/**
 * Restarts the queue after another browser window has changed the battle. Asks only for scores that are still
 * unanswered.
 */
const withBattleChangedElsewhere = (flow: TrackerFlowState, now: TrackerFlowInputs): TrackerFlowState => {
  const { sheet } = flow
  const isDue = sheet !== null && 'due' in sheet
  return withUnansweredScores({ ...flow, sheet: isDue ? null : sheet, dueScores: [], leaving: null }, now)
}

export const scoreQueueAutomation: TrackerAutomation = {
  opened: withUnansweredScores,
  moved(last, now, { session: before, engine: { readings } }) {
    const { session } = now
    if (now.engine.readings !== readings) return withBattleChangedElsewhere(last, now)
    const flow = withoutLateSheet(last, session)
    const waiting = flow.dueScores.filter((due) => isStillDue(session, due))
    const dueBefore = waiting.length < flow.dueScores.length ? waiting : flow.dueScores
    // Drop dismissed scores that have since been entered or whose card is gone. After an undo, the tracker asks for
    // them again.
    const putAway = flow.putAway.filter((due) => isStillDue(session, due) && !isEntered(session, due))
    const isSameTurn = turnOf(session) === turnOf(before)
    if (isSameTurn && session.phase === before.phase) return { ...flow, dueScores: dueBefore, putAway }

    const next: TrackerFlowState = { ...flow, dueScores: dueBefore, putAway, leaving: null }
    // The other phone can end its turn from any phase, so ask for every score that is still unanswered.
    if (!isSameTurn) return isAhead(session, before) ? withUnansweredScores(next, now) : next
    if (session.phase === 'end') {
      const due = turnEndScores(session)
      // Drop scores of this turn's Command phase that are still in the queue.
      const earlier = dueBefore.filter(
        ({ round, ended }) => turnOf({ round, activeTurn: ended }) !== turnOf(session),
      )
      return due.length ? { ...next, dueScores: [...earlier, ...due] } : next
    }
    return before.phase === 'command' && !flow.leaving
      ? { ...next, dueScores: [...dueBefore, ...commandEndScores(session)] }
      : next
  },
  closed(flow, sheet, { session }) {
    const due = 'due' in sheet && flow.dueScores.find(({ id }) => id === sheet.due)
    if (!due) return flow
    const next = withoutDueScore(flow, due.id)
    // If the player closes the sheet for the primary mission, don't move on to the next phase yet.
    if (due.card === undefined && isDueNow(session, due)) return withAdvanceCancelled(next)
    return { ...next, putAway: [...flow.putAway, due] }
  },
  act(flow, { session }) {
    if (flow.dueScores.length) return null
    if (session.unaskedFrom) return { flow, run: (engine) => engine.noteAsked() }
    return flow.leaving === 'asked'
      ? { flow: { ...flow, leaving: 'left' }, run: (engine) => engine.advancePhase() }
      : null
  },
  due({ dueScores: [next] }, { session }) {
    return next ? { sheet: sheetFor(session, next) } : null
  },
}

function sheetFor(battle: BattleSession, { id, round, spot, window, card }: DueScore): TrackerSheet {
  const { side } = spot
  if (card !== undefined) return { kind: 'card', side, name: card, round, due: id }
  const at = { round, side, window }
  // If the round already has one score for all its scoring windows, open the sheet that adjusts that score.
  return isScoringWindowAnswered(battle, at) && scoringWindowPoints(battle, at) === undefined
    ? { ...wholeRoundSheet(side, round, primaryPointsInRound(battle, side, round)), due: id }
    : { kind: 'primary', side, round, window, due: id }
}

/** The sheet on which all primary points of a round are entered or corrected. */
export const wholeRoundSheet = (side: Side, round: number, scored: number): TrackerSheetOf<'primary'> => ({
  kind: 'primary',
  side,
  round,
  window: 'all',
  adjust: scored > 0,
})
