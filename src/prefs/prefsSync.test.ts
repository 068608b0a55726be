/*
 * Runs syncs against a test server, with phones that each have their own modules, storage and
 * sign-in. A test changes a phone's stored texts directly, syncs, and looks at the storage, at the
 * account's rows or at the keys reported as taken. The wrapped `fetch` is steered by `offline`,
 * `answersLost` and `onWrite`; all tests share these, so a test that sets one must put it back.
 * The last part calls `mergeOne` directly, without a sync.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { startServer } from '../../server/server'
import { connect, signUp } from '../../server/testing'

let server: Awaited<ReturnType<typeof startServer>>
const realFetch = globalThis.fetch
let offline = false
let answersLost = false
let onWrite = () => {}

beforeAll(async () => {
  server = await startServer()
  vi.stubEnv('EXPO_PUBLIC_BACKEND_URL', server.url)
  // Only POST requests are disturbed, so a sync can still read the account's rows while its own
  // can't be sent. `offline` rejects before the request leaves; `answersLost` lets the server act
  // on it and then drops the answer.
  globalThis.fetch = (input, init) => {
    if (init?.method === 'POST') onWrite()
    return offline && init?.method === 'POST'
      ? Promise.reject(new TypeError('Network request failed'))
      : realFetch(input, init).then((answer) => {
          if (answersLost && init?.method === 'POST') throw new TypeError('Network request failed')
          return answer
        })
  }
})
afterAll(async () => {
  globalThis.fetch = realFetch
  await server.close()
})

const SORT = 'quorvel.prefs.unitSort'
const LEGENDS = 'quorvel.prefs.showLegends'
const UNFINISHED = 'quorvel.prefs.hideUnfinishedLists'

/** A device with its own modules and storage, signed in to the account. */
async function phone(email: string, texts: Record<string, string> = {}) {
  vi.resetModules()
  const prefs = await import('./prefsSync')
  const { backend } = await import('@/backend/client')
  const { data } = await backend.auth.signInWithPassword({ email, password: 'secret-1' })
  const store = createMemoryStore(texts)
  const taken: (readonly string[])[] = []
  prefs.installPrefsCloud(store)
  prefs.onRemotePrefs((keys) => taken.push(keys))
  prefs.setPrefsUser(data.user!.id)
  await prefs.syncPrefs('test')
  return { ...prefs, store, taken, backend, userId: data.user!.id }
}

test('a setting goes from one phone to the other, and so does its removal', async () => {
  await signUp(server, connect(server), 'two@example.com')
  const one = await phone('two@example.com', { [SORT]: 'alpha', [LEGENDS]: '0' })
  const two = await phone('two@example.com', { [SORT]: 'points' })
  // The second phone has never synced, so the account's 'alpha' wins over its own 'points'. Both
  // keys come in one report.
  expect(two.taken).toEqual([[SORT, LEGENDS]])
  expect(two.store.texts.get(SORT)).toBe('alpha')

  two.store.texts.set(SORT, 'category')
  two.store.texts.delete(LEGENDS)
  await two.syncPrefs('test')
  await one.syncPrefs('test')
  expect([one.store.texts.get(SORT), one.store.texts.has(LEGENDS)]).toEqual(['category', false])
})

test('a change from a phone whose clock is behind still reaches the others', async () => {
  await signUp(server, connect(server), 'clock@example.com')
  const one = await phone('clock@example.com', { [SORT]: 'alpha' })
  const two = await phone('clock@example.com')
  // With the clock a minute back, the phone's change falls before the time of the row it replaces,
  // and still has to win. Only `Date` is faked, so real timers go on.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 60_000 })
  two.store.texts.set(SORT, 'points')
  await two.syncPrefs('test')
  vi.useRealTimers()
  await one.syncPrefs('test')
  await two.syncPrefs('test')
  expect([one, two].map(({ store }) => store.texts.get(SORT))).toEqual(['points', 'points'])
})

test('a change that could not be sent is sent by the next sync, not undone', async () => {
  await signUp(server, connect(server), 'failed@example.com')
  const one = await phone('failed@example.com', { [SORT]: 'alpha' })
  one.store.texts.set(SORT, 'points')
  offline = true
  // The account still has 'alpha' after this, so the next sync must see 'points' as a change that
  // is yet to be sent.
  await one.syncPrefs('test')
  offline = false
  await one.syncPrefs('test')
  expect(one.store.texts.get(SORT)).toBe('points')
  const { data } = await one.backend.from('user_prefs').select('value').eq('key', SORT).single()
  expect(data).toEqual({ value: 'points' })
})

