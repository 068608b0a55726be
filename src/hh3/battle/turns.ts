/*
 * Lays out a player turn as one flat sequence of sub-phases and moves a turn state through it. The
 * nested phase table is flattened once, and a turn state stores its place as an index into the
 * result, beside the active side and the battle turn. Advancing raises the index, then hands over
 * to the other side, then starts the next battle turn or ends the battle. Turn states are never
 * changed in place: a step gives a new object, and a finished battle gives back the same one.
 */
import { trk } from '@/i18n/tr'
import type { HH3Window } from '../data/records'
import { type HH3Side, type HH3TurnState, otherSide } from './records'

interface SubPhase {
  /**
   * Unique only within its phase: both the start and the end phase have an `effects`, so a lookup
   * needs the phase id too.
   */
  id: string
  name: string
}

/** The phases of every player turn, in their order. */
export const HH3_PHASES: readonly {
  id: string
  name: string
  short: string
  subPhases: readonly SubPhase[]
}[] = [
  {
    id: 'start',
    name: trk('Start Phase'),
    // Not "Start": that is the verb on a button, and this noun needs a translation of its own.
    short: trk('START'),
    subPhases: [{ id: 'effects', name: trk('Effects') }],
  },
  {
    id: 'movement',
    name: trk('Movement Phase'),
    short: trk('Movement'),
    subPhases: [
      { id: 'reserves', name: trk('Reserves') },
      { id: 'move', name: trk('Move') },
      { id: 'rout', name: trk('Rout') },
    ],
  },
  {
    id: 'shooting',
    name: trk('Shooting Phase'),
    short: trk('Shooting'),
    subPhases: [
      { id: 'attack', name: trk('Attack') },
      { id: 'morale', name: trk('Morale') },
    ],
  },
  {
    id: 'assault',
    name: trk('Assault Phase'),
    short: trk('Assault'),
    subPhases: [
      { id: 'charge', name: trk('Charge') },
      { id: 'challenge', name: trk('Challenge') },
      { id: 'fight', name: trk('Fight') },
      { id: 'resolution', name: trk('Resolution') },
    ],
  },
  {
    id: 'end',
    name: trk('End Phase'),
    short: trk('End'),
    subPhases: [
      { id: 'effects', name: trk('Effects') },
      { id: 'statuses', name: trk('Statuses') },
      { id: 'victory', name: trk('Victory') },
    ],
  },
]

export interface HH3SequenceStep extends HH3Window {
  phaseName: string
  subPhaseName: string
}

/**
 * Gives 13 steps, 0 to 12; Rout in the Movement Phase, for example, is step 3. Adding or
 * reordering sub-phases changes what an existing `step` number points to.
 */
export const HH3_SEQUENCE: readonly HH3SequenceStep[] = HH3_PHASES.flatMap((phase) =>
  phase.subPhases.map((subPhase) => ({
    phase: phase.id,
    phaseName: phase.name,
    subPhase: subPhase.id,
    subPhaseName: subPhase.name,
  })),
)

/** Before the first turn, when the armies are set up. */
export const DEPLOYMENT_SUB_PHASE: HH3Window = { phase: 'setup', subPhase: 'deploy' }

export const isInSubPhase = (place: HH3Window, phase: string, subPhase: string): boolean =>
  place.phase === phase && place.subPhase === subPhase

/**
 * Gives -1 for a place outside the player turn, such as `DEPLOYMENT_SUB_PHASE`.
 */
export const sequenceIndex = (phase: string, subPhase: string): number =>
  HH3_SEQUENCE.findIndex((step) => isInSubPhase(step, phase, subPhase))

/**
 * `any` is a wildcard in `window` only, not in `place`.
 */
export const windowMatches = (window: HH3Window, place: HH3Window): boolean =>
  (window.phase === 'any' || window.phase === place.phase) &&
  (window.subPhase === 'any' || window.subPhase === place.subPhase)

export const newTurnState = (firstSide: HH3Side = 0, totalTurns = 4): HH3TurnState => ({
  battleTurn: 1,
  totalTurns,
  firstSide,
  activeSide: firstSide,
  step: 0,
  over: false,
})

/**
 * Needs a `step` within the sequence, which `newTurnState` and `advanceTurn` keep to.
 */
export const position = (turn: HH3TurnState): HH3SequenceStep => HH3_SEQUENCE[turn.step]!

export const reactiveSide = (turn: HH3TurnState): HH3Side => otherSide(turn.activeSide)

export interface AdvanceTurnResult {
  state: HH3TurnState
  playerTurnEnded: boolean
  battleTurnEnded: boolean
}

/** The next sub-phase; after the last one the other player's turn, the next battle turn, or the end. */
export function advanceTurn(turn: HH3TurnState): AdvanceTurnResult {
  if (turn.over) return { state: turn, playerTurnEnded: false, battleTurnEnded: false }
  if (turn.step + 1 < HH3_SEQUENCE.length) {
    return { state: { ...turn, step: turn.step + 1 }, playerTurnEnded: false, battleTurnEnded: false }
  }
  if (turn.activeSide === turn.firstSide) {
    const state = { ...turn, activeSide: otherSide(turn.firstSide), step: 0 }
    return { state, playerTurnEnded: true, battleTurnEnded: false }
  }
  // With 4 turns in total, the second side's last step in battle turn 4 sets `over` but leaves
  // `step` at 12 and the side as it is. `isLastStep` relies on that to recognise a battle played
  // to its end.
  const state =
    turn.battleTurn >= turn.totalTurns
      ? { ...turn, over: true }
      : { ...turn, battleTurn: turn.battleTurn + 1, activeSide: turn.firstSide, step: 0 }
  return { state, playerTurnEnded: true, battleTurnEnded: true }
}

const isLastStep = ({ battleTurn, totalTurns, activeSide, firstSide, step }: HH3TurnState): boolean =>
  battleTurn >= totalTurns && activeSide !== firstSide && step + 1 >= HH3_SEQUENCE.length

/** Whether the battle is over although it hasn't been played to its last sub-phase. */
export const endedEarly = (turn: HH3TurnState): boolean => turn.over && !isLastStep(turn)

/**
 * Keeps the position, so `endedEarly` can tell where the battle stopped.
 */
export const endNow = (turn: HH3TurnState): HH3TurnState => (turn.over ? turn : { ...turn, over: true })
