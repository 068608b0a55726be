import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import WebSocket from 'ws'
import type { TokenClaims } from './database.ts'
import { refusalOf, type startServer } from './server.ts'
import { answerProcedureCall, answerTableRequest, readDatabaseCatalogue } from './tables.ts'

type Server = Awaited<ReturnType<typeof startServer>>

/**
 * A `fetch` that hands requests for rows and procedures to the server without a connection, which would take most of
 * the time.
 */
export async function inProcessFetch({ db }: Server): Promise<typeof fetch> {
  const catalogue = await readDatabaseCatalogue(db)
  return async (address, request = {}) => {
    const { pathname, searchParams: query } = new URL(String(address))
    const [, table = '', procedure = ''] = /^\/rest\/v1\/(\w+)\/?(\w*)/.exec(pathname) ?? []
    if (!table) return fetch(address, request)
    const headers = new Headers(request.headers)
    const [, told = ''] = headers.get('authorization')!.split('.')
    const claims: TokenClaims = JSON.parse(Buffer.from(told, 'base64url').toString())
    const { method = 'GET' } = request
    const body = request.body && JSON.parse(String(request.body))
    const [prefer, accept] = [headers.get('prefer') ?? '', headers.get('accept') ?? '']
    try {
      const { total = '*', ...answer } =
        table === 'rpc'
          ? await answerProcedureCall(db, catalogue, claims, procedure, body)
          : await answerTableRequest(db, catalogue, claims, { method, table, query, prefer, accept, body })
      return new Response(answer.body, { status: answer.status, headers: { 'Content-Range': `*/${total}` } })
    } catch (error) {
      const { status, code, message, detail: details = null, hint = null } = refusalOf(error, claims)
      return Response.json({ code, message, details, hint }, { status })
    }
  }
}

/** A plain client of a test server, with a session in memory only. */
export function connect(server: Server, fetch?: typeof globalThis.fetch): SupabaseClient {
  const client = createClient(server.url, 'quorvel', {
    auth: { flowType: 'pkce', detectSessionInUrl: false, autoRefreshToken: false, persistSession: false },
    global: { fetch },
    realtime: { transport: WebSocket as unknown as typeof globalThis.WebSocket },
  })
  // The app's own client doesn't retry either.
  ;(client as unknown as { rest: { retry: boolean } }).rest.retry = false
  return client
}

/** The newest code that was sent to an address. */
export const lastEmailedCode = (server: Server, address: string): string =>
  server.outbox.findLast((mail) => mail.to === address)!.code

/** Creates an account with this password and signs the client in; returns the account's id. */
export async function signUp(
  server: Server,
  client: SupabaseClient,
  email: string,
  password = 'secret-1',
): Promise<string> {
  await client.auth.signUp({ email, password })
  const { data, error } = await client.auth.verifyOtp({
    email,
    token: lastEmailedCode(server, email),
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
