/*
 * Runs the collection store against a real test server, with several simulated phones signed in to
 * one account. A phone is a store with its own storage and its own connection, which a test can
 * switch off; a new phone on an old storage stands for a restart. Timers are faked while requests
 * are real, so time may only move through the helper that waits for pending answers. Phones also
 * hear each other as browser windows unless a test clears the listeners.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryStore, type MemoryStore } from '@/platform/testing/memoryStore'
import { damage } from '@/sync/damage'
import { startServer } from '../../server/server'
import { connect, signUp } from '../../server/testing'
import { collectionCloud } from './collectionCloud'
import { type CollectionCloud, createCollectionStore } from './collectionStore'
import { setModels, setWant } from './edits'
import { collectionOf, owned } from './testing'

/** All phones share one session of the backend and nothing else. Windows of one browser also share their storage. */
const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient }))
// The client is looked up on each use, because `beforeEach` replaces it for every test. `session`
// has to be hoisted, since mocks are set up before the imports run.
vi.mock('@/backend/client', () => ({
  backend: {
    from: (table: string) => session.client.from(table),
    get auth() {
      return session.client.auth
    },
  },
}))
// The app counts as active throughout, so no sync is started by a return to the foreground.
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))
const windows = vi.hoisted(() => ({ listeners: new Set<(message: unknown) => void>() }))
vi.mock('@/platform/windows', () => ({
  tellOtherWindows: (message: unknown) => {
    // Messages are copied through JSON and delivered by a timer, so windows share no objects and
    // hear nothing until the fake clock moves.
    const told = JSON.stringify(message)
    for (const listener of windows.listeners) setTimeout(() => listener(JSON.parse(told)))
  },
  onOtherWindow: (listener: (message: unknown) => void) => {
    windows.listeners.add(listener)
    return () => windows.listeners.delete(listener)
  },
}))

let server: Awaited<ReturnType<typeof startServer>>
let user: string
let users = 0
const stops: (() => void)[] = []

beforeAll(async () => {
  server = await startServer()
})
afterAll(() => server.close())

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // `setImmediate` isn't in the list and stays real. `answered` needs it to let requests go on
  // while the clock stands still.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  session.client = connect(server)
  // A new user for each test, so that rows left by earlier tests don't matter.
  user = await signUp(server, session.client, `owner-${++users}@example.com`)
})
afterEach(() => {
  // `splice(0)` empties the list while stopping the stores, so none is stopped again after the
  // next test.
  for (const stop of stops.splice(0)) stop()
  vi.useRealTimers()
})

const key = (identity: string) => `quorvel.collection.v1:${identity}`

/** Pending requests of all phones. They have to finish before the fake clock moves on, or they would time out. */
const calls = new Set<Promise<unknown>>()
async function answered() {
  // An answer can lead to another request. The loop therefore gives the stores a turn and looks
  // again until no request is left.
  while (calls.size) {
    await Promise.allSettled(calls)
    await new Promise((done) => setImmediate(done))
  }
}

