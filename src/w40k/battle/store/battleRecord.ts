/*
 * Turns a battle into the record kept in the log, and repairs records that come from storage. When
 * a battle ends, `recordFromSession` builds the fields and `listAsPlayed` supplies a copy of the
 * player's list. If the battle was resumed and ends again, `fieldsKeptFromRecord` and
 * `correctedScores` compare the old record with the new one and return just the fields that should
 * replace the new ones. Records read back go through `migrateBattleRecord`, which checks them
 * field by field. Nothing is saved here: the functions return values, and the id and times of a
 * new record are left to the caller.
 */
import { isSameJson, withFields } from '@/basics/fields'
import { asGameResult, resultFromScores } from '@/basics/gameResult'
import { genId } from '@/basics/ids'
import {
  asRecord,
  asText,
  finiteNumber,
  isMapOf,
  type UnknownRecord,
  validEntries,
  within,
} from '@/basics/readers'
import { healClockTotals } from '@/battle/clock'
import { flip, isSide, type Side } from '@/battle/sides'
import { tr, trk } from '@/i18n/tr'
import { type ArchivedList, archiveRoster, archiveShared } from '@/w40k/lists/archive'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import { rosterPoints } from '@/w40k/lists/loadout/points'
import type { Roster } from '@/w40k/lists/records'
import { isCrusadeList } from '@/w40k/lists/rules/openPlay'
import { encodeRosterShare } from '@/w40k/lists/shareCode'
import type { BattleRecord, BattleResult, BattleSession } from '../records'
import { loggedSecondaryEvents } from '../rules/cards/secondaryEvents'
import { teamLabel } from '../rules/formats/teams'
import { recordedTwistDp } from '../rules/formats/twistPoints'
import { highWaterOf, LAST_ROUND } from '../rules/positions'
import { battleReadySides, finalScores, resultOf } from '../rules/results'
import { healTournamentTag, isArchivedList, readPrimaryByRound } from './readers'

/**
 * Limits the command point log in a record; beyond it, the oldest entries are dropped.
 */
export const MAX_LEDGER_ENTRIES = 1000

export const genBattleId = genId

/** The local calendar date: year-month-day. */
export function todayISO(now = new Date()): string {
  const two = (value: number) => String(value).padStart(2, '0')
  // `getMonth` counts from 0, so March is 2 and becomes '03'. `toISOString` would give the UTC
  // date, which can differ from the player's around midnight.
  return `${now.getFullYear()}-${two(now.getMonth() + 1)}-${two(now.getDate())}`
}

// ---- From a battle to its record ----

/** A record before it gets its id and times. */
export type NewBattleRecord = Omit<BattleRecord, 'id' | 'createdAt' | 'updatedAt'>

/**
 * True once the battle has reached the end phase of the second player's turn in the last round. If
 * 'me' had the first turn, that is the opponent's turn. The furthest position counts, so moving
 * the battle back doesn't make it incomplete.
 */
function wasCompleted(session: BattleSession): boolean {
  const { round, activeTurn, phase } = highWaterOf(session)
  return round >= LAST_ROUND && phase === 'end' && activeTurn === flip(session.firstTurn)
}

/**
 * Drops entries that are empty or not texts.
 */
const names = (value: unknown): string[] =>
  validEntries(value, (name) => typeof name === 'string' && name !== '')

/**
 * `recordFromSession` spreads these before `formatFields`, so that a battle whose format was
 * changed after it was resumed loses the fields of its former format.
 */
const NO_FORMAT: Partial<BattleRecord> = {
  doubles: undefined,
  gameType: undefined,
  twistRollOff: undefined,
  kotcTable: undefined,
  twistDp: undefined,
  patrols: undefined,
  layoutRoll: undefined,
}

/** The fields of a special format, such as doubles or Combat Patrol. */
function formatFields(session: BattleSession): Partial<BattleRecord> {
  const { gameType, patrols, layoutRoll, twistRollOff, kotcTable } = session
  // Doubles comes first: such a battle records no game type, even if one is set.
  if (session.doubles) return { doubles: true }
  if (gameType === 'kotc') return { gameType, twistRollOff, kotcTable, twistDp: recordedTwistDp(session) }
  if (gameType !== 'combat-patrol') return {}
  // `patrols` is kept only if at least one side has chosen one, so that an empty pair isn't
  // stored.
  return { gameType, patrols: patrols?.me || patrols?.opponent ? patrols : undefined, layoutRoll }
}