test('the newest change is kept if the answer to an earlier one was lost', async () => {
  await signUp(server, connect(server), 'lost@example.com')
  const one = await phone('lost@example.com')
  one.store.texts.set(SORT, 'points')
  answersLost = true
  // The server now has 'points', but the phone was told that sending failed. The next sync finds
  // 'category' here and 'points' there, and mustn't take the latter for a change made by another
  // phone.
  await one.syncPrefs('test')
  answersLost = false
  one.store.texts.set(SORT, 'category')
  await one.syncPrefs('test')
  expect(one.store.texts.get(SORT)).toBe('category')
})

test('a phone with a full disk sends no settings, so that an old value can’t come back and replace a newer one', async () => {
  await signUp(server, connect(server), 'full@example.com')
  const one = await phone('full@example.com', { [SORT]: 'alpha' })
  one.store.texts.set(SORT, 'points')
  // Were 'points' sent although the phone can't note that, the next sync could take it for another
  // phone's newer change and undo 'category'.
  const full = vi.spyOn(one.store, 'setMany').mockRejectedValue(new Error('the disk is full'))
  await one.syncPrefs('test')
  full.mockRestore()
  one.store.texts.set(SORT, 'category')
  await one.syncPrefs('test')
  expect(one.store.texts.get(SORT)).toBe('category')
})

test('a phone without a setting takes the account’s, even if that is older than the phone’s first sync', async () => {
  await signUp(server, connect(server), 'early@example.com')
  const one = await phone('early@example.com')
  const { userId, backend, store } = one
  // The phone has synced before this row appears, and the row's date is long past. It is taken all
  // the same, because the phone has no value of its own to set against it.
  await backend
    .from('user_prefs')
    .insert({ user_id: userId, key: SORT, value: 'alpha', updated_at: '2020-01-01' })
  await one.syncPrefs('test')
  expect(store.texts.get(SORT)).toBe('alpha')
})

test('another phone’s change is reported before this phone’s changes are sent', async () => {
  await signUp(server, connect(server), 'slow@example.com')
  await phone('slow@example.com', { [SORT]: 'alpha' })
  const told: unknown[] = []
  const two = await phone('slow@example.com')
  await two.backend.from('user_prefs').update({ value: 'points', updated_at: '2099-01-01' }).eq('key', SORT)
  two.store.texts.set(LEGENDS, '0')
  onWrite = () => told.push(two.taken.at(-1))
  await two.syncPrefs('test')
  onWrite = () => {}
  expect(told).toEqual([[SORT]])
})

test('a device that switches accounts takes the new account’s settings, and doesn’t send it those of the old one', async () => {
  await signUp(server, connect(server), 'first@example.com')
  const other = connect(server)
  const otherId = await signUp(server, other, 'second@example.com')
  const row = { user_id: otherId, key: SORT, value: 'points', updated_at: '2020-01-01T00:00:00Z' }
  await other.from('user_prefs').upsert(row)
  // The first sync sends these three settings to the first account. After the switch they still
  // lie in the phone's storage, and mustn't count as choices made in the second account.
  const device = await phone('first@example.com', { [SORT]: 'alpha', [LEGENDS]: '1', [UNFINISHED]: '1' })
  await device.backend.auth.signInWithPassword({ email: 'second@example.com', password: 'secret-1' })
  device.setPrefsUser(otherId)
  await device.syncPrefs('test')
  expect(device.store.texts.get(SORT)).toBe('points')

  // The player changes this setting, so it is sent to the second account. `LEGENDS` isn't.
  device.store.texts.set(UNFINISHED, '0')
  await device.syncPrefs('test')
  // A new phone starts with empty storage, so its texts show just what the second account holds.
  const { texts } = (await phone('second@example.com')).store
  expect([SORT, LEGENDS, UNFINISHED].map((key) => texts.get(key))).toEqual(['points', undefined, '0'])
})

