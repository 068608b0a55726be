import { type Phrase, type PhraseValue, phrase, phraseN } from '@/i18n/phrase'
import { trk } from '@/i18n/tr'
import type { HH3Data, HH3Mission, HH3Reaction, HH3SecondaryKey } from '../data/records'
import type { HH3Roster } from '../lists/records'
import {
  applySuddenDeath,
  canDeclareCounterOffensive,
  declareCounterOffensive,
  missionOf,
  newMissionState,
  SECONDARIES,
  SUDDEN_DEATH_BONUS,
  scoreSecondary,
  scoreVictory,
  victoryPreview,
  withoutSecondary,
} from './missions'
import {
  declareReaction,
  newLedger,
  reactionAllotment,
  refundReaction,
  resetForPlayerTurn,
} from './reactions'
import {
  type BothSides,
  type HH3BattleSession,
  type HH3LogEntry,
  type HH3ReactionLedger,
  type HH3Side,
  type HH3Sortie,
  type HH3TurnState,
  type HH3UnitCondition,
  hh3LogLine,
  otherSide,
  playerTurnKey,
  sideOfUnit,
} from './records'
import { clearAutoStatuses } from './statuses'
import { advanceTurn, endNow, isInSubPhase, newTurnState, position, reactiveSide } from './turns'
import { battleUnits, extraReactionPoints } from './units'

// Everything that can happen in a battle, as functions from one state to the next. They also write the log.

type Change = (session: HH3BattleSession) => HH3BattleSession

export const logged =
  (said: Phrase, at?: string): Change =>
  (session) => ({ ...session, log: [...session.log, hh3LogLine(said, at)] })

const setSide = <T>(both: BothSides<T>, side: HH3Side, value: T): BothSides<T> =>
  side === 0 ? [value, both[1]] : [both[0], value]

const nameOfSide = ({ linkedRosters }: HH3BattleSession, side: HH3Side): PhraseValue =>
  linkedRosters?.[side].name ?? phrase(side === 0 ? 'Side one' : 'Side two')

/** The reaction points that a side gets for one player turn. */
export function reactionPointsPerTurn(data: HH3Data, session: HH3BattleSession, side: HH3Side): number {
  const force = session.linkedRosters?.[side]
  const extra = force ? extraReactionPoints(battleUnits(data, force, side), session) : 0
  return reactionAllotment(data.battle, session.pointsLimit, extra)
}

/* ---- Starting a battle ---- */

/** Removes the notes on units: they are for the player alone, and a battle doesn't show them. */
const withoutNotes = (force: HH3Roster): HH3Roster => ({
  ...force,
  detachments: force.detachments.map((detachment) => ({
    ...detachment,
    fills: detachment.fills.map(({ notes: _, ...fill }) => fill),
  })),
})

export const battleSize = ([one, two]: BothSides<HH3Roster>): number =>
  Math.max(one.pointsLimit, two.pointsLimit)

export function newSession(
  data: HH3Data,
  forces: BothSides<HH3Roster>,
  firstSide: HH3Side,
  mission: HH3Mission,
): HH3BattleSession {
  const [one, two] = forces
  const session: HH3BattleSession = {
    id: Date.now().toString(36),
    rosterIds: [one.id, two.id],
    pointsLimit: battleSize(forces),
    turn: newTurnState(firstSide),
    ledgers: [newLedger(0), newLedger(0)],
    conditions: {},
    mission: newMissionState(mission),
    log: [],
    linkedRosters: [withoutNotes(one), withoutNotes(two)],
  }
  const ledgers: BothSides<HH3ReactionLedger> = [
    newLedger(reactionPointsPerTurn(data, session, 0)),
    newLedger(reactionPointsPerTurn(data, session, 1)),
  ]
  const begins = phrase('Battle begins: {name} against {name2}, fighting {name3}.', {
    name: one.name,
    name2: two.name,
    name3: { tg: mission.name },
  })
  return logged(begins)({ ...session, ledgers })
}

/** Whether anything has happened since the battle was set up. */
export const hasBegun = ({ turn, log }: HH3BattleSession): boolean =>
  log.length > 1 || turn.step > 0 || turn.activeSide !== turn.firstSide || turn.battleTurn > 1

/* ---- The turn ---- */

/** Clears the statuses that end by themselves when the Statuses sub-phase begins. */
function clearStatuses(session: HH3BattleSession): HH3BattleSession {
  const entries = Object.entries(session.conditions)
  const cleared = entries.map(([key, condition]) => [key, clearAutoStatuses(condition)] as const)
  const count = cleared.filter(([, condition], at) => condition !== entries[at]![1]).length
  if (!count) return session
  return logged(
    phraseN(
      count,
      'Disgraced clears by itself from {n} unit, no check.',
      'Disgraced clears by itself from {n} units, no check.',
      { n: count },
    ),
  )({ ...session, conditions: Object.fromEntries(cleared) })
}

const BATTLE_ENDS = phrase('The battle ends.')

