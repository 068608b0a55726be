import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { boundedFetch } from '@/backend/boundedFetch'
import { checkSocketOnResume, RESUME_AWAY_MS } from '@/backend/socketCheck'
import { onAppActivity } from '@/platform/appState'
import { onNetworkReturn } from '@/platform/network'
import { sessionStore } from '@/platform/sessionStore'
import { address } from './address'
import { renewingFetch } from './renewingFetch'
import { sessionKey } from './storedSession'

const HEARTBEAT_MS = 15_000

/** Public key of a hosted project; it gives no rights. The server in this repository accepts any text. */
const accessKey = process.env.EXPO_PUBLIC_BACKEND_KEY || 'quorvel'

/** Replaces `WebSocket` where there is none; the client then works without live channels. */
class NoSocket {
  constructor() {
    throw new Error('no WebSocket here')
  }
}
const transport = globalThis.WebSocket ?? (NoSocket as unknown as typeof WebSocket)

function connect(
  auth: NonNullable<Parameters<typeof createClient>[2]>['auth'],
  send = boundedFetch(),
): SupabaseClient {
  const client = createClient(address, accessKey, {
    auth: { detectSessionInUrl: false, ...auth },
    global: { fetch: send },
    realtime: { heartbeatIntervalMs: HEARTBEAT_MS, transport },
  })
  // Turn off the library's own retries (it tries a failed read four times within seven seconds): the stores retry by
  // themselves.
  ;(client as unknown as { rest: { retry: boolean } }).rest.retry = false
  return client
}

/** The token to use instead of a refused one. Renews it, unless another request already has. */
async function tokenInsteadOf(refused: string): Promise<string | undefined> {
  const held = (await backend.auth.getSession()).data.session?.access_token
  if (!held || !refused.endsWith(held)) return held
  return (await backend.auth.refreshSession()).data.session?.access_token
}

/** The one client of the hosted backend. */
export const backend: SupabaseClient = connect(
  {
    storage: sessionStore,
    storageKey: sessionKey,
    persistSession: true,
    autoRefreshToken: true,
    flowType: 'pkce',
  },
  renewingFetch(boundedFetch(), tokenInsteadOf),
)

/** A throwaway client that checks a password or a code without touching the signed-in session. */
export const proofClient = (): SupabaseClient =>
  connect({ persistSession: false, autoRefreshToken: false, storageKey: 'quorvel-proof' })

/** Resolves to a function that tells whether players can sign in through a provider, such as "google". */
export async function fetchProviderAvailability(): Promise<(provider: string) => boolean> {
  const answer = await boundedFetch()(`${address}/auth/v1/settings`, { headers: { apikey: accessKey } })
  const { external } = (await answer.json()) as { external: Record<string, unknown> }
  return (provider) => external[provider] === true
}

let leftAt = 0

onAppActivity((activity) => {
  if (activity === 'active') {
    void backend.auth.startAutoRefresh()
    if (leftAt && Date.now() - leftAt > RESUME_AWAY_MS) checkSocketOnResume(backend.realtime)
    leftAt = 0
  } else {
    void backend.auth.stopAutoRefresh()
    leftAt ||= Date.now()
  }
})

// Reconnect at once: the library itself would wait up to ten seconds for its next attempt.
onNetworkReturn(async () => {
  const { realtime } = backend
  if (realtime.isConnected() || !realtime.getChannels().length) return
  await realtime.disconnect()
  realtime.connect()
})
