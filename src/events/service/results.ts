import { backend } from '@/backend/client'
import { isBackendMissing, messageOf } from '@/backend/errors'
import { dataOrThrow, recordOf } from '@/backend/rows'
import type { GameResult } from '@/basics/gameResult'
import { asRecord } from '@/basics/readers'
import type { EventKind } from '../kinds'
import type { Pairing, TeamMatch } from '../records'
import { seatResultFromScores } from '../seatResult'
import { type EventServiceResult, missingColumn, requireChangedRow, resultOrError } from './answers'

// Results of event games: players' reports, organizers' rulings, and the lists that show them.

// ---- Reports of players ----

/** Details of a tracked battle that are sent with its report, from the reporting player's side. */
export interface ReportedBattle {
  id: string
  /** When the battle began; `createdAt` is when it ended. */
  startedAt?: string
  createdAt?: string
  result: GameResult
  myFactionId: string
  opponentFactionId: string
  rosterName: string
}

/** Seconds between two times of this phone's clock, so it doesn't matter if the clock is wrong. */
const secondsFrom = (time = '', to = new Date().toISOString()): number =>
  Math.max(0, Math.ceil((Date.parse(to) - Date.parse(time)) / 1000))

const battleToSend = (battle?: ReportedBattle) =>
  battle
    ? {
        id: battle.id,
        secondsAgo: secondsFrom(battle.createdAt),
        // Unknown if the clock was set back during the battle.
        secondsPlayed: secondsFrom(battle.startedAt, battle.createdAt) || undefined,
        result: battle.result,
        myFactionId: battle.myFactionId,
        opponentFactionId: battle.opponentFactionId,
        rosterName: battle.rosterName,
      }
    : null

const report = (procedure: string, args: object): Promise<EventServiceResult<true>> =>
  resultOrError(async () => {
    await dataOrThrow(backend.rpc(procedure, args))
    return true as const
  })

/** Reporting again replaces the player's earlier report. */
export const reportPairingResult = (
  pairingId: string,
  mine: number,
  theirs: number,
  battle?: ReportedBattle,
): Promise<EventServiceResult<true>> =>
  report('report_pairing_result', {
    in_pairing_id: pairingId,
    in_my_score: mine,
    in_opp_score: theirs,
    in_battle: battleToSend(battle),
    in_my_result: battle?.result ?? null,
  })

/** Reports a game that nobody paired, and returns its id. The same key always means the same game. */
export const reportLeagueGame = (
  eventId: string,
  opponent: string,
  mine: number,
  theirs: number,
  key?: string,
  battle?: ReportedBattle,
): Promise<EventServiceResult<string | null>> =>
  resultOrError(() =>
    dataOrThrow<string | null>(
      backend.rpc('report_league_game', {
        in_event_id: eventId,
        in_opponent: opponent,
        in_my_score: mine,
        in_opp_score: theirs,
        in_key: key ?? null,
        in_battle: battleToSend(battle),
      }),
    ),
  )

export const reportTeamMatch = (
  matchId: string,
  mine: number,
  theirs: number,
): Promise<EventServiceResult<true>> =>
  report('report_team_match', { in_match_id: matchId, in_my_score: mine, in_opp_score: theirs })

// ---- What organizers set ----

type Patch<T, Field extends keyof T> = { [Name in Field]?: T[Name] | null }
type Columns<P> = readonly (readonly [field: keyof P, column: string])[]

/** Setting any of these columns settles a dispute. */
const SETTLING_COLUMNS = ['p1_score', 'p2_score', 't1_score', 't2_score', 'result']

function rowOf<P extends object>(patch: P, columns: Columns<P>): Record<string, unknown> {
  const present = columns.filter(([field]) => patch[field] !== undefined)
  const row = Object.fromEntries(present.map(([field, column]) => [column, patch[field]]))
  return SETTLING_COLUMNS.some((column) => column in row) ? { ...row, disputed: false } : row
}

export type PairingPatch = Patch<
  Pairing,
  'p1' | 'p2' | 'tableNo' | 'p1Score' | 'p2Score' | 'result' | 'status'
>

const PAIRING_COLUMNS: Columns<PairingPatch> = [
  ['p1', 'p1'],
  ['p2', 'p2'],
  ['tableNo', 'table_no'],
  ['p1Score', 'p1_score'],
  ['p2Score', 'p2_score'],
  ['result', 'result'],
  ['status', 'status'],
]