export const advance =
  (data: HH3Data): Change =>
  (session) => {
    const { state: turn, playerTurnEnded, battleTurnEnded } = advanceTurn(session.turn)
    if (turn === session.turn) return session
    const next = { ...session, turn }
    if (turn.over) return logged(BATTLE_ENDS)(next)
    if (!playerTurnEnded) return isInSubPhase(position(turn), 'end', 'statuses') ? clearStatuses(next) : next
    const side = reactiveSide(turn)
    const ledger = resetForPlayerTurn(session.ledgers[side], reactionPointsPerTurn(data, session, side))
    return logged(
      battleTurnEnded
        ? phrase('Battle Turn {battleTurn} begins.', { battleTurn: turn.battleTurn })
        : phrase('The player turn passes.'),
    )({ ...next, ledgers: setSide(session.ledgers, side, ledger) })
  }

/** Ends the battle with its present score, because time is up or a player gives in. */
export const endEarly: Change = (session) =>
  session.turn.over ? session : logged(BATTLE_ENDS)({ ...session, turn: endNow(session.turn) })

/* ---- Reactions ---- */

/**
 * Changes the ledger of the unit's side, which may no longer be the side that reacts: another phone may have begun the
 * next player turn.
 */
const withLedgerOf = (
  unit: string,
  session: HH3BattleSession,
  change: (ledger: HH3ReactionLedger) => HH3ReactionLedger,
): HH3BattleSession => {
  const side = sideOfUnit(unit)
  return { ...session, ledgers: setSide(session.ledgers, side, change(session.ledgers[side])) }
}

/** Declares a reaction without checking whether it is allowed: call `refusalFor` first. */
export const declare =
  (reaction: HH3Reaction, key: string, unitLabel: PhraseValue): Change =>
  (session) =>
    logged(
      phraseN(
        reaction.cost,
        '{name} declared with {unitLabel} ({n} point).',
        '{name} declared with {unitLabel} ({n} points).',
        { name: { tg: reaction.name }, unitLabel, n: reaction.cost },
      ),
    )(withLedgerOf(key, session, (ledger) => declareReaction(ledger, reaction, key)))

export const refund =
  (reaction: HH3Reaction, key: string, unitLabel: PhraseValue): Change =>
  (session) => {
    const refunded = withLedgerOf(key, session, (ledger) => refundReaction(ledger, reaction, key))
    const isPaidBack = refunded.ledgers.some((ledger, side) => ledger !== session.ledgers[side])
    return logged(
      phrase(
        isPaidBack
          ? "{unitLabel}'s {name} failed its Manifestation Check; the point returns."
          : "{unitLabel}'s {name} failed its Manifestation Check.",
        { unitLabel, name: { tg: reaction.name } },
      ),
    )(refunded)
  }

/* ---- Units ---- */

export const setCondition =
  (key: string, condition: HH3UnitCondition): Change =>
  (session) => ({ ...session, conditions: { ...session.conditions, [key]: condition } })

export const setSortie =
  (key: string, sortie: HH3Sortie): Change =>
  (session) => ({ ...session, sorties: { ...session.sorties, [key]: sortie } })

/** Marks that the unit can't manifest another power in this player turn. */
export const markPsychicUsed =
  (key: string): Change =>
  (session) => ({ ...session, psychicUsed: { ...session.psychicUsed, [key]: playerTurnKeyOf(session) } })

/** The key of the player turn that is being played. */
export const playerTurnKeyOf = ({ turn }: Pick<HH3BattleSession, 'turn'>): string =>
  playerTurnKey(turn.battleTurn, turn.activeSide)

/* ---- The mission ---- */

export const setMarkerControl =
  (marker: string, side: HH3Side | null): Change =>
  (session) => ({
    ...session,
    mission: { ...session.mission, control: { ...session.mission.control, [marker]: side } },
  })

export const isScored = ({ lastScored, scored }: HH3BattleSession, stamp: string): boolean =>
  lastScored === stamp || (scored !== undefined && Object.hasOwn(scored, stamp))

/** Whether a side has yet to score its objectives in this battle turn. */
const isYetToScore = (session: HH3BattleSession, side: HH3Side): boolean => {
  const { battleTurn, activeSide, firstSide, over } = session.turn
  const isPast = activeSide !== side && activeSide !== firstSide
  return !over && !isPast && !isScored(session, playerTurnKey(battleTurn, side))
}

/** A Counter Offensive doubles what a side scores afterwards, so it needs something left to score. */
export const mayDeclareCounterOffensive = (session: HH3BattleSession, side: HH3Side): boolean =>
  isYetToScore(session, side) && canDeclareCounterOffensive(session.mission, side, session.turn)

/**
 * The points that the acting side would miss by ending its turn now, without scoring the objectives that it holds. 0
 * before the last sub-phase.
 */
export function pointsMissedIfTurnEnds(data: HH3Data, session: HH3BattleSession): number {
  const { turn, mission } = session
  const isLast = !turn.over && isInSubPhase(position(turn), 'end', 'victory')
  if (!isLast || !missionOf(data, mission) || isScored(session, playerTurnKeyOf(session))) return 0
  return victoryPreview(mission, turn.activeSide, turn).total
}

