import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { storage } from '@/platform/storage'
import { userItemStorageKeys } from '@/sync/itemKind'
import { startServer } from '../../server/server'
import { connect, lastEmailedCode, signUp } from '../../server/testing'

const activity = vi.hoisted(() => ({ tell: (_: string) => {} }))
vi.mock('@/platform/appState', () => ({
  onAppActivity: (listener: (activity: string) => void) => {
    activity.tell = listener
    return () => {}
  },
}))
const probe = vi.hoisted(() => vi.fn())
vi.mock('@/backend/socketCheck', () => ({ checkSocketOnResume: probe, RESUME_AWAY_MS: 5000 }))

let server: Awaited<ReturnType<typeof startServer>>
let accounts: typeof import('./accounts')
let identity: typeof import('./identity')
let backend: typeof import('@/backend/client').backend
let cachedUserId: typeof import('@/backend/storedSession').cachedUserId
const realFetch = globalThis.fetch
const requests: string[] = []
let offline = false
/** If set, requests to the server wait for this promise. */
let held: Promise<void> | undefined

beforeAll(async () => {
  server = await startServer()
  vi.stubEnv('EXPO_PUBLIC_BACKEND_URL', server.url)
  globalThis.fetch = (input, init) => {
    if (offline) return Promise.reject(new TypeError('Network request failed'))
    requests.push(`${init?.method ?? 'GET'} ${String(input).replace(server.url, '')}`)
    return held ? held.then(() => realFetch(input, init)) : realFetch(input, init)
  }
  accounts = await import('./accounts')
  identity = await import('./identity')
  ;({ backend } = await import('@/backend/client'))
  ;({ cachedUserId } = await import('@/backend/storedSession'))
})
afterAll(async () => {
  globalThis.fetch = realFetch
  await server.close()
})
beforeEach(() => {
  offline = false
  held = undefined
  requests.length = 0
})

async function signedUp(email: string, password = 'secret-1') {
  expect(await accounts.signUpWithPassword(` ${email.toUpperCase()} `, password)).toEqual({
    needsConfirmation: true,
  })
  expect(await accounts.verifyCode(email, ` ${lastEmailedCode(server, email)} `, 'signup')).toEqual({})
  return (await backend.auth.getSession()).data.session!.user.id
}

test('a wrong current password changes nothing and leaves the session alone', async () => {
  const email = 'change@example.com'
  const id = await signedUp(email)
  requests.length = 0
  const outcome = await accounts.changePassword(email, { current: 'wrong-1' }, 'secret-2')
  expect(outcome).toEqual({ error: 'That isn’t your current password.' })
  expect(requests.filter((request) => request.includes('/user'))).toEqual([])
  expect(await cachedUserId()).toBe(id)
  expect(await accounts.changePassword(email, { current: 'secret-1' }, 'secret-2')).toEqual({})
  await expect.poll(() => requests).toContain('POST /auth/v1/logout?scope=local')
  expect((await backend.auth.getUser()).data.user?.id).toBe(id)

  expect(await accounts.sendProofCode(email)).toEqual({})
  const wrong = await accounts.changePassword(email, { code: '000' }, 'secret-3')
  expect(wrong).toEqual({ error: 'That code isn’t right, or it has expired.' })
  const code = lastEmailedCode(server, email)
  const old = await accounts.changePassword(email, { code }, 'secret-2')
  expect(old).toEqual({ error: 'That’s your password already. Choose a new one.' })
  expect(await accounts.changePassword(email, { code }, 'secret-3')).toEqual({})
  expect(await accounts.signInWithPassword(email, 'secret-3')).toEqual({})
})

test('a device whose session was ended by another one is told how to change the password', async () => {
  const email = 'left@example.com'
  await signedUp(email)
  const other = connect(server)
  await other.auth.signInWithPassword({ email, password: 'secret-1' })
  await other.auth.signOut()
  const { error } = await accounts.changePassword(email, { current: 'secret-1' }, 'secret-2')
  expect(error).toBe('For your safety, sign out and sign in again, then change your password.')
  expect(await accounts.signInWithPassword(email, 'secret-1')).toEqual({})
})

