import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll } from 'vitest'
import { startServer } from '../../../server/server'
import { connect, fetchWithin, signUp } from '../../../server/testing'
import type { EventResult } from './answers'

/** A service of its own for the tests of one file, whose operations run as one player after the other. */

export interface Player {
  id: string
  client: SupabaseClient
}

/** What a player's requests meet: a service that answers, none at all, or one whose answers get lost. */
export type Line = 'good' | 'none' | 'deaf'

let current: SupabaseClient
let line: Line = 'good'
let fetchOf: typeof fetch

const fetchOnLine: typeof fetch = async (...request) => {
  const over = line
  const answer = over === 'none' ? undefined : await fetchOf(...request)
  if (!answer || over === 'deaf') throw new TypeError('Failed to fetch')
  return answer
}

/** Takes the place of the app's own client. */
export const backendOfPlayers = {
  backend: {
    from: (table: string) => current.from(table),
    rpc: (name: string, args: object) => current.rpc(name, args),
  },
}

/** Players who are signed up under these names before the first test. */
export function startPlayers<Name extends string>(...names: Name[]): Record<Name, Player> {
  const players = Object.fromEntries(names.map((name) => [name, {}])) as Record<Name, Player>
  let close = async () => {}
  beforeAll(async () => {
    const server = await startServer()
    close = () => server.close()
    fetchOf = await fetchWithin(server)
    for (const name of names) {
      const client = connect(server, fetchOnLine)
      Object.assign(players[name], { id: await signUp(server, client, `${name}@example.com`), client })
    }
  })
  afterAll(() => close())
  return players
}

/** Runs an operation as somebody. */
export function by<T>({ client }: Player, operation: () => Promise<T>, over: Line = 'good'): Promise<T> {
  current = client
  line = over
  return operation()
}

export async function got<T>(player: Player, operation: () => Promise<EventResult<T>>): Promise<T> {
  const { data, error } = await by(player, operation)
  if (error !== null) throw new Error(error)
  return data
}

export const refused = async (player: Player, operation: () => Promise<EventResult<unknown>>) =>
  (await by(player, operation)).error

// ---- For random courses ----

export type Scores = readonly [first: number, second: number]

/** What the two sides of a game and the organizer have said of it. */
export interface Said {
  first?: Scores
  second?: Scores
  ruling?: Scores
}

/** The scores that count: the organizer’s, else those that nobody contradicts. */
export function scoresAfter({ first, second, ruling }: Said = {}): Scores | undefined {
  if (ruling || !first || !second) return ruling ?? first ?? second
  return String(first) === String(second) ? first : undefined
}