/**
 * An army without units gives undefined, so that the log doesn't offer an empty list.
 */
const archived = (army: SharedArmy | undefined) =>
  army?.units.length ? archiveShared({ ...army, detachments: names(army.detachments) }) : undefined

/**
 * Creates the record of a battle. Missing fields are set to undefined, to clear them if the battle already has a
 * record.
 */
export function recordFromSession(session: BattleSession): NewBattleRecord {
  const { doubles, opponentArmy } = session
  const scores = finalScores(session)
  // The date part of an ISO time, such as '2026-03-01' from '2026-03-01T09:00:00.000Z'. An empty
  // `startedAt` fails the pattern below and leaves the field undefined.
  const startedOn = session.startedAt.slice(0, 10)
  // The player's own cards that have been scored. A card scored twice is named once in
  // `secondaryMission`, because the names go through a `Set`.
  const scored = session.secondaryEvents.filter(
    ({ side, roundScored }) => side === 'me' && roundScored !== undefined,
  )
  // Flags such as `awaitsOpponent` are true or undefined, never false. A tournament tag is
  // recorded only for a battle outside an event. `linkedRounds` follows the furthest round while
  // the battle has its own `roomCode`; with just a `linkRoomCode`, the number already in the
  // session stays.
  return {
    date: todayISO(),
    startedOn: /^\d{4}-\d{2}-\d{2}$/.test(startedOn) ? startedOn : undefined,
    startedAt: session.startedAt || undefined,

    myName: doubles
      ? teamLabel([session.myName || tr('You'), session.myPartnerName], tr('You'))
      : session.myName,
    opponentName: doubles
      ? teamLabel([session.opponentName, session.opponentPartnerName], trk('Opponent'))
      : (session.opponentName ?? ''),
    rosterId: session.rosterId,
    rosterName: session.rosterName ?? '',
    myFactionId: session.myFactionId ?? '',
    myDetachments: names(session.myDetachments),
    opponentFactionId: session.opponentFactionId ?? '',
    opponentDetachments: names(opponentArmy?.detachments),
    opponentList: archived(opponentArmy),
    opponentListPrivate: opponentArmy?.keepOffArchive || undefined,
    myPartnerFactionId: doubles && session.myPartnerArmy?.faction,
    opponentPartnerFactionId: doubles && session.opponentPartnerArmy?.faction,

    eventId: session.eventId,
    eventPairingId: session.eventPairingId,
    eventName: session.eventName,
    eventKind: session.eventKind,
    eventOpponentId: session.eventOpponentId,
    tournament: session.eventId ? undefined : healTournamentTag(session.tournament),
    roomCode: session.roomCode ?? session.linkRoomCode,
    awaitsOpponent: session.roomCode !== undefined || undefined,
    linkedRounds: session.roomCode ? highWaterOf(session).round : session.linkedRounds,
    battleReady: battleReadySides(session).me,
    crusadeGame: session.crusadeGame,

    result: resultOf(session, scores),
    conceded: session.conceded,
    myScore: scores.me,
    opponentScore: scores.opponent,
    battlePoints: session.battlePoints,

    primaryMission: session.primaryMission ?? '',
    opponentPrimaryMission: session.opponentPrimaryMission,
    secondaryMission: [...new Set(scored.map(({ name }) => name))].join(', '),
    twist: session.twist || undefined,
    pointsLimit: session.pointsLimit,
    terrainLayout: session.terrainLayout,
    tracking: session.tracking,
    firstTurn: session.firstTurn,
    defender: session.defender,
    ...NO_FORMAT,
    ...formatFields(session),

    completed: wasCompleted(session),
    roundsPlayed: highWaterOf(session).round,
    primaryByRound: session.primaryByRound,
    secondaryEvents: loggedSecondaryEvents(session),
    cpLog: session.cpLog.slice(-MAX_LEDGER_ENTRIES),
    destroyedLog: session.destroyedLog ?? [],
    armyChoices: session.armyChoices ?? [],
  }
}

/**
 * Fields that keep a copy of the player's current list in a battle's record, since the list may change later. Empty if
 * the list can't be converted.
 */