test('if a sign-up’s code is accepted but the answer gets lost, the next try succeeds', async () => {
  const email = 'unheard@example.com'
  await accounts.signUpWithPassword(email, 'secret-1')
  const code = lastEmailedCode(server, email)
  const confirm = (password?: string) => accounts.verifyCode(email, code, 'signup', password)
  expect((await accounts.verifyCode(email, '00000000', 'signup', 'secret-1')).error).toContain('isn’t right')
  expect((await connect(server).auth.verifyOtp({ email, token: code, type: 'signup' })).error).toBeNull()
  expect((await confirm()).error).toContain('isn’t right')
  expect(await confirm('secret-1')).toEqual({})
})

test('a sign-up code only works on the network on which it was requested; on another one, the player can get a new code', async () => {
  const email = 'moved@example.com'
  await realFetch(`${server.url}/auth/v1/signup`, {
    method: 'POST',
    headers: { 'x-forwarded-for': '203.0.113.9' },
    body: JSON.stringify({ email, password: 'secret-1' }),
  })
  const confirm = () => accounts.verifyCode(email, lastEmailedCode(server, email), 'signup', 'secret-1')
  expect((await confirm()).error).toContain('have it sent again')
  expect((await accounts.resendSignupCode(email, 'secret-1')).error).toBeUndefined()
  expect(await confirm()).toEqual({})
})

test('signing up with an address that has an account says so, and sends no code', async () => {
  await signedUp('twice@example.com')
  const sent = server.outbox.length
  const { error } = await accounts.signUpWithPassword('twice@example.com', 'other-1')
  expect(error).toContain('already has an account')
  expect(server.outbox).toHaveLength(sent)
})

test('offline, every operation fails with a readable message, and the session stays', async () => {
  const id = await signedUp('offline@example.com')
  offline = true
  const { error } = await accounts.signInWithPassword('offline@example.com', 'secret-1')
  expect(error).toBe('Couldn’t reach Quorvel. Check your connection and try again.')
  expect((await accounts.deleteAccount(id)).error).toBe(error)
  const { saveDisplayName } = await import('@/shell/account/displayName')
  expect((await saveDisplayName(id, 'Stormlord')).error).toBe(error)
  expect(await cachedUserId()).toBe(id)
})

test('an expired session is kept if the app starts without a network and cannot refresh it', async () => {
  const id = await signedUp('expired@example.com')
  const key = (backend.auth as unknown as { storageKey: string }).storageKey
  const session = JSON.parse((await storage.get(key))!)
  const expired = JSON.stringify({ ...session, expires_at: Math.floor(Date.now() / 1000) - 60 })
  offline = true
  vi.resetModules()
  const device = await import('@/platform/storage')
  await device.storage.set(key, expired)
  vi.useFakeTimers()
  const restarted = await import('@/backend/client')
  const events: string[] = []
  const { data } = restarted.backend.auth.onAuthStateChange((event) => events.push(event))
  await vi.advanceTimersByTimeAsync(120_000)
  vi.useRealTimers()
  expect([events, await cachedUserId()]).toEqual([['INITIAL_SESSION'], id])
  data.subscription.unsubscribe()
  await restarted.backend.auth.stopAutoRefresh()
})

test.each([
  ['the account’s other sessions', 'everywhere@example.com', false],
  ['the account’s other sessions, except a new one on this device', 'again@example.com', true],
])(
  'signing out removes the session from the device at once, and in the background ends %s',
  async (_, email, again) => {
    await signedUp(email)
    const other = connect(server)
    await other.auth.signInWithPassword({ email, password: 'secret-1' })
    const stop = identity.watchAccount()
    await expect.poll(() => identity.account.getState().session).not.toBeNull()
    // The token has expired, as after hours in the background.
    const session = { ...identity.account.getState().session!, access_token: 'run out', expires_at: 1 }
    identity.account.setState({ session })
    let answer = () => {}
    held = new Promise<void>((resolve) => (answer = resolve))
    const before = Date.now()
    await accounts.signOut()
    expect(Date.now() - before).toBeLessThan(1000)
    expect(await cachedUserId()).toBeNull()
    expect(identity.account.getState().session).toBeNull()
    await expect.poll(() => requests).toContain('POST /auth/v1/token?grant_type=refresh_token')
    held = undefined
    if (again) expect(await accounts.signInWithPassword(email, 'secret-1')).toEqual({})
    answer()
    await expect.poll(async () => (await other.auth.refreshSession()).error).not.toBeNull()
    if (again) expect((await backend.auth.refreshSession()).error).toBeNull()
    stop()
  },
)

