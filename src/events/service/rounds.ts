import { backend } from '@/backend/client'
import { dataOrThrow, recordOf } from '@/backend/rows'
import { withFields } from '@/basics/fields'
import { asTexts } from '@/basics/readers'
import { tr } from '@/i18n/tr'
import { pairingRoomCode } from '../codes'
import { type EventTeam, type Pairing, type TeamMatch, toPairing, toTeam, toTeamMatch } from '../records'
import type { RitualBid, RitualGame } from '../ritual'
import type { ProposedPairing } from '../swiss'
import {
  type EventServiceResult,
  isDuplicateKeyError,
  missingColumn,
  requireChangedRow,
  resultOrError,
  STALE_WRITE,
} from './answers'

// Rounds, teams, and the choices by which two teams pair their players.

type Row = Readonly<Record<string, unknown>>
type Pair = Pick<ProposedPairing, 'p1' | 'p2'>

/** A bye has no table, but still takes up a number. */
const tableOf = (pair: Pair, at: number, each = 1): number | null => (pair.p2 === null ? null : at * each + 1)

/**
 * Gives each game a code for the room in which its players' phones meet. Failures are ignored: a game works without
 * one.
 */
async function addRoomCodes(table: string, ids: readonly string[]): Promise<void> {
  await Promise.allSettled(
    ids.map((id) =>
      backend
        .from(table)
        .update({ room_code: pairingRoomCode(id) })
        .eq('id', id),
    ),
  )
}

const insertRows = (table: string, rows: readonly object[]) =>
  dataOrThrow<Row[]>(backend.from(table).insert(rows).select('*'))

const deleteWhere = (table: string, filter: Record<string, unknown>): Promise<EventServiceResult<true>> =>
  resultOrError(async () => {
    await dataOrThrow(backend.from(table).delete().match(filter))
    return true as const
  })

// ---- Rounds ----

export interface RoundOptions {
  stage?: Pairing['stage']
  layout?: string
}

export const createRoundPairings = (
  eventId: string,
  round: number,
  pairs: readonly Pair[],
  { stage = 'swiss', layout }: RoundOptions = {},
): Promise<EventServiceResult<Pairing[]>> =>
  resultOrError(async () => {
    const rows = pairs.map((pair, at) => ({
      event_id: eventId,
      round,
      table_no: tableOf(pair, at),
      p1: pair.p1,
      p2: pair.p2,
      status: 'pending',
    }))
    const full = rows.map((row) => ({ ...row, stage, layout: layout ?? null }))
    const inserted = await insertRows('event_pairings', full).catch((error: unknown) => {
      // An older service has neither column.
      if (!['stage', 'layout'].includes(missingColumn(error) ?? '')) throw error
      return insertRows('event_pairings', rows)
    })
    const games = inserted.map(toPairing)
    await addRoomCodes(
      'event_pairings',
      games.filter(({ p2 }) => p2 !== null).map(({ id }) => id),
    )
    return games
  })

export const deleteRoundPairings = (eventId: string, round: number) =>
  deleteWhere('event_pairings', { event_id: eventId, round })

/** Keeps games that were played, are disputed, or were logged by the players themselves. */
export const deleteOrganizerRound = (eventId: string, round: number): Promise<EventServiceResult<true>> =>
  resultOrError(async () => {
    const games = backend.from('event_pairings').delete().match({ event_id: eventId, round, disputed: false })
    await dataOrThrow(games.not('stage', 'is', null).is('result', null))
    return true as const
  })

// ---- Teams ----

export const createTeam = (eventId: string, name: string): Promise<EventServiceResult<EventTeam>> =>
  resultOrError(async () =>
    toTeam(
      await dataOrThrow(backend.from('event_teams').insert({ event_id: eventId, name }).select('*').single()),
    ),
  )

export interface TeamPatch {
  name?: string
  captainId?: string | null
  dropped?: boolean
}

export const updateTeam = (
  teamId: string,
  { captainId, ...patch }: TeamPatch,
): Promise<EventServiceResult<true>> =>
  resultOrError(() => {
    const row = withFields({ ...patch, captain_id: captainId })
    return requireChangedRow(backend.from('event_teams').update(row).eq('id', teamId).select('id'))
  })

export const removeTeam = (teamId: string): Promise<EventServiceResult<true>> =>
  resultOrError(() => requireChangedRow(backend.from('event_teams').delete().eq('id', teamId).select('id')))