export function listAsPlayed(
  roster: Roster | undefined,
): Pick<BattleRecord, 'myList' | 'myListCode' | 'myUnits'> {
  if (!roster) return {}
  try {
    // For a Crusade list, the unit names are stored by `uid` too. For others, the spread of
    // `false` adds no field.
    return {
      myList: archiveRoster(roster, rosterPoints(roster)),
      myListCode: encodeRosterShare(roster),
      ...(isCrusadeList(roster) && {
        myUnits: Object.fromEntries(roster.units.map(({ uid, name }) => [uid, name])),
      }),
    }
  } catch (error) {
    // The error stops here, since a list that can't be converted must not prevent the battle from
    // being recorded.
    console.warn('The list could not be archived with its battle', error)
    return {}
  }
}

/**
 * The fields that stay in a record when its battle is resumed and ends again: the date, the list as it was played (it
 * may have been changed for the next battle since), and what was changed in the log.
 */
export function fieldsKeptFromRecord(record: BattleRecord, next: NewBattleRecord): Partial<BattleRecord> {
  const { date, tournament, clock, opponentListAdded } = record
  // The three list fields are taken from the same source, so that the list, its code and its unit
  // names belong together. The old copy wins only if there is one and the battle still uses the
  // same roster; after a change of roster, the new copy counts.
  const { myList, myListCode, myUnits } = record.myList && record.rosterId === next.rosterId ? record : next
  const { opponentList, opponentListPrivate, opponentFactionId, opponentDetachments } = record
  // The opponent's fields are returned only if their list was added in the log. Otherwise they are
  // left out, and the values from the battle stand.
  return {
    date,
    tournament,
    clock: next.clock ?? clock,
    myList,
    myListCode,
    myUnits,
    ...(opponentListAdded && {
      opponentListAdded,
      opponentList,
      opponentListPrivate,
      opponentFactionId,
      opponentDetachments,
    }),
  }
}

/**
 * Keeps scores that were corrected in the log, for each side whose points haven't changed since the battle was resumed.
 */
export function correctedScores(
  record: BattleRecord,
  next: NewBattleRecord,
  before: BattleSession,
): Partial<BattleRecord> {
  const last = finalScores(before)
  // A side counts as corrected if the battle still gives the score it had when resumed, but the
  // record says something else. Say the battle gave 40 and the log was changed to 35: ending at 40
  // again keeps 35, while ending at 41 takes 41.
  const mine = next.myScore === last.me && next.myScore !== record.myScore ? record : next
  const theirs =
    next.opponentScore === last.opponent && next.opponentScore !== record.opponentScore ? record : next
  // Nothing was corrected, or new points have replaced the corrections, so the new record stands
  // as it is.
  if (mine === next && theirs === next) return {}
  const { myScore } = mine
  const { opponentScore } = theirs
  const [me, opponent] = [mine.primaryByRound?.me, theirs.primaryByRound?.opponent]
  const known = new Set(before.secondaryEvents.map(({ id }) => id))
  // Cards that appeared after the battle was resumed and have brought no points. The old record
  // doesn't know them, so they would be lost for a side that is taken from it.
  const since = next.secondaryEvents?.filter(({ id, points }) => !points && !known.has(id)) ?? []
  // `next` already contains the cards in `since`, so they are added only to a side that comes from
  // the old record. Otherwise they would be listed twice.
  const cardsOf = (from: NewBattleRecord, side: Side) =>
    [...(from.secondaryEvents ?? []), ...(from === next ? [] : since)].filter((event) => event.side === side)
  // The result is worked out again, because the two scores may come from different records. Points
  // by round are replaced only if both sides have them, so that a half-filled table is never
  // returned.
  return {
    myScore,
    opponentScore,
    result: resultOf(next, { me: myScore, opponent: opponentScore }),
    ...(me && opponent && { primaryByRound: { me, opponent } }),
    secondaryEvents: [...cardsOf(mine, 'me'), ...cardsOf(theirs, 'opponent')],
  }
}

// ---- From storage ----

const textOr = (value: unknown, otherwise: string): string =>
  typeof value === 'string' && value ? value : otherwise

/**
 * A valid stored result is kept even if the scores suggest another, since it may have been
 * corrected. Only an unknown one is derived from the scores and the concession.
 */
const readResult = ({ result, conceded }: UnknownRecord, mine: number, theirs: number): BattleResult =>
  asGameResult(result) ?? resultFromScores(mine, theirs, isSide(conceded) ? conceded : undefined)

