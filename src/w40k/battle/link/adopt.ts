import { isSameJson, withFields } from '@/basics/fields'
import type { Side } from '@/battle/sides'
import { flip } from '@/battle/sides'
import { isManualTracking } from '@/prefs/trackingMode'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { markToken, type UnitMark } from '@/w40k/lists/unitMarks'
import { type Battle, ledgerPatch } from '../engine/battle'
import { ledgerWithTurnCp } from '../engine/commandPhase'
import { destroyedRows } from '../engine/losses'
import { correctFirstTurn } from '../engine/opening'
import { missionsPatch } from '../engine/setupChange'
import type {
  ArmyChoicePick,
  BattlePosition,
  BattleRecord,
  BattleSession,
  CpLogEntry,
  DestroyedLogEntry,
  SecondaryEvent,
  SessionPatch,
} from '../records'
import { dealTurnCards, heldBy } from '../rules/cards/secondaryDeck'
import { isActiveCard } from '../rules/cards/secondaryEvents'
import { sameLosses } from '../rules/modelLosses'
import {
  battlePositionOf,
  earlierPositions,
  furthestPositionPatch,
  isBeyondFurthestPosition,
  positionIndex,
} from '../rules/positions'
import { applySessionPatch } from '../rules/sessionPatch'
import type { CardAnswer, LiveState } from './messages'
import { setupFromWire } from './setupWire'
import { canSwitchToTheirGame, isSetupCorrected } from './snapshot'
import { battleKeyOf, isUnplayed, whoTracks } from './teamTracker'

// Applies the state received from the other phone: it replaces everything known about the opponent, and moves the
// battle on if that phone is ahead. Unchanged values keep their identity, which avoids re-renders and writes.

const kept = <T>(before: T, now: T): T => (isSameJson(before, now) ? before : now)

/** Merges several changes into one patch. Each is computed from the battle as the previous ones leave it. */
function inOrder(battle: Battle, changes: readonly ((now: Battle) => SessionPatch)[]): SessionPatch {
  const whole: SessionPatch = {}
  let now = battle
  for (const change of changes) {
    const patch = change(now)
    Object.assign(whole, patch)
    now = { ...now, session: applySessionPatch(now.session, patch) }
  }
  return whole
}

// ---- The opponent's side ----

interface Row {
  id: string
  side: Side
}

/** Keeps our own rows and replaces the opponent's with those received. Known rows keep their position. */
export function withOpponentEntries<R extends Row>(rows: readonly R[], received: readonly R[]): R[] {
  const own = new Set(rows.filter(({ side }) => side === 'me').map(({ id }) => id))
  const theirs = new Map(received.filter(({ id }) => !own.has(id)).map((row) => [row.id, row]))
  const known = rows.flatMap((row) => {
    if (row.side === 'me') return [row]
    const now = theirs.get(row.id)
    theirs.delete(row.id)
    return now ? [kept(row, now)] : []
  })
  const next = [...known, ...theirs.values()]
  return next.length === rows.length && next.every((row, at) => row === rows[at]) ? (rows as R[]) : next
}

export const asOpponentEntry = (entry: CpLogEntry): CpLogEntry =>
  withFields(entry, {
    side: 'opponent',
    turn: entry.turn && flip(entry.turn),
    recordedIn: entry.recordedIn && { ...entry.recordedIn, turn: flip(entry.recordedIn.turn) },
  })

const withTheirPicks = (
  { armyChoices = [] }: BattleSession,
  received: readonly ArmyChoicePick[],
): ArmyChoicePick[] => [
  ...armyChoices.filter(({ side }) => side === 'me'),
  ...received.map((pick): ArmyChoicePick => ({ ...pick, side: 'opponent', turn: flip(pick.turn) })),
]