function phone(storage: MemoryStore = createMemoryStore()) {
  const state = { online: true }
  const call = <T>(request: () => Promise<T>): Promise<T | null> => {
    // Being offline looks the same to the store as a failed request: the answer is null, and
    // nothing throws.
    const answer = state.online ? request() : Promise.resolve(null)
    calls.add(answer)
    const gone = () => calls.delete(answer)
    answer.then(gone, gone)
    return answer
  }
  const cloud: CollectionCloud = {
    pull: (id) => call(() => collectionCloud.pull(id)),
    version: (id) => call(() => collectionCloud.version(id)),
    push: (...args) => call(() => collectionCloud.push(...args)),
  }
  const upgrade = async () => collectionOf()
  const store = createCollectionStore({ storage, cloud, upgrade })
  stops.push(store.stop)
  /** Lets time pass, and answers all requests. */
  const quiet = async (ms = 1200) => {
    // Four rounds of `ms` pass, so the default lets 4.8 seconds go by. Several rounds leave time
    // for a sync that is started by the result of an earlier one.
    for (let round = 0; round < 4; round++) {
      // In steps, so that no request times out.
      for (let passed = 0; passed < ms; passed += 1000) {
        await vi.advanceTimersByTimeAsync(Math.min(1000, ms - passed))
        await answered()
      }
    }
  }
  return {
    store,
    storage,
    state,
    quiet,
    models: () =>
      Object.fromEntries(
        store.data.getState().collection.entries.map((entry) => [entry.unitId, entry.models]),
      ),
    add: (unitId: string, models: number) =>
      store.edit((now, at) => setModels(now, { factionId: 'orks', unitId }, models, at)),
    async signIn(identity = user) {
      store.follow(identity, identity === 'anon' ? null : identity)
      await quiet()
    },
  }
}

/**
 * Returns undefined if the account has no row yet. The ids are sorted because a merge may order
 * entries differently.
 */
const inCloud = async () => {
  const { data } = await session.client.from('collections').select('data').maybeSingle()
  return data?.data.entries.map((entry: { unitId: string }) => entry.unitId).sort()
}

test('models that two phones add offline end up on both', async () => {
  const [a, b] = [phone(), phone()]
  // Without listeners the phones can't tell each other anything, so whatever arrives must have
  // come through the cloud.
  windows.listeners.clear()
  await a.signIn()
  await b.signIn()
  // Signing in with an empty collection doesn't create a row.
  expect(await inCloud()).toBe(undefined)
  a.state.online = b.state.online = false
  a.add('boyz', 20)
  b.add('nobz', 5)
  await a.quiet()
  await b.quiet()
  a.state.online = b.state.online = true
  await b.quiet(5000)
  await a.quiet(5000)
  expect(await inCloud()).toEqual(['boyz', 'nobz'])
  await b.quiet(15_000)
  const both = { boyz: 20, nobz: 5 }
  // The phone that wrote first receives the other phone's models when it is restarted.
  for (const { storage } of [a, b]) {
    // A restarted phone reads the old storage and is online again, so it loads the account's
    // latest row.
    const back = phone(storage)
    await back.signIn()
    expect(back.models()).toEqual(both)
  }
  b.add('gretchin', 10)
  await b.quiet()
  expect(b.models()).toEqual({ ...both, gretchin: 10 })
})

test('counts made on another phone arrive while the shelves are open', async () => {
  const [a, b] = [phone(), phone()]
  windows.listeners.clear()
  await a.signIn()
  await b.signIn()
  b.add('boyz', 15)
  await b.quiet()
  // `watch` is what the open shelves use to keep asking for newer rows. It returns its own stop
  // function, which is called after the test.
  stops.push(a.store.watch())
  await a.quiet(5000)
  expect(a.models()).toEqual({ boyz: 15 })
  b.add('boyz', 30)
  await b.quiet()
  await a.quiet(5000)
  expect(a.models()).toEqual({ boyz: 30 })
})

test('a phone doesn’t overwrite what another phone has added since its last sync, even if the collection’s `updatedAt` is still the same', async () => {
  const [a, b, c] = [phone(), phone(), phone()]
  windows.listeners.clear()
  await a.signIn()
  a.state.online = false
  a.add('boyz', 20)
  await b.signIn()
  b.add('nobz', 5)
  await b.quiet()
  // C loads the row that B wrote, whose time is the latest of all.
  await c.signIn()
  a.state.online = true
  await a.quiet(5000)
  expect(a.models()).toEqual({ boyz: 20, nobz: 5 })
  // A's merge contains B's edit, which is later than A's own, so the collection's `updatedAt` is
  // still the one that C has loaded. If C trusted it and wrote its own copy over the row, the boyz
  // would be lost.
  c.add('gretchin', 10)
  await c.quiet()
  expect(await inCloud()).toEqual(['boyz', 'gretchin', 'nobz'])
})