test('signing out or deleting the account on another device leaves the data on this one', async () => {
  const { account, identityOf, watchAccount } = identity
  const id = await signedUp('elsewhere@example.com')
  const stop = watchAccount()
  /** Lets the token expire, so that the client asks for a new one, which the server refuses. */
  const refusedRefresh = async () => {
    const key = (backend.auth as unknown as { storageKey: string }).storageKey
    const session = JSON.parse((await storage.get(key))!)
    await storage.set(key, JSON.stringify({ ...session, expires_at: 1 }))
    expect((await backend.auth.refreshSession()).error).not.toBeNull()
  }
  const eventually = (read: () => unknown) => expect.poll(read, { timeout: 10_000 })
  await eventually(() => account.getState().session?.user.id).toBe(id)
  await storage.set(`quorvel.rosters.v1:${id}`, '[{"id":"mine"}]')
  const other = connect(server)
  await other.auth.signInWithPassword({ email: 'elsewhere@example.com', password: 'secret-1' })
  await other.auth.signOut({ scope: 'global' })
  await refusedRefresh()
  await eventually(() => account.getState().session).toBeNull()
  expect(identityOf(account.getState())).toBe(id)

  await accounts.signInWithPassword('elsewhere@example.com', 'secret-1')
  await server.db.query('delete from auth.users where id = $1', [id])
  await refusedRefresh()
  await eventually(() => identityOf(account.getState())).toBe('anon')
  expect(await storage.get('quorvel.rosters.v1:anon')).toContain('"mine"')
  stop()
})

test('after signing out offline of an account that was deleted elsewhere, the player gets their data back', async () => {
  const { account, loadCachedAccount: recallAccount, watchAccount } = identity
  const id = await signedUp('ended@example.com')
  let stop = watchAccount()
  await expect.poll(() => account.getState().session?.user.id).toBe(id)
  await storage.set(`quorvel.rosters.v1:${id}`, '[{"id":"kept"}]')
  await server.db.query('delete from auth.users where id = $1', [id])
  offline = true
  await accounts.signOut()
  stop()
  offline = false
  stop = watchAccount()
  await expect.poll(() => storage.keys('quorvel.ended')).toHaveLength(1)
  stop()
  await recallAccount()
  expect(await storage.get('quorvel.rosters.v1:anon')).toContain('"kept"')
  expect(await storage.keys('quorvel.ended')).toEqual([])
})