export const updatePairing = (pairingId: string, patch: PairingPatch): Promise<EventServiceResult<true>> =>
  resultOrError(async () => {
    const send = (row: object) => backend.from('event_pairings').update(row).eq('id', pairingId).select('id')
    const { disputed, ...row } = rowOf(patch, PAIRING_COLUMNS)
    const answer = await send(disputed === undefined ? row : { ...row, disputed })
    // An older service has no column for disputes.
    const isOlder = answer.error && disputed !== undefined && missingColumn(answer.error) === 'disputed'
    return requireChangedRow(isOlder ? send(row) : Promise.resolve(answer))
  })

/** Enters a game that nobody paired. Returns its id even if its result could not be set. */
export async function recordLeagueGame(
  eventId: string,
  round: number,
  [p1, p2]: readonly [string, string],
  [p1Score, p2Score]: readonly [number, number],
): Promise<{ data: string | null; error: string | null }> {
  const game = await resultOrError(() => {
    const row = { event_id: eventId, round, p1, p2, status: 'pending' }
    return dataOrThrow<{ id: string }>(backend.from('event_pairings').insert(row).select('id').single())
  })
  if (game.error !== null) return game
  const result = seatResultFromScores(p1Score, p2Score)
  const { error } = await updatePairing(game.data.id, { p1Score, p2Score, result, status: 'complete' })
  return { data: game.data.id, error }
}

export type TeamMatchPatch = Patch<
  TeamMatch,
  't1' | 't2' | 'tableNo' | 't1Score' | 't2Score' | 't1Tp' | 't2Tp' | 'result' | 'status'
>

const TEAM_MATCH_COLUMNS: Columns<TeamMatchPatch> = [
  ['t1', 't1'],
  ['t2', 't2'],
  ['tableNo', 'table_no'],
  ['t1Score', 't1_score'],
  ['t2Score', 't2_score'],
  ['t1Tp', 't1_tp'],
  ['t2Tp', 't2_tp'],
  ['result', 'result'],
  ['status', 'status'],
]

export const updateTeamMatch = (matchId: string, patch: TeamMatchPatch): Promise<EventServiceResult<true>> =>
  resultOrError(() =>
    requireChangedRow(
      backend
        .from('event_team_matches')
        .update(rowOf(patch, TEAM_MATCH_COLUMNS))
        .eq('id', matchId)
        .select('id'),
    ),
  )

// ---- Lists of results and decisions ----

export interface EventGameResult {
  id: string
  createdAt: string
  eventName: string
  eventKind: EventKind
  eventCode: string
  /** Details from the player's phone and from the event; any field can be missing. */
  battle: Readonly<Record<string, unknown>>
}

interface GameResultRow {
  id: string
  created_at: string
  data: unknown
  event: { name: string; kind: EventKind; code: string } | null
}

/** Newest games first. Private events are included only if the user runs them, plays in them or is invited. */
export const fetchRecentEventGames = (limit = 30): Promise<EventServiceResult<EventGameResult[]>> =>
  resultOrError(async () => {
    const rows = await dataOrThrow<GameResultRow[]>(
      backend
        .from('game_results')
        .select('id, created_at, data, event:events(name, kind, code)')
        .order('created_at', { ascending: false })
        .limit(limit)
        .returns<GameResultRow[]>(),
    )
    return rows.flatMap(({ id, created_at: createdAt, data, event }) =>
      event
        ? {
            id,
            createdAt,
            eventName: event.name,
            eventKind: event.kind,
            eventCode: event.code,
            battle: asRecord(data) ?? {},
          }
        : [],
    )
  })

/** A decision of somebody who runs the event. */
export interface EventAuditEntry {
  id: string
  actorId?: string
  /** Name of the table; `subjectId` is the row. */
  subject: string
  subjectId?: string
  action: string
  changes?: Readonly<Record<string, unknown>>
  at: string
}

/**
 * The log of the organizers' decisions in an event, newest first. Empty if the service is an older version without this
 * log.
 */
export const fetchEventAudit = (
  eventId: string,
  limit = 200,
): Promise<EventServiceResult<EventAuditEntry[]>> =>
  resultOrError(async () => {
    const query = backend.from('event_audit').select('*').eq('event_id', eventId)
    const { data, error } = await query.order('at', { ascending: false }).limit(limit)
    if (error && isBackendMissing(messageOf(error))) return []
    if (error) throw error
    return data.map(recordOf<EventAuditEntry>)
  })