function takeSide({ session }: Battle, state: LiveState): SessionPatch {
  const ownMode = session.secondaryMode ?? 'fixed'
  const mode = state.mode ?? ownMode
  const [draws, ownDraws] = [state.setup?.manualDraws === true, session.manualDraws === true]
  return {
    opponent: kept(session.opponent, state.me),
    cpLog: withOpponentEntries(session.cpLog, state.log.map(asOpponentEntry)),
    secondaryEvents: withOpponentEntries(
      session.secondaryEvents,
      state.secondaryEvents.map((event): SecondaryEvent => ({ ...event, side: 'opponent' })),
    ),
    primaryByRound: kept(session.primaryByRound, {
      me: session.primaryByRound.me,
      opponent: state.primaryRounds ?? session.primaryByRound.opponent,
    }),
    ...(state.armyChoices && {
      armyChoices: kept(session.armyChoices, withTheirPicks(session, state.armyChoices)),
    }),
    oppTracking: state.tracking,
    // In doubles: whether the opponents' phone has begun to play. Until then, its team can be invited to the battle
    // again.
    oppTracked: session.doubles && (session.oppTracked || !isUnplayed(state)),
    oppSecondaryMode: mode === ownMode ? undefined : mode,
    // Whether the opponent draws physical cards, if that differs from this player. Used once the link has ended.
    ...(state.setup && { oppManualDraws: draws === ownDraws ? undefined : draws }),
    ...(mode === 'fixed' &&
      state.secondaries && { oppSecondaries: kept(session.oppSecondaries, state.secondaries) }),
  }
}

/**
 * In doubles, puts the opponents' two armies in the same order as on their phone: the choices that it sends refer to
 * units by index, counted across both armies.
 */
function takeOrder({ session }: Battle, { setup }: LiveState): SessionPatch {
  const { doubles, opponentName, opponentArmy, opponentPartnerName, opponentPartnerArmy } = session
  const tracker = setup?.name
  // Whether this opponent is the one whose phone tracks the battle. Compare the name of their list too: a player
  // without a name sends that instead.
  const isOf = (name: string | undefined, army: SharedArmy | undefined) =>
    [name, army?.name].includes(tracker)
  const isSecond = isOf(opponentPartnerName, opponentPartnerArmy) && !isOf(opponentName, opponentArmy)
  if (!doubles || !tracker || !isSecond || !opponentArmy || !opponentPartnerArmy) return {}
  return {
    opponentName: tracker,
    opponentFactionId: opponentPartnerArmy.faction,
    opponentArmy: opponentPartnerArmy,
    opponentPartnerName: opponentName,
    opponentPartnerArmy: opponentArmy,
  }
}

/**
 * If both players have begun a game: whether this phone switches to the other player's. Must never be true on both
 * phones.
 */
function givesWay(session: BattleSession, state: LiveState, begun: string): boolean {
  if (!canSwitchToTheirGame(session) || isSetupCorrected({ cpLog: state.log })) return false
  if (!state.mayFollow) return true
  const tracker = whoTracks(session, state, begun)
  return tracker === 'both' ? begun < battleKeyOf(session) : tracker === 'partner'
}

/**
 * Switches to the other phone's game if both players began different ones without waiting for an answer, and this phone
 * gives way.
 */
function takeGame(battle: Battle, state: LiveState, begun: string | undefined): SessionPatch {
  const { session } = battle
  const { setup } = state
  if (!setup || !begun || !givesWay(session, state, begun)) return {}
  const { gameType = null, kotcTable = 'colosseum', twist = null, twistRollOff, ...shared } = setup
  const patch = {
    ...setupFromWire(session, { shared: { ...shared, gameType, kotcTable, twist } }),
    twistRollOff: twistRollOff && flip(twistRollOff),
  }
  const changed = applySessionPatch(session, patch)
  if (changed.twist !== session.twist) Object.assign(patch, missionsPatch(changed, setup.twistMission))
  const firstTurn = flip(setup.firstTurn)
  if (firstTurn === session.firstTurn) return patch
  return { ...patch, ...correctFirstTurn({ ...battle, session: changed }, firstTurn) }
}

/**
 * Takes over the opponent's Force Disposition from their phone, and the missions that follow from it: this phone may
 * have begun the battle with a different one. Does nothing once the players have corrected the setup, since corrections
 * are sent separately.
 */
function takeDisposition({ session }: Battle, { setup }: LiveState): SessionPatch {
  const opponentDisposition = setup?.disposition
  if (
    !opponentDisposition ||
    opponentDisposition === session.opponentDisposition ||
    isSetupCorrected(session)
  )
    return {}
  const missions = missionsPatch({ ...session, opponentDisposition })
  return missions.primaryMission ? { opponentDisposition, ...missions } : {}
}

