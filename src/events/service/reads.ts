import { backend } from '@/backend/client'
import { type BackendError, isBackendMissing, messageOf } from '@/backend/errors'
import { readAllPages } from '@/backend/readAllPages'
import { dataOrThrow, isId, recordOf, tableExistenceCheck } from '@/backend/rows'
import { type CrusadeSnapshot, readCrusadeSnapshot } from '../crusadeSnapshot'
import {
  type Event,
  type EventAdjustment,
  type EventBundle,
  type EventInvite,
  type EventPage,
  type EventRunner,
  toAdjustment,
  toEvent,
  toPairing,
  toPlayer,
  toTeam,
  toTeamMatch,
} from '../records'
import { type EventServiceResult, resultOrError } from './answers'

type Row = Record<string, unknown>

// ---- What the service supports ----

const probe = (table: string, column: string) =>
  tableExistenceCheck(() => backend.from(table).select(column).limit(1))

export const eventAdminsAvailable = probe('event_admins', 'event_id')
export const privateEventsAvailable = probe('event_invites', 'event_id')
export const campaignsAvailable = probe('events', 'campaign')
export const leagueAdjustmentsAvailable = probe('event_adjustments', 'id')
export const guestClaimsAvailable = probe('event_guest_claims', 'entry_id')

// ---- One event ----

async function readPage(code: string): Promise<EventPage | null> {
  const { data, error } = await backend.rpc('event_page', { p_code: code.toUpperCase() })
  // Older services lack this procedure. They have no private events either, and all others can be read without it.
  if (error && isBackendMissing(messageOf(error))) return null
  const page = await dataOrThrow<Record<string, Row[]> & { event: Row }>(Promise.resolve({ data, error }))
  if (!page) return null
  return {
    event: toEvent(page.event),
    players: (page.players ?? []).map(toPlayer),
    pairings: (page.pairings ?? []).map(toPairing),
    teams: (page.teams ?? []).map(toTeam),
    matches: (page.matches ?? []).map(toTeamMatch),
    ...(page.adjustments && { adjustments: page.adjustments.map(toAdjustment) }),
  }
}

/** Everything about an event, even a private one, for anybody who has its code. Null if no event has this code. */
export const eventPage = (code: string): Promise<EventServiceResult<EventPage | null>> =>
  resultOrError(() => readPage(code))

const eventWhere = async (column: 'code' | 'id', value: string): Promise<Event | null> => {
  const row = await dataOrThrow<Row | null>(
    backend.from('events').select('*').eq(column, value).maybeSingle(),
  )
  return row && toEvent(row)
}

export const getEventByCode = (code: string): Promise<EventServiceResult<Event | null>> =>
  resultOrError(
    async () => (await eventWhere('code', code.toUpperCase())) ?? (await readPage(code))?.event ?? null,
  )

export const getEventById = (id: string): Promise<EventServiceResult<Event | null>> =>
  resultOrError(async () => (isId(id) ? eventWhere('id', id) : null))

export async function eventCodeDeleted(code: string): Promise<boolean> {
  const { data } = await resultOrError(() => dataOrThrow(backend.rpc('event_code_deleted', { p_code: code })))
  return data === true
}

/** All rows of an event: long leagues have more than the service returns at once. */
async function rowsOf(table: string, eventId: string, order: readonly string[]): Promise<Row[]> {
  const { data, error } = await readAllPages<Row & { id: string }>((from, to, first) => {
    const query = backend
      .from(table)
      .select('*', first ? { count: 'exact' } : undefined)
      .eq('event_id', eventId)
    return [...order, 'id'].reduce((sorted, column) => sorted.order(column), query).range(from, to)
  })
  if (error) throw error
  return data
}

