import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import WebSocket from 'ws'
import type { startServer } from './server.ts'

type Server = Awaited<ReturnType<typeof startServer>>

/** A plain client of a test server, with a session in memory only. */
export function connect(server: Server, fetch?: typeof globalThis.fetch): SupabaseClient {
  const client = createClient(server.url, 'quorvel', {
    auth: { flowType: 'pkce', detectSessionInUrl: false, autoRefreshToken: false, persistSession: false },
    global: { fetch },
    realtime: { transport: WebSocket as unknown as typeof globalThis.WebSocket },
  })
  // Nor does the app's own.
  ;(client as unknown as { rest: { retry: boolean } }).rest.retry = false
  return client
}

/** The newest code that was sent to an address. */
export const codeFor = (server: Server, address: string): string =>
  server.outbox.findLast((mail) => mail.to === address)!.code

/** Creates an account with this password and signs the client in to it; answers its id. */
export async function signUp(
  server: Server,
  client: SupabaseClient,
  email: string,
  password = 'secret-1',
): Promise<string> {
  await client.auth.signUp({ email, password })
  const { data, error } = await client.auth.verifyOtp({
    email,
    token: codeFor(server, email),
    type: 'signup',
  })
  if (error) throw error
  return data.user!.id
}

/** Makes two accounts friends. */
export async function befriend(server: Server, one: string, other: string): Promise<void> {
  const sql = `insert into public.friendships (requester, addressee, status) values ($1, $2, 'accepted')`
  await server.db.query(sql, [one, other])
}