test('after an account is deleted, its data on the device stays available without signing in', async () => {
  const id = await signedUp('deleted@example.com')
  const notes = userItemStorageKeys('quorvel.notes', 'active')(id)
  await storage.setMany([
    [`quorvel.rosters.v1:${id}`, '[{"id":"a"},{"id":"b"}]'],
    ['quorvel.rosters.v1:anon', '[{"id":"b","old":true},{"id":"c"}]'],
    [`quorvel.activeRoster.v1:${id}`, 'a'],
    [`quorvel.activeRoster.v1:${id}@10e`, 'b'],
    [`quorvel.rosters.deleted.v1:${id}`, '[{"id":"x","at":"2026"}]'],
    ['quorvel.rosters.v1:somebody', '[]'],
    [notes.items, '[{"id":"n"}]'],
    [notes.extras.active, 'n'],
    ...[notes.deleted, notes.seen, notes.declined].map((key) => [key, '[]'] as const),
    [`quorvel.killteam.rosters.v1:${id}`, '[{"id":"a"}]'],
    [`quorvel.killteam.battle.v1:${id}`, '{}'],
    ['quorvel.killteam.battle.v1', '{"id":"signed out"}'],
    [`quorvel.battleSession.v1:${id}`, '{}'],
    ['quorvel.battleSession.v1:anon', '{"round":3}'],
    [`quorvel.killteam.rosters.v1.seen:${id}`, '[]'],
    [`quorvel.collection.v1:${id}`, '{"entries":[1],"v":2}'],
    ['quorvel.collection.v1:anon', '{"entries":[2]}'],
    [`quorvel.profile.v1:${id}`, '{"username":"ann"}'],
    ['quorvel.prefs.cloud.v1', `{"user":"${id}","keys":{}}`],
  ])
  expect(await accounts.deleteAccount(id)).toEqual({})
  expect(await storage.keys('quorvel.prefs')).toEqual([])
  expect((await storage.keys('quorvel.')).filter((key) => key.includes(id))).toEqual([])
  const active = 'quorvel.activeRoster.v1:anon'
  expect(await storage.getMany(['quorvel.rosters.v1:anon', active, `${active}@10e`])).toEqual([
    '[{"id":"a"},{"id":"b"},{"id":"c"}]',
    'a',
    'b',
  ])
  expect(await storage.get('quorvel.rosters.deleted.v1:anon')).toBeNull()
  expect(await storage.keys('quorvel.profile')).toEqual([])
  expect((await storage.keys('quorvel.notes')).sort()).toEqual([
    'quorvel.notes.active.v1:anon',
    'quorvel.notes.v1:anon',
  ])
  expect(await storage.get('quorvel.collection.v1:anon')).toBe('{"entries":[1,2],"v":2}')
  expect(await storage.keys('quorvel.killteam')).toEqual([
    'quorvel.killteam.battle.v1',
    'quorvel.killteam.rosters.v1',
    'quorvel.killteam.waiting.v1',
  ])
  expect(await storage.get('quorvel.killteam.waiting.v1')).toBe('[{"id":"signed out"}]')
  expect(await storage.getMany(await storage.keys('quorvel.battleSession'))).toEqual(['{}', '{"round":3}'])
  expect(await cachedUserId()).toBeNull()
  expect((await accounts.signInWithPassword('deleted@example.com', 'secret-1')).error).toBe(
    'This email and password don’t match. Check both, or have a code emailed to you instead.',
  )
})

describe('the stored session', () => {
  test.each(['not json', '{}', '{"user":{"id":""}}', '{"user":{"id":7}}'])(
    '%s identifies no user',
    async (text) => {
      const key = (backend.auth as unknown as { storageKey: string }).storageKey
      await storage.set(key, text)
      expect(await cachedUserId()).toBeNull()
      await storage.remove(key)
    },
  )

  test('a failed table read is not retried', async () => {
    offline = true
    const before = Date.now()
    expect((await backend.from('rosters').select('id')).error).not.toBeNull()
    expect(Date.now() - before).toBeLessThan(900)
  })
})

test.each([
  [['inactive', 3000, 'background', 2000, 'active'], 0],
  [['inactive', 3000, 'background', 2001, 'active'], 1],
  [['background', 4000, 'active', 4000, 'background', 4000, 'active'], 0],
])(
  'after the app states and pauses (in ms) %j, the app checks %i times whether its connection is still alive',
  (steps, times) => {
    probe.mockClear()
    vi.useFakeTimers({ toFake: ['Date'] })
    for (const step of steps) {
      if (typeof step === 'number') vi.setSystemTime(Date.now() + step)
      else activity.tell(step)
    }
    vi.useRealTimers()
    expect(probe).toHaveBeenCalledTimes(times)
  },
)

test('the check whether the connection is still alive gets an answer from a real server', async () => {
  const { checkSocketOnResume } =
    await vi.importActual<typeof import('@/backend/socketCheck')>('../backend/socketCheck')
  const client = connect(server)
  await signUp(server, client, 'probe@example.com')
  await new Promise((resolve) => client.channel('probe').subscribe(resolve))
  const adapter = (
    client.realtime as unknown as { socketAdapter: { getSocket(): { heartbeatTimeout(): void } } }
  ).socketAdapter
  const missed = vi.spyOn(adapter.getSocket(), 'heartbeatTimeout')
  expect(checkSocketOnResume(client.realtime, 300)).toBe('sent')
  await new Promise((resolve) => setTimeout(resolve, 400))
  expect(missed).not.toHaveBeenCalled()
  await client.removeAllChannels()
})