async function readBundle(eventId: string): Promise<EventBundle> {
  // An older service has no teams; its events still load.
  const optional = (table: string, order: readonly string[]) =>
    rowsOf(table, eventId, order).catch((error: BackendError) => {
      if (isBackendMissing(messageOf(error))) return []
      throw error
    })
  const [players, pairings, teams, matches] = await Promise.all([
    rowsOf('event_players', eventId, ['created_at']),
    rowsOf('event_pairings', eventId, ['round', 'table_no']),
    optional('event_teams', ['created_at']),
    optional('event_team_matches', ['round', 'table_no']),
  ])
  return {
    players: players.map(toPlayer),
    pairings: pairings.map(toPairing),
    teams: teams.map(toTeam),
    matches: matches.map(toTeamMatch),
  }
}

/** The players, games and teams of an event. Strangers need the code to read a private event. */
export const getEventBundle = (eventId: string, code?: string): Promise<EventServiceResult<EventBundle>> =>
  resultOrError(async () => {
    const page = code ? await readPage(code) : null
    return page?.event.id === eventId ? page : readBundle(eventId)
  })

/** Oldest first. */
export const listEventAdjustments = (
  eventId: string,
  code?: string,
): Promise<EventServiceResult<EventAdjustment[]>> =>
  resultOrError(async () => {
    const page = code ? await readPage(code) : null
    if (page?.event.id === eventId && page.adjustments) return page.adjustments
    return (await rowsOf('event_adjustments', eventId, ['created_at'])).map(toAdjustment)
  })

// ---- The people of an event ----

interface Names {
  username?: string
  displayName?: string
}

/** The names of players by id; empty if the service doesn't answer. */
async function namesOf(ids: readonly string[]): Promise<Map<string, Names>> {
  if (!ids.length) return new Map()
  const { data } = await backend.from('profiles').select('id, username, display_name').in('id', ids)
  const rows = (data ?? []).map(recordOf<Names & { id: string }>)
  return new Map(rows.map(({ id, ...names }) => [id, names]))
}

interface Admin {
  userId: string
  addedBy?: string
  createdAt: string
}

/** The organizer first. If the co-organizers can't be loaded, the list still has the organizer. */
export async function listEventRunners(
  eventId: string,
  organizerId: string | undefined,
): Promise<{ data: EventRunner[]; error: string | null }> {
  const { data, error } = await resultOrError(async () => {
    const query = backend.from('event_admins').select('user_id, added_by, created_at').eq('event_id', eventId)
    return (await dataOrThrow<Row[]>(query.order('created_at'))).map(recordOf<Admin>)
  })
  const admins = (data ?? []).filter(({ userId }) => userId !== organizerId)
  const ids = [organizerId, ...admins.map(({ userId }) => userId)].filter((id) => id !== undefined)
  const names = await namesOf(ids).catch(() => new Map<string, Names>())
  const organizer: EventRunner[] = organizerId
    ? [{ userId: organizerId, role: 'organizer', ...names.get(organizerId) }]
    : []
  const others = admins.map(
    ({ userId, addedBy, createdAt }): EventRunner => ({
      userId,
      role: 'co-organizer',
      ...(addedBy && { addedBy }),
      since: createdAt,
      ...names.get(userId),
    }),
  )
  return { data: [...organizer, ...others], error }
}

export const listEventInvites = (eventId: string): Promise<EventServiceResult<EventInvite[]>> =>
  resultOrError(async () => {
    const query = backend.from('event_invites').select('user_id, created_at').eq('event_id', eventId)
    const invites = (await dataOrThrow<Row[]>(query.order('created_at'))).map(recordOf<EventInvite>)
    const names = await namesOf(invites.map(({ userId }) => userId)).catch(() => new Map<string, Names>())
    return invites.map((invite) => ({ ...invite, ...names.get(invite.userId) }))
  })

export async function hasInvite(eventId: string, userId: string): Promise<boolean> {
  const { data } = await resultOrError(() =>
    dataOrThrow<Row | null>(
      backend
        .from('event_invites')
        .select('event_id')
        .match({ event_id: eventId, user_id: userId })
        .maybeSingle(),
    ),
  )
  return data !== null
}