test.each([
  ['models come along', owned('boyz', 5), { boyz: 5 }],
  ['a wish alone stays', owned('boyz', 0, { want: 5 }), {}],
])(
  'the first sign-in moves models into the account, but not wishes alone: %s',
  async (_, entry, expected) => {
    const { signIn, models, storage } = phone()
    storage.texts.set(key('anon'), JSON.stringify(collectionOf(entry)))
    await signIn('anon')
    await signIn()
    expect(models()).toEqual(expected)
    // `boyz` in `expected` doubles as a flag for models that moved. Only then is the signed-out
    // copy removed; a wish alone stays on the device and creates no row.
    expect(storage.texts.has(key('anon'))).toBe(!('boyz' in expected))
    expect(await inCloud()).toEqual('boyz' in expected ? ['boyz'] : undefined)
  },
)

test('signing in on a new phone adds its models to the account, and each unit keeps the greater count, even if the phone is offline at first', async () => {
  const [a, b] = [phone(), phone()]
  windows.listeners.clear()
  await a.signIn()
  a.add('boyz', 20)
  a.add('nobz', 5)
  await a.quiet()
  await b.signIn('anon')
  b.add('boyz', 1)
  // This leaves an entry with 0 models that is newer than A's 20. The greater count has to win
  // here, not the later time.
  b.add('boyz', 0)
  b.add('nobz', 10)
  b.add('gretchin', 10)
  b.state.online = false
  await b.signIn()
  // Both new phones start online, though B went offline before it signed in. What B added while
  // offline has to be found in its storage and reach the account.
  const [restarted, back] = [phone(b.storage), phone(a.storage)]
  await restarted.signIn()
  await back.signIn()
  for (const { models } of [restarted, back]) expect(models()).toEqual({ boyz: 20, nobz: 10, gretchin: 10 })
})

test('if an offline player adds models entered while signed out to the account, a greater count made on another phone is kept', async () => {
  const [a, b] = [phone(), phone()]
  windows.listeners.clear()
  await a.signIn()
  a.add('boyz', 10)
  await a.quiet()
  await b.signIn()
  b.add('boyz', 30)
  await b.quiet()
  a.state.online = false
  await a.signIn('anon')
  a.add('boyz', 20)
  await a.signIn()
  await a.store.answerOffer(true)
  await a.quiet()
  // Offline, A only knows its own 10, so the offered 20 wins for now. Once online, B's 30 is
  // greater and stays.
  expect(a.models()).toEqual({ boyz: 20 })
  const back = phone(a.storage)
  await back.signIn()
  expect(back.models()).toEqual({ boyz: 30 })
})

test('a lower count made offline isn’t undone by the account’s older one if the unit was also counted while signed out', async () => {
  const { signIn, quiet, add, models, state, store, storage } = phone()
  await signIn()
  add('boyz', 30)
  await quiet()
  state.online = false
  add('boyz', 5)
  await signIn('anon')
  add('boyz', 10)
  await signIn()
  await store.answerOffer(true)
  await vi.advanceTimersByTimeAsync(100)
  // The account's 30 is what this phone itself had lowered to 5, so it mustn't come back as the
  // greater count. Of 5 and the signed-out 10, the 10 remains, also after the sync.
  expect(models()).toEqual({ boyz: 10 })
  const back = phone(storage)
  await back.signIn()
  expect(back.models()).toEqual({ boyz: 10 })
})

