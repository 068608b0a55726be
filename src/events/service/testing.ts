import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll } from 'vitest'
import { secretCode } from '@/basics/codes'
import { startServer } from '../../../server/server'
import { connect, inProcessFetch, signUp } from '../../../server/testing'
import type { SeatResult } from '../records'
import type { EventServiceResult } from './answers'

// Starts a separate service for the tests of each file, and runs operations as different players.

export interface Player {
  id: string
  client: SupabaseClient
}

/** A player's connection: the service answers, can't be reached, or gets the requests but its answers are lost. */
export type Connection = 'good' | 'none' | 'deaf'

let server: Awaited<ReturnType<typeof startServer>>
let current: SupabaseClient
let line: Connection = 'good'
let serverFetch: typeof fetch

const fetchWithConnection: typeof fetch = async (...request) => {
  const over = line
  const answer = over === 'none' ? undefined : await serverFetch(...request)
  if (!answer || over === 'deaf') throw new TypeError('Failed to fetch')
  return answer
}

/** Mock of the module `@/backend/client`. It sends each request as the player who was passed to `asPlayer`. */
export const backendClientMock = {
  backend: {
    from: (table: string) => current.from(table),
    rpc: (name: string, args: object) => current.rpc(name, args),
  },
}

/** Players who are signed up under these names before the first test. */
export function signUpPlayers<Name extends string>(...names: Name[]): Record<Name, Player> {
  const players = Object.fromEntries(names.map((name) => [name, {}])) as Record<Name, Player>
  beforeAll(async () => {
    server = await startServer()
    serverFetch = await inProcessFetch(server)
    for (const name of names) {
      const client = connect(server, fetchWithConnection)
      Object.assign(players[name], { id: await signUp(server, client, `${name}@example.com`), client })
    }
  })
  afterAll(() => server.close())
  return players
}

/** Runs an operation as one of the players. */
export function asPlayer<T>(
  { client }: Player,
  operation: () => Promise<T>,
  over: Connection = 'good',
): Promise<T> {
  current = client
  line = over
  return operation()
}

export async function got<T>(player: Player, operation: () => Promise<EventServiceResult<T>>): Promise<T> {
  const { data, error } = await asPlayer(player, operation)
  if (error !== null) throw new Error(error)
  return data
}

export const refused = async (player: Player, operation: () => Promise<EventServiceResult<unknown>>) =>
  (await asPlayer(player, operation)).error

// ---- For tests that make random moves ----

/**
 * Creates a running event, with the players dealt out to the teams in turn. Undefined players are guests without an
 * account. Writes straight to the database, which is faster than joining one by one.
 */
export async function createRunningEvent<P extends Player | undefined>(
  { id: host }: Player,
  { kind = 'tournament', pairing = 'swiss', teams = 0 },
  players: readonly P[],
) {
  // Delete the events of earlier runs. Permission checks search all events, so leftovers would slow down every request.
  await server.db.exec('delete from public.events')
  const code = secretCode(6)
  const idsOf = async (sql: string, values: unknown[]) =>
    (await server.db.query<{ id: string }>(`${sql} returning id`, values)).rows.map((row) => row.id)
  const [id] = await idsOf(
    `insert into public.events (code, name, kind, pairing, organizer_id, points_limit, rounds, status)
      values ($1, 'Event', $2, $3, $4, 2000, 3, 'active')`,
    [code, kind, pairing, host],
  )
  const teamIds = await idsOf(
    `insert into public.event_teams (event_id, name, created_at)
      select $1, 'Team ' || n, now() + n * interval '1 ms' from generate_series(1, $2::int) n`,
    [id, teams],
  )
  const entries = await idsOf(
    `insert into public.event_players (event_id, name, user_id, team_id, created_at)
      select $1, 'Player', player, ($3::uuid[])[1 + (n - 1) % $4::int], now() + n * interval '1 ms'
      from unnest($2::uuid[]) with ordinality as joined (player, n)`,
    [id, players.map((player) => player?.id ?? null), teamIds, teams || 1],
  )
  return {
    id: id!,
    code,
    teams: teamIds,
    entries: new Map(entries.map((entry, at) => [entry, players[at] as P])),
  }
}

export type Scores = readonly [first: number, second: number]

/** Scores, and the winner if a tracker has reported one: a player who concedes may lose with the higher score. */
export type ReportedOutcome = readonly [...Scores, result?: SeatResult]

/** What the two sides of a game and the organizer have reported. */
export interface GameReports {
  first?: ReportedOutcome
  second?: ReportedOutcome
  ruling?: ReportedOutcome
}

const NOTHING = [undefined, undefined, undefined] as const

/**
 * Both scores, the winner, and whether the reports disagree. The organizer's ruling comes first, then what both players
 * agree on or only one has reported.
 */
export function agreedResult({ first, second, ruling }: GameReports = {}) {
  const said = ruling ?? first ?? second
  if (!said) return [...NOTHING, false] as const
  const [a, b, won] = said
  const [otherA, otherB, otherWon = won] = (!ruling && second) || said
  if (a !== otherA || b !== otherB || (won ?? otherWon) !== otherWon) return [...NOTHING, true] as const
  return [a, b, otherWon ?? (a > b ? 'p1' : a < b ? 'p2' : 'draw'), false] as const
}