/** Fields that are either absent or a text. */
const OPTIONAL_TEXTS = [
  'title',
  'notes',
  'myName',
  'rosterId',
  'myListCode',
  'myPartnerFactionId',
  'opponentPartnerFactionId',
  'opponentPrimaryMission',
  'twist',
  'venueId',
  'venueName',
  'organizerId',
  'organizerName',
] as const

/**
 * Sets each listed field, if need be to undefined, so that `migrateBattleRecord` notices a stored
 * value that has to go.
 */
const optionalTexts = (stored: UnknownRecord): Partial<BattleRecord> =>
  Object.fromEntries(OPTIONAL_TEXTS.map((field) => [field, asText(stored[field])]))

/**
 * An absent list stays absent. An empty one in its place would make a sound old record look
 * damaged.
 */
const readNames = (value: unknown) => (Array.isArray(value) ? names(value) : undefined)

const isNames = isMapOf((value) => typeof value === 'string')

/**
 * A list is taken whole or not at all; single units are not repaired.
 */
const readList = (value: unknown) => (isArchivedList(value) ? (value as ArchivedList) : undefined)

/**
 * Checks only that an entry is an object, not what its fields contain.
 */
const isRow = (value: unknown) => asRecord(value) !== undefined

/**
 * Keeps "no log was stored" (undefined) apart from a log without valid entries, which becomes an
 * empty array.
 */
const readLog = <T>(value: unknown): T[] | undefined =>
  value === undefined || value === null ? undefined : validEntries<T>(value, isRow)

/**
 * Validates battles from the device's storage and from the cloud; undefined for anything else. A sound record is
 * returned as it is, so that the log is rewritten only if one had to be repaired.
 */
export function migrateBattleRecord(value: unknown): BattleRecord | undefined {
  const stored = asRecord(value)
  if (!stored) return undefined
  // One time for both stamps, so that a record without any gets equal ones.
  const now = new Date().toISOString()
  const myScore = finiteNumber(stored.myScore)
  const opponentScore = finiteNumber(stored.opponentScore)
  const rounds = finiteNumber(stored.roundsPlayed)
  // Only the fields named here are checked; others pass through untouched. Anything that isn't a
  // number counts as 0 points, while a round count below 1 becomes undefined and one above the
  // last round is cut to it. A new id is used only if none is stored, so a record without an id
  // has to be saved after its repair to keep the same one.
  const repaired: Partial<BattleRecord> = {
    id: textOr(stored.id, genBattleId()),
    date: textOr(stored.date, todayISO()),
    createdAt: textOr(stored.createdAt, now),
    updatedAt: textOr(stored.updatedAt, now),
    opponentName: textOr(stored.opponentName, ''),
    opponentFactionId: textOr(stored.opponentFactionId, ''),
    rosterName: textOr(stored.rosterName, ''),
    myFactionId: textOr(stored.myFactionId, ''),
    ...optionalTexts(stored),
    myDetachments: readNames(stored.myDetachments),
    myList: readList(stored.myList),
    myUnits: isNames(stored.myUnits) ? stored.myUnits : undefined,
    opponentDetachments: readNames(stored.opponentDetachments),
    opponentList: readList(stored.opponentList),
    primaryMission: textOr(stored.primaryMission, ''),
    secondaryMission: textOr(stored.secondaryMission, ''),
    myScore,
    opponentScore,
    conceded: isSide(stored.conceded) ? stored.conceded : undefined,
    result: readResult(stored, myScore, opponentScore),
    roundsPlayed: rounds >= 1 ? within(rounds, 1, LAST_ROUND) : undefined,
    primaryByRound: readPrimaryByRound(asRecord(stored.primaryByRound) ?? {}),
    secondaryEvents: validEntries(stored.secondaryEvents, isRow),
    cpLog: readLog(stored.cpLog),
    destroyedLog: readLog(stored.destroyedLog),
    armyChoices: readLog(stored.armyChoices),
    tournament: healTournamentTag(stored.tournament),
    clock: healClockTotals(stored.clock),
    noteEdits: readNames(stored.noteEdits),
  }
  // Compares contents, not references, because the readers may build new arrays from sound values.
  // Returning `stored` itself tells the caller that there is nothing to rewrite.
  const isSound = Object.entries(repaired).every(([name, value]) => isSameJson(value, stored[name]))
  return (isSound ? stored : withFields(stored, repaired as UnknownRecord)) as unknown as BattleRecord
}