/** Keeps the translation of a line that only older logs have. */
trk('{scored} VP scored ({vp} : {vp2}).')

/**
 * Scores the held objectives, once per player turn. `passed`: the turn to score, if the other phone has already ended
 * it.
 */
export const scoreObjectives =
  (data: HH3Data, passed?: HH3TurnState): Change =>
  (session) => {
    const record = missionOf(data, session.mission)
    const turn = passed ?? session.turn
    const stamp = playerTurnKeyOf({ turn })
    if (!record || isScored(session, stamp)) return session
    const { state, scored } = scoreVictory(session.mission, record, turn.activeSide, turn)
    if (!scored) return session
    const [vp, vp2] = state.vp
    const label = nameOfSide(session, turn.activeSide)
    const line = phrase('{label} scores {scored} VP ({vp} : {vp2}).', { label, scored, vp, vp2 })
    return logged(line)({
      ...session,
      mission: state,
      lastScored: stamp,
      scored: { ...session.scored, [stamp]: true },
    })
  }

const nameOfSecondary = (key: HH3SecondaryKey): PhraseValue =>
  SECONDARIES.find((secondary) => secondary.key === key)!.label

export const scoreSecondaryObjective =
  (data: HH3Data, side: HH3Side, key: HH3SecondaryKey, label: string): Change =>
  (session) => {
    const record = missionOf(data, session.mission)
    if (!record) return session
    const { battleTurn, over } = session.turn
    const { state, scored } = scoreSecondary(session.mission, record, side, key, {
      battleTurn,
      battleOver: over,
    })
    if (!scored) return session
    const [vp, vp2] = state.vp
    const name = nameOfSecondary(key)
    const line = phrase('{label} scores {scored} VP for {name} ({vp} : {vp2}).', {
      label,
      scored,
      name,
      vp,
      vp2,
    })
    return logged(line)({ ...session, mission: state })
  }

/** Removes a secondary objective that was scored for the wrong side, or by mistake. */
export const takeBackSecondary =
  (data: HH3Data, side: HH3Side, key: HH3SecondaryKey, label: string): Change =>
  (session) => {
    const record = missionOf(data, session.mission)
    if (!record || !session.mission.secondaries[side].includes(key)) return session
    const { state, lost } = withoutSecondary(session.mission, record, side, key)
    const [vp, vp2] = state.vp
    const name = nameOfSecondary(key)
    const line = phrase('{label} gives back {lost} VP for {name} ({vp} : {vp2}).', {
      label,
      lost,
      name,
      vp,
      vp2,
    })
    return logged(line)({ ...session, mission: state })
  }

const CORRECTED = trk('{label} has {points} VP by the book ({vp} : {vp2}).')

/**
 * The log as players read it: if a side's points are corrected several times in a row, only the last correction is
 * listed.
 */
export const withoutRepeatedCorrections = (log: readonly HH3LogEntry[]): HH3LogEntry[] =>
  log.filter(({ said }, at) => {
    const next = log[at + 1]?.said
    return said?.key !== CORRECTED || next?.key !== CORRECTED || next.vars?.label !== said.vars?.label
  })

/** Corrects a side's points if the player's rulebook has other values than the app. */
export const correctVictoryPoints =
  (side: HH3Side, by: number, label: string): Change =>
  (session) => {
    const { mission } = session
    const points = Math.max(0, mission.vp[side] + by)
    if (points === mission.vp[side]) return session
    const [vp, vp2] = setSide(mission.vp, side, points)
    return logged({ key: CORRECTED, vars: { label, points, vp, vp2 } })({
      ...session,
      mission: { ...mission, vp: [vp, vp2] },
    })
  }

export const counterOffensive =
  (side: HH3Side, label: string): Change =>
  (session) =>
    logged(phrase('{label} declares a Counter Offensive.', { label }))({
      ...session,
      mission: declareCounterOffensive(session.mission, side),
    })

/** Ends the battle, since a side has nothing left on the table. */
export const suddenDeath =
  (tabled: HH3Side | 'both'): Change =>
  (session) => {
    if (session.mission.suddenDeath || session.turn.over) return session
    const survivor = tabled === 'both' ? null : otherSide(tabled)
    const mission = applySuddenDeath(session.mission, survivor)
    const [vp, vp2] = mission.vp
    const nameOf = (side: HH3Side) => nameOfSide(session, side)
    const line =
      survivor === null
        ? phrase('Sudden Death: neither side has models on the battlefield. The battle ends.')
        : phrase(
            'Sudden Death: {v} has no models on the battlefield. The battle ends and {v2} banks {SUDDEN_DEATH_BONUS} bonus VP ({vp} : {vp2}).',
            { v: nameOf(otherSide(survivor)), v2: nameOf(survivor), SUDDEN_DEATH_BONUS, vp, vp2 },
          )
    return logged(line)({ ...session, mission, turn: endNow(session.turn) })
  }