test('models entered while signed out are offered to an account that already has some, and stay out of it if declined', async () => {
  const { signIn, add, models, storage, store } = phone()
  await signIn()
  add('boyz', 10)
  add('nobz', 1)
  await signIn('anon')
  expect(models()).toEqual({})
  add('boyz', 5)
  await signIn()
  // The account has 10 boyz, more than the 5 entered while signed out, so there is nothing to
  // offer.
  expect(store.data.getState().offer).toBe(0)
  add('boyz', 4)
  await signIn('anon')
  add('nobz', 3)
  add('gretchin', 20)
  await signIn()
  // The offer is 20 gretchin and the 2 nobz above the account's 1. The 5 boyz aren't offered,
  // although the account was lowered to 4 in the meantime.
  expect([store.data.getState().offer, models()]).toEqual([22, { boyz: 4, nobz: 1 }])
  await store.answerOffer(false)
  await signIn('anon')
  expect(models()).toEqual({ boyz: 5, nobz: 3, gretchin: 20 })
  vi.advanceTimersByTime(1000)
  add('gretchin', 30)
  await signIn()
  // Only the gretchin counted since then are offered. The 3 nobz were declined and aren't asked
  // about again.
  expect(store.data.getState().offer).toBe(30)
  await store.answerOffer(true)
  await signIn('anon')
  // The accepted gretchin leave the signed-out collection, while the declined units stay there.
  expect(models()).toEqual({ boyz: 5, nobz: 3 })
  const back = phone(storage)
  await back.signIn()
  expect(back.models()).toEqual({ boyz: 4, nobz: 1, gretchin: 30 })
  expect(await inCloud()).toEqual(['boyz', 'gretchin', 'nobz'])
})

test('a damaged collection is set aside once, and later edits are kept', async () => {
  const { signIn, add, storage, models } = phone()
  storage.texts.set(key('anon'), '{"entries":[{')
  await signIn('anon')
  expect(damage.getState().isFound).toBe(true)
  add('boyz', 5)
  await vi.advanceTimersByTimeAsync(10)
  expect(models()).toEqual({ boyz: 5 })
  expect(storage.texts.get(`${key('anon')}.unreadable`)).toBe('{"entries":[{')
  const again = phone(storage)
  await again.signIn('anon')
  expect(again.models()).toEqual({ boyz: 5 })
  // One text is the collection and the other the damaged original. The second start finds a valid
  // collection, so it sets nothing aside again.
  expect([...storage.texts.keys()]).toHaveLength(2)
})

test('if the device’s storage can’t be read, nothing is lost, and models added then are merged in later', async () => {
  const { signIn, add, storage, models, store } = phone()
  const kept = JSON.stringify(collectionOf(owned('boyz', 5)))
  storage.texts.set(key('anon'), kept)
  storage.fail = true
  await signIn('anon')
  expect(store.data.getState().unread).toBe(true)
  // The stored collection is still unread, so this edit lives in memory only. Writing it out would
  // replace the 5 boyz.
  add('nobz', 3)
  storage.fail = false
  await vi.advanceTimersByTimeAsync(10_000)
  expect(storage.texts.get(key('anon'))).toBe(kept)
  // The first edit after the storage works again leads to another read, and the stored boyz are
  // merged with what was added meanwhile.
  add('gretchin', 10)
  await vi.advanceTimersByTimeAsync(100)
  expect(models()).toEqual({ boyz: 5, nobz: 3, gretchin: 10 })
  await store.saved()
  expect([...storage.texts.keys()]).toEqual([key('anon')])
})

test('two windows of one browser keep the edits of both', async () => {
  const storage = createMemoryStore()
  const [one, other] = [phone(storage), phone(storage)]
  await one.signIn('anon')
  await other.signIn('anon')
  one.add('boyz', 20)
  other.add('nobz', 5)
  // The clock hasn't moved since the windows opened, so neither has heard of the other's edit.
  // This second edit would erase the nobz if a window simply saved its own copy.
  one.store.edit((now, at) => setWant(now, { factionId: 'orks', unitId: 'boyz' }, 1, at))
  await vi.advanceTimersByTimeAsync(100)
  const after = phone(storage)
  await after.signIn('anon')
  expect(after.models()).toEqual({ boyz: 20, nobz: 5 })
})