describe('when a sync runs', () => {
  test('three changes 500 ms apart start one sync; calls during a sync start one more', async () => {
    await signUp(server, connect(server), 'runs@example.com')
    const device = await phone('runs@example.com')
    // Each sync calls `from` once here, to read: with no rows and no stored texts there is nothing
    // to send. So the calls count the syncs.
    const reads = vi.spyOn(device.backend, 'from').mockImplementation(() => {
      const answer = Promise.resolve({ data: [], error: null })
      return { select: () => ({ eq: () => answer }), upsert: () => answer } as never
    })
    vi.useFakeTimers()
    device.touchPrefs()
    for (const _ of [1, 2]) {
      await vi.advanceTimersByTimeAsync(500)
      device.touchPrefs()
    }
    // The touches came at 0, 500 and 1000 ms, and each restarts a wait of 1500 ms. The sync is
    // therefore due at 2500 ms: 1499 ms after the last touch nothing has run, and one more starts
    // it.
    await vi.advanceTimersByTimeAsync(1499)
    expect(reads).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    expect(reads).toHaveBeenCalledTimes(1)
    for (const reason of ['a', 'b', 'c']) void device.syncPrefs(reason)
    await vi.advanceTimersByTimeAsync(10_000)
    // One call from before, one for 'a', which starts a sync at once, and one for 'b' and 'c'
    // together, which came while that sync ran.
    expect(reads).toHaveBeenCalledTimes(3)
    device.setPrefsUser(null)
    // Compare later with this number of timers, not with 0: on a busy machine, the backend client may have a timer
    // running.
    const timers = vi.getTimerCount()
    device.touchPrefs()
    expect(vi.getTimerCount()).toBe(timers)
    vi.useRealTimers()
  })
})

// `mergeOne` gets the text here, the row there, what was noted at the last sync, and the present
// time. In its result, `take` is to be stored here, `send` goes to the account and `meta` is to be
// noted; an empty result means that nothing has to be done.
describe('merging one key', async () => {
  const { mergeOne } = await import('./prefsSync')
  const [T, now] = ['2026-01-01T10:00:00.000Z', '2026-01-02T00:00:00.000Z']
  const row = (value: unknown, updated_at = T) => ({ key: 'k', value, updated_at })

  // The noted value tells which side changed: with '0' noted, '1' here and '0' there, the change
  // is ours and is sent. Times are compared as moments, so '10:00:00+00:00' equals '10:00:00.000Z'
  // although the texts differ. '{}' counts as no arrangement: at a first sync, '{"a":1}' here is
  // sent in spite of it, but a newer '{}' from the account replaces an arrangement already noted.
  test.each([
    ['new here, unknown there', '1', undefined, undefined, { send: '1', meta: { v: '1', at: now } }],
    ['absent on both sides', null, undefined, undefined, {}],
    ['different values at the first sync', '1', row('0'), undefined, { take: '0', meta: { v: '0', at: T } }],
    ['changed here', '1', row('0'), { v: '0', at: T }, { send: '1', meta: { v: '1', at: now } }],
    [
      'changed there',
      '0',
      row('1', '2026-01-01T10:00:01+00:00'),
      { v: '0', at: T },
      { take: '1', meta: { v: '1', at: '2026-01-01T10:00:01+00:00' } },
    ],
    ['the same time in another format', '0', row('0', '2026-01-01T10:00:00+00:00'), { v: '0', at: T }, {}],
    ['lost there', '0', undefined, { v: '0', at: T }, { send: '0', meta: { v: '0', at: now } }],
    [
      'older there than at the last sync',
      '1',
      row('0'),
      { v: '1', at: now },
      { send: '1', meta: { v: '1', at: now } },
    ],
    ['removed there', '0', row(null, now), { v: '0', at: T }, { take: null, meta: { v: null, at: now } }],
    ['removed here', null, row('0'), { v: '0', at: T }, { send: null, meta: { v: null, at: now } }],
    [
      'arranged only here',
      '{"a":1}',
      row('{}'),
      undefined,
      { send: '{"a":1}', meta: { v: '{"a":1}', at: now } },
    ],
    ['arranged nowhere', '{}', undefined, undefined, {}],
    [
      'put back there',
      '{"a":1}',
      row('{}', now),
      { v: '{"a":1}', at: T },
      { take: '{}', meta: { v: '{}', at: now } },
    ],
    ['a value that is no text', '{"a":1}', row({ a: 1 }), undefined, { meta: { v: '{"a":1}', at: T } }],
  ])('%s', (_, local, given, meta, decision) => {
    expect(mergeOne(local, given, meta, now)).toEqual(decision)
  })
})
