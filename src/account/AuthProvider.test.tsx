// @vitest-environment happy-dom
import type { Session } from '@supabase/supabase-js'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '@/platform/storage'
import { type Auth, AuthProvider, useAuth, useSignedIn } from './AuthProvider'
import { lastUserKey } from './identity'

const fake = vi.hoisted(() => ({
  cached: (_: string | null) => {},
  event: (_name: string, _session: Session | null) => {},
  profile: (_userId: string): Promise<object> => Promise.resolve({ data: null, error: null }),
}))
vi.mock('@/backend/storedSession', () => ({
  cachedUserId: () => new Promise((resolve) => (fake.cached = resolve)),
}))
vi.mock('@/backend/client', () => ({
  backend: {
    rpc: async () => ({ data: true }),
    auth: {
      onAuthStateChange(listener: typeof fake.event) {
        fake.event = listener
        return { data: { subscription: { unsubscribe() {} } } }
      },
      getSession: async () => ({ data: { session: null } }),
    },
    from: () => ({
      select: () => ({ eq: (_: string, id: string) => ({ maybeSingle: () => fake.profile(id) }) }),
    }),
  },
}))
// Send requests without refreshing the session first: that has its own tests.
vi.mock('@/backend/session', () => ({ withSessionRetry: (_: unknown, request: () => unknown) => request() }))

const sessionOf = (id: string) => ({ access_token: `token of ${id}`, user: { id } }) as Session
let auth: Auth
let signedIn: boolean
function Reader() {
  auth = useAuth()
  signedIn = useSignedIn()
  return null
}
let unmount = () => {}

async function start() {
  const root = createRoot(document.createElement('div'))
  await act(async () =>
    root.render(
      <AuthProvider>
        <Reader />
      </AuthProvider>,
    ),
  )
  unmount = () => act(() => root.unmount())
}
beforeEach(async () => {
  await storage.remove(lastUserKey)
  ;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true
  await start()
})
afterEach(() => unmount())

test('offline, the device’s data still belongs to the stored user until a sign-out', async () => {
  expect([auth.identity, auth.loading]).toEqual([null, true])
  await act(async () => fake.cached('ann'))
  expect(auth.identity).toBe('ann')
  await act(async () => fake.event('INITIAL_SESSION', null))
  await act(async () => fake.cached('ann'))
  expect([auth.identity, auth.loading, auth.user]).toEqual(['ann', false, null])
  await act(async () => fake.event('SIGNED_OUT', null))
  await act(async () => fake.cached(null))
  expect(auth.identity).toBe('anon')
})

test('the identity is "anon" once the device has found no stored user', async () => {
  expect(auth.identity).toBeNull()
  await act(async () => fake.cached(null))
  expect(auth.identity).toBe('anon')
})

test('a sign-out in another window takes effect, even if it came before this window was listening', async () => {
  await act(async () => fake.cached('ann'))
  await act(async () => fake.event('INITIAL_SESSION', null))
  await act(async () => fake.cached(null))
  expect(auth.identity).toBe('anon')
})

test('a user who signs in replaces the stored one, even while the session cannot be refreshed', async () => {
  await act(async () => fake.cached('ann'))
  await act(async () => fake.event('SIGNED_IN', sessionOf('bob')))
  expect(auth.identity).toBe('bob')
  await act(async () => fake.event('TOKEN_REFRESHED', null))
  expect(auth.identity).toBe('bob')
})

test('a profile is shown only for its own user, and stays after a failed read', async () => {
  let late = (_: object) => {}
  fake.profile = () => new Promise((resolve) => (late = resolve))
  await act(async () => fake.cached(null))
  await act(async () => fake.event('SIGNED_IN', sessionOf('ann')))
  const ann = late
  fake.profile = async () => ({ data: { username: 'bob', display_name: null }, error: null })
  await act(async () => fake.event('SIGNED_IN', sessionOf('bob')))
  await act(async () => ann({ data: { username: 'ann' }, error: null }))
  fake.profile = async () => ({ data: null, error: { message: 'no' } })
  await act(async () => void (await auth.refreshProfile()))
  expect(auth.profile).toEqual({ username: 'bob', displayName: null })
})

test('a player who starts the app offline is still signed in, under their name, until the session is ended', async () => {
  fake.profile = async () => ({ data: { username: 'ann', display_name: 'Ann' }, error: null })
  await act(async () => fake.cached(null))
  await act(async () => fake.event('SIGNED_IN', sessionOf('ann')))
  unmount()
  await start()
  await act(async () => fake.event('INITIAL_SESSION', null))
  await act(async () => fake.cached('ann'))
  expect([signedIn, auth.user, auth.profile]).toEqual([true, null, { username: 'ann', displayName: 'Ann' }])
  await act(async () => fake.event('SIGNED_OUT', null))
  expect([signedIn, auth.profile]).toEqual([false, null])
  unmount()
  await start()
  await act(async () => fake.event('INITIAL_SESSION', null))
  await act(async () => fake.cached(null))
  expect([signedIn, auth.identity]).toEqual([false, 'ann'])
})