/** The codes with which guests can claim their games, by entry id. Empty unless the user runs the event. */
export const listGuestCodes = (eventId: string): Promise<EventServiceResult<ReadonlyMap<string, string>>> =>
  resultOrError(async () => {
    const rows = await dataOrThrow<{ guest_entry: string; guest_code: string }[] | null>(
      backend.rpc('event_guest_codes', { p_event: eventId }),
    )
    return new Map((rows ?? []).map((row) => [row.guest_entry, row.guest_code]))
  })

// ---- Lists of events ----

const newestFirst = (a: Event, b: Event): number =>
  a.createdAt < b.createdAt ? 1 : a.createdAt > b.createdAt ? -1 : 0

export interface MyEvents {
  /** Events that the user has created or helps to run. */
  organizing: Event[]
  playing: Event[]
  invited: Event[]
}

export const listMyEvents = (userId: string): Promise<EventServiceResult<MyEvents>> =>
  resultOrError(async () => {
    const embedded = async (table: string): Promise<Event[]> => {
      const query = backend.from(table).select('event:events(*)').eq('user_id', userId)
      // If this query fails, leave its events out, so that the user still gets the events that they created.
      const newest = query.order('created_at', { ascending: false })
      const { data } = await resultOrError(() => dataOrThrow<{ event: Row | null }[]>(newest))
      return (data ?? []).flatMap(({ event }) => (event ? [toEvent(event)] : []))
    }
    const created = backend.from('events').select('*').eq('organizer_id', userId)
    const [own, entered, invitations, run] = await Promise.all([
      dataOrThrow<Row[]>(created.order('created_at', { ascending: false })),
      embedded('event_players'),
      embedded('event_invites'),
      embedded('event_admins'),
    ])
    const mine = own.map(toEvent)
    const helped = run.filter(({ id }) => !mine.some((event) => event.id === id))
    const organizing = [...mine, ...helped].sort(newestFirst)
    const playing = entered.filter(({ organizerId }) => organizerId !== userId)
    const known = new Set([...playing, ...organizing].map(({ id }) => id))
    const open = ({ id, status }: Event) => !known.has(id) && (status === 'setup' || status === 'active')
    return { organizing, playing, invited: invitations.filter(open) }
  })

const MOST_PUBLIC_EVENTS = 500

/** Events that can still be joined or followed, the newest first. */
export const listPublicEvents = (): Promise<EventServiceResult<Event[]>> =>
  resultOrError(async () => {
    const query = () => backend.from('events').select('*').in('status', ['setup', 'active'])
    const newest = (events: ReturnType<typeof query>) =>
      events.order('created_at', { ascending: false }).limit(MOST_PUBLIC_EVENTS)
    const open = await newest(query().eq('private', false))
    // An older service has no private events, and lacks the column `private`.
    const unfiltered = open.error && messageOf(open.error).includes('private')
    const rows = await dataOrThrow<Row[]>(unfiltered ? newest(query()) : Promise.resolve(open))
    return rows.map(toEvent)
  })

export interface CrusadeEntry {
  /** Id of the player's entry in the event. */
  id: string
  eventId: string
  crusade: CrusadeSnapshot
}

/** The user's entries that show a Crusade force. */
export const listMyCrusadeEntries = (userId: string): Promise<EventServiceResult<CrusadeEntry[]>> =>
  resultOrError(async () => {
    const query = backend.from('event_players').select('id, event_id, crusade').eq('user_id', userId)
    const rows = await dataOrThrow<{ id: string; event_id: string; crusade: unknown }[]>(
      query.not('crusade', 'is', null),
    )
    return rows.flatMap(({ id, event_id, crusade: stored }) => {
      const crusade = readCrusadeSnapshot(stored)
      return crusade ? [{ id, eventId: event_id, crusade }] : []
    })
  })