/**
 * Sets the log entry of a destroyed unit to the round, turn and phase in which the opponent marked it. This phone may
 * learn of the loss several turns later.
 */
function withTimeOfMark(row: DestroyedLogEntry, told: readonly DestroyedLogEntry[] = []): DestroyedLogEntry {
  const entry = told.findLast((one) => one.dead === row.dead && markToken(one) === markToken(row))
  return entry ? { ...row, round: entry.round, turn: flip(entry.turn), phase: entry.phase } : row
}

function takeLosses(battle: Battle, { destroyed, destroyedLog, lost }: LiveState): SessionPatch {
  const { session } = battle
  const marks: readonly UnitMark[] = session.deadCpUnits?.opponent ?? []
  const patch: SessionPatch = {}
  if (destroyed && !isSameJson(marks, destroyed)) {
    const rows = destroyedRows(battle, 'opponent', destroyed).map((row) => withTimeOfMark(row, destroyedLog))
    patch.deadCpUnits = { me: session.deadCpUnits?.me ?? [], opponent: destroyed }
    if (rows.length) patch.destroyedLog = [...(session.destroyedLog ?? []), ...rows]
  }
  if (lost && !sameLosses(session.modelsLost?.opponent, lost))
    patch.modelsLost = { ...session.modelsLost, opponent: lost }
  return patch
}

// ---- Picks for the other player's cards ----

/** Whether the card already has this answer. If the same choice was made again, only its later time shows that. */
const hasReceivedAnswer = ({ answered, answeredAt }: SecondaryEvent, answer?: CardAnswer): boolean =>
  answered === answer?.choice && !(answeredAt && answer?.at && answer.at > answeredAt)

/**
 * Applies the choices that the opponent has made for this player's cards. A correction made on this phone is replaced
 * only if the opponent chooses again.
 */
function takeChoices({ session }: Battle, { peerChoices = [] }: LiveState): SessionPatch {
  const answers = new Map(peerChoices.map((answer) => [answer.name, answer]))
  const secondaryEvents = session.secondaryEvents.map((card) => {
    const answer = answers.get(card.name)
    if (card.side !== 'me' || !isActiveCard(card) || hasReceivedAnswer(card, answer)) return card
    const { choice: answered, at: answeredAt } = answer ?? {}
    return withFields(card, { answered, answeredAt, choice: answered ?? card.choice })
  })
  return { secondaryEvents: kept(session.secondaryEvents, secondaryEvents) }
}

/**
 * Deletes what this player chose for an opponent's card once the card is gone or the opponent has chosen something
 * else.
 */
function dropOutdatedAnswers(before: BattleSession, { session }: Battle): SessionPatch {
  const { peerChoices } = session
  if (!peerChoices?.length) return {}
  const held = ({ secondaryEvents }: BattleSession) =>
    secondaryEvents.filter((event) => event.side === 'opponent' && isActiveCard(event))
  const now = held(session)
  const still = new Set(now.map(({ id }) => id))
  const gone = held(before).filter(({ id }) => !still.has(id))
  const left = peerChoices.filter(
    (answer) =>
      !gone.some(({ name }) => name === answer.name) &&
      !now.some(
        (event) =>
          event.name === answer.name && event.choice !== answer.choice && hasReceivedAnswer(event, answer),
      ),
  )
  return left.length < peerChoices.length ? { peerChoices: left.length ? left : undefined } : {}
}

// ---- The battle's position ----

export const theirBattlePosition = ({ round, activeTurn, phase }: LiveState): BattlePosition => ({
  round,
  activeTurn: flip(activeTurn),
  phase,
})

export const isSameTurn = (one: BattlePosition, other: BattlePosition): boolean =>
  one.round === other.round && one.activeTurn === other.activeTurn

/** How far the other phone is ahead, in phases. */
function lead({ session }: Battle, state: LiveState): number {
  const { firstTurn } = session
  // Each phone calls its own player “me”, so equal values of `firstTurn` mean that the phones disagree about who
  // begins. Neither is ahead then.
  if (state.round === 1 && state.activeTurn === state.firstTurn && state.firstTurn === firstTurn) return 0
  return positionIndex(theirBattlePosition(state), firstTurn) - positionIndex(session, firstTurn)
}