const changeEntry = (entryId: string, row: object) =>
  requireChangedRow(backend.from('event_players').update(row).eq('id', entryId).select('id'))

/** With `null`, the player leaves their team. */
export const assignPlayerToTeam = (
  entryId: string,
  teamId: string | null,
  seat?: number,
): Promise<EventServiceResult<true>> =>
  resultOrError(() => changeEntry(entryId, { team_id: teamId, ...(seat !== undefined && { seat }) }))

export const setPlayerMuster = (
  entryId: string,
  muster: { disposition?: string; alliance?: string },
): Promise<EventServiceResult<true>> =>
  resultOrError(async () => {
    const row = withFields(muster)
    return Object.keys(row).length ? changeEntry(entryId, row) : true
  })

// ---- Matches between teams ----

export interface MatchOptions {
  withRoomCode?: boolean
  /** Number of adjacent tables that each match takes up. Only the first is stored. */
  tables?: number
}

export const createTeamMatches = (
  eventId: string,
  round: number,
  pairs: readonly Pair[],
  { withRoomCode = false, tables }: MatchOptions = {},
): Promise<EventServiceResult<TeamMatch[]>> =>
  resultOrError(async () => {
    const rows = pairs.map((pair, at) => ({
      event_id: eventId,
      round,
      table_no: tableOf(pair, at, tables),
      t1: pair.p1,
      t2: pair.p2,
      status: 'pending',
    }))
    const matches = (await insertRows('event_team_matches', rows)).map(toTeamMatch)
    if (withRoomCode)
      await addRoomCodes(
        'event_team_matches',
        matches.filter(({ t2 }) => t2 !== null).map(({ id }) => id),
      )
    return matches
  })

export const deleteTeamMatches = (eventId: string, round: number) =>
  deleteWhere('event_team_matches', { event_id: eventId, round })

// ---- Pairing the players of a team match ----

export const createRitualGames = (
  eventId: string,
  matchId: string,
  round: number,
  games: readonly RitualGame[],
): Promise<EventServiceResult<Pairing[]>> =>
  resultOrError(async () => {
    const rows = games.map(({ t1Player, t2Player, role, layout }, at) => ({
      event_id: eventId,
      round,
      table_no: at + 1,
      stage: 'swiss',
      layout: layout ?? null,
      p1: t1Player,
      p2: t2Player,
      match_id: matchId,
      role,
      status: 'pending',
    }))
    const inserted = (await insertRows('event_pairings', rows)).map(toPairing)
    await addRoomCodes(
      'event_pairings',
      inserted.map(({ id }) => id),
    )
    return inserted
  })

export const deleteMatchGames = (matchId: string) => deleteWhere('event_pairings', { match_id: matchId })

/**
 * Choices that the two teams of a match have made in the pairing ritual. Players only see the other team's choice once
 * both teams have chosen.
 */
export const fetchRitualBids = (matchId: string): Promise<EventServiceResult<RitualBid[]>> =>
  resultOrError(async () => {
    const query = backend
      .from('event_ritual_bids')
      .select('match_id,team_id,module_index,step,value')
      .eq('match_id', matchId)
    return (await dataOrThrow<Row[]>(query)).map((row) => {
      const { teamId, moduleIndex, step } = recordOf<RitualBid>(row)
      return { teamId, moduleIndex, step, value: asTexts(row.value) ?? [] }
    })
  })

export async function placeRitualBid(
  matchId: string,
  { teamId, moduleIndex, step, value }: RitualBid,
): Promise<EventServiceResult<true>> {
  const row = { match_id: matchId, team_id: teamId, module_index: moduleIndex, step, value }
  const { error } = await backend.from('event_ritual_bids').insert(row)
  if (error && isDuplicateKeyError(error))
    return { data: null, error: tr('That choice has already been committed.') }
  // These codes mean that the match was reported, the team has another captain, or both teams have to choose again.
  if (error && ['42501', '22023'].includes(error.code)) return { data: null, error: STALE_WRITE }
  return resultOrError(async () => {
    if (error) throw error
    return true as const
  })
}

/** Deletes both teams' choices for one module of the pairing ritual (skirmish or main), so that they choose again. */
export const clearRitualStep = (matchId: string, moduleIndex: number) =>
  deleteWhere('event_ritual_bids', { match_id: matchId, module_index: moduleIndex })

export const clearRitual = (matchId: string) => deleteWhere('event_ritual_bids', { match_id: matchId })
