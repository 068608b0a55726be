import type { SupabaseClient } from '@supabase/supabase-js'

export const REFRESH_TIMEOUT_MS = 4000
const FRESH_S = 60

type Client = Pick<SupabaseClient, 'auth'>

/** The promise's value, or the fallback when it fails or takes longer. */
export function withTimeout<T, F>(work: PromiseLike<T>, ms: number, fallback: F): Promise<T | F> {
  return new Promise((resolve) => {
    const giveUp = () => {
      clearTimeout(timer)
      resolve(fallback)
    }
    const timer = setTimeout(giveUp, ms)
    work.then((value) => {
      clearTimeout(timer)
      resolve(value)
    }, giveUp)
  })
}

export function isStaleSession(error: unknown): boolean {
  if (!error) return false
  const { code, status, message } = error as { code?: unknown; status?: unknown; message?: unknown }
  return (
    code === 'PGRST301' ||
    status === 401 ||
    /jwt|token|expired|refresh|not authenticated/i.test(String(message ?? ''))
  )
}

/** How long the client library remembers a failed refresh, and doesn't try again. */
const FAILURE_KEPT_MS = 60_000

/**
 * Lets the library refresh the session again if the clock was set back after a failure. Otherwise it might wait for
 * hours.
 */
function forgetFarFailure({ auth }: Client): void {
  const held = auth as unknown as { lastRefreshFailure?: { expiresAt: number } | null }
  if (held.lastRefreshFailure && held.lastRefreshFailure.expiresAt > Date.now() + FAILURE_KEPT_MS)
    held.lastRefreshFailure = null
}

const tryRefresh = (client: Client): Promise<boolean> =>
  withTimeout(
    client.auth.refreshSession().then(() => true),
    REFRESH_TIMEOUT_MS,
    false,
  )

/** Refreshes a session that is about to expire. */
export async function ensureFreshSession(client: Client): Promise<void> {
  forgetFarFailure(client)
  try {
    const answer = await withTimeout(client.auth.getSession(), REFRESH_TIMEOUT_MS, null)
    const expires = answer?.data.session?.expires_at
    if (expires && expires - Math.floor(Date.now() / 1000) <= FRESH_S) await tryRefresh(client)
  } catch {}
}

/** Runs a request; if the backend finds the session stale, refreshes it and runs the request once more. */
export async function withSessionRetry<R extends { error: unknown }>(
  client: Client,
  request: () => PromiseLike<R>,
): Promise<R> {
  await ensureFreshSession(client)
  const result = await request()
  if (!isStaleSession(result.error) || !(await tryRefresh(client))) return result
  return request()
}