/** Whether the other phone has gone beyond the turn that this player is still playing. */
export function isOpponentPastMyTurn(battle: Battle, state: LiveState): boolean {
  const { session } = battle
  const isAhead = lead(battle, state) > 0 && !isSameTurn(theirBattlePosition(state), session)
  return session.activeTurn === 'me' && isAhead
}

/** The command points and cards that a new turn brings. */
const turnOpened =
  (turn: BattlePosition) =>
  (battle: Battle): SessionPatch => ({
    ...ledgerPatch(battle, ledgerWithTurnCp(battle, turn)),
    ...(turn.activeTurn === 'me' && dealTurnCards(battle.session, 'me', turn.round)),
  })

/**
 * Remembers where the battle was, and which cards this player held, before the other phone moved the battle to a new
 * turn. From this, the app later finds the scores that it hasn't asked the player for.
 */
const rememberUnasked = (session: BattleSession): SessionPatch =>
  session.unaskedFrom || isManualTracking(session)
    ? {}
    : { unaskedFrom: { ...battlePositionOf(session), hand: [...heldBy(session, 'me')] } }

/**
 * Catches up with the position that the other phone has reached: adds the command points and cards of every turn that
 * has begun since.
 */
export function catchUpPatch(battle: Battle, position: BattlePosition): SessionPatch {
  const { session } = battle
  if (!isBeyondFurthestPosition(session, position)) return {}
  // There can be several new turns if this phone was offline.
  const turns = [position, ...earlierPositions(position, session.firstTurn)]
    .filter((at) => at.phase === 'command' && isBeyondFurthestPosition(session, at))
    .reverse()
  return {
    ...furthestPositionPatch(position),
    ...(turns.length > 0 && rememberUnasked(session)),
    ...inOrder(battle, turns.map(turnOpened)),
  }
}

function followPosition(battle: Battle, state: LiveState): SessionPatch {
  const position = theirBattlePosition(state)
  if (lead(battle, state) <= 0 || isOpponentPastMyTurn(battle, state)) return {}
  // During this player's own turn, only this phone changes the phase.
  return { ...(battle.session.activeTurn === 'opponent' && position), ...catchUpPatch(battle, position) }
}

/**
 * The changes that a received state makes to the battle. `begun` identifies the other phone's battle, see
 * `battleKeyOf`.
 */
export const adoptState = (battle: Battle, state: LiveState, begun?: string): SessionPatch =>
  inOrder(battle, [
    (now) => takeGame(now, state, begun),
    (now) => takeOrder(now, state),
    (now) => takeSide(now, state),
    (now) => takeDisposition(now, state),
    (now) => takeChoices(now, state),
    (now) => dropOutdatedAnswers(battle.session, now),
    (now) => followPosition(now, state),
    (now) => takeLosses(now, state),
  ])

type Rows = Pick<BattleRecord, 'cpLog' | 'secondaryEvents'>

const rowIds = ({ cpLog = [], secondaryEvents = [] }: Rows, of: Side): ReadonlySet<string> =>
  new Set([...cpLog, ...secondaryEvents].filter(({ side }) => side === of).map(({ id }) => id))

function sharesRows(battle: Rows, of: Side, state: Pick<LiveState, 'log' | 'secondaryEvents'>): boolean {
  const known = rowIds(battle, of)
  return [...state.log, ...state.secondaryEvents].some(({ id }) => known.has(id))
}

/** Whether the state comes from another window of this device: its entries must not count as the opponent's. */
export const isFromOwnDevice = (battle: Rows, state: Pick<LiveState, 'log' | 'secondaryEvents'>): boolean =>
  sharesRows(battle, 'me', state)

/** Whether the other phone's log belongs to this finished battle, and not to the next one in the same room. */
export const isOfThisBattle = (
  record: BattleRecord,
  theirs: Pick<LiveState, 'log' | 'secondaryEvents'>,
): boolean =>
  rowIds(record, 'opponent').size === 0 ||
  sharesRows(record, 'opponent', theirs) ||
  (record.awaitsOpponent === true && theirs.log.some(({ at }) => at < record.createdAt))
