/*
 * Runs simulated phones of one user against a server started for these tests, and checks what the
 * phones and the cloud hold after conflicting edits, deletions, lost answers and clock changes.
 * Each phone has its own storage and a wrapper around the real cloud table that can cut the
 * connection, drop answers or hold back a push. Time is fake: a test sets the clock with `at`,
 * changes items, lets the syncs run with `quiet` or `restart`, and then compares names. Since the
 * phones share one clock, advancing time for one also fires the other's timers.
 */
import { gzipSync } from 'node:zlib'
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { boundedFetch } from '@/backend/boundedFetch'
import { seededRandom } from '@/basics/seededRandom'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { startServer } from '../../server/server'
import { connect, signUp } from '../../server/testing'
import { createCloudTable } from './cloudTable'
import { sendUnsentChanges } from './lastChanges'
import { createSyncedStore, type ItemCloud } from './syncedStore'
import { ITEM_KINDS } from './testing/kinds'

/** Phones of one user share the backend's session and nothing else. */
const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient }))
// The client is looked up at each use, because `beforeEach` replaces it and some tests swap it in
// the middle.
vi.mock('@/backend/client', () => ({
  backend: {
    from: (table: string) => session.client.from(table),
    get auth() {
      return session.client.auth
    },
  },
}))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))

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
  // Other timer functions, such as `setImmediate`, stay real, so that requests to the server can
  // finish without the test advancing time.
  vi.useFakeTimers({
    now: new Date('2026-03-01T10:00:00.000Z'),
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  })
  await server.db.exec('delete from public.rosters; delete from public.system_shelves')
  session.client = connect(server, boundedFetch())
  user = await signUp(server, session.client, `user-${++users}@example.com`)
})
afterEach(() => {
  // `splice(0)` also empties the list, so that the next test doesn't stop these stores again.
  for (const stop of stops.splice(0)) stop()
  vi.useRealTimers()
})

/** The names of a phone's items. */
const named = (phone: { names(): Record<string, string> }) => Object.values(phone.names()).sort()
const APART = ['edited (other version)']

/**
 * Sets the clock without firing any timer; those run only when a test advances time, as `quiet`
 * does.
 */
const at = (clock: string) => vi.setSystemTime(new Date(`2026-03-01T${clock}:00.000Z`))

describe.each(ITEM_KINDS)('$title', ({ kind, table, make }) => {
  type Item = ReturnType<typeof make>
  // Two calls without a clock change in between give the same version of an item. Some tests use
  // this to put a phone's new item into the cloud without the phone's knowledge.
  const made = (id: string) => {
    const now = new Date().toISOString()
    return make({ id, name: `${id} v1`, createdAt: now, updatedAt: now })
  }

  /** `asksWhole`: each sync downloads every item, even those that the phone already has. */
  function phone(asksWhole = false) {
    const storage = createMemoryStore()
    const calls = new Set<Promise<unknown>>()
    const state = { online: true, hears: true, bytes: 0, slow: Promise.resolve() }
    const call = <T>(request: () => Promise<T>, failed: T): Promise<T> => {
      // `online` counts when the request starts, `hears` only when its answer is there. A test can
      // therefore let a request through and still lose the answer.
      const answer = state.online
        ? request().then((given) => (state.hears ? given : failed))
        : Promise.resolve(failed)
      calls.add(answer)
      void answer.finally(() => calls.delete(answer))
      return answer
    }
    const { refusals, ...real } = createCloudTable<Item>(table)
    // The four requests go through `call`; whatever else `real` has is passed on as it is.
    const cloud: ItemCloud<Item> = {
      ...real,
      pull: (id, held) => call(() => real.pull(id, asksWhole ? undefined : held), null),
      version: (...args) => call(() => real.version(...args), null),
      push(id, items, seen, accepted) {
        // Counts what the store tries to send, even if the phone is offline.
        state.bytes += JSON.stringify(items).length
        // The wait is part of the call, so `quiet` waits for a held push too. A push that is
        // already waiting keeps its promise, even if the test then replaces `slow`.
        return call(() => state.slow.then(() => real.push(id, items, seen, accepted)), {
          landed: [],
          settled: false,
        })
      },
      softDelete: (...args) => call(() => real.softDelete(...args), false),
    }
    // `restart` replaces the store, so the functions below must read this variable at each call
    // and not keep the store itself.
    let store = createSyncedStore(storage, kind, cloud)
    // An answer can lead to further requests or timers, hence the inner loop and the four rounds.
    // They advance the clock by 4.8 s, just less than the shortest retry delay of 5 s: a test that
    // wants a retry has to let more time pass.
    const quiet = async () => {
      for (let round = 0; round < 4; round++) {
        await vi.advanceTimersByTimeAsync(1200)
        while (calls.size) await Promise.all(calls)
      }
    }
    const items = () => store.data.getState().items
    return {
      state,
      quiet,
      refusals,
      watch: (id: string) => stops.push(store.watch(id)),
      toldOf: () => store.data.getState().setApart,
      /** Restarts the app, which then reads the cloud. */
      async restart() {
        // The new store knows only what is in the storage, so the last change must have been
        // written before the old store stops.
        await store.saved()
        store.stop()
        store = createSyncedStore(storage, kind, cloud)
        stops.push(store.stop)
        store.follow(user, user)
        await quiet()
      },
      names: () => Object.fromEntries(items().map(({ id, name }) => [id, name])),
      pending: () => store.data.getState().pending,
      add: (id: string) => store.change({ items: [made(id), ...items()] }),
      edit: (id: string, fields: Partial<Item>) =>
        store.replace(id, (item, updatedAt) => ({ ...item, ...fields, updatedAt })),
      delete: (id: string) => store.remove(store.get(id)!),
    }
  }

  /** Two phones of one user that both have the items of these ids. */
  async function twoPhones(...ids: string[]) {
    const phones = [phone(), phone()] as const
    const [a, b] = phones
    await a.restart()
    for (const id of ids) a.add(id)
    // The items must be in the cloud before `b` starts, since `b` can get them only from there.
    await a.quiet()
    await b.restart()
    expect(Object.keys(b.names()).sort()).toEqual([...ids].sort())
    return phones
  }

  // What the cloud holds, read without the phones' simulated connections, so that it also works
  // while they are offline. A deleted item still has a row here.
  const rows = async () => {
    const { data } = await session.client.from(table.table).select('id, data, deleted').order('id')
    return Object.fromEntries(data!.map((row) => [row.id, row.deleted ? 'deleted' : row.data.name]))
  }

  test('an idle phone that edits one item keeps the changes that the other phone has made since', async () => {
    const [a, b] = await twoPhones('l', 'm', 'n')
    at('10:05')
    b.edit('l', { name: 'l v2' })
    b.delete('m')
    await b.quiet()
    at('10:10')
    a.state.bytes = 0
    a.edit('n', { name: 'n v2' })
    await a.quiet()
    expect(await rows()).toEqual({ l: 'l v2', m: 'deleted', n: 'n v2' })
    // The limit is the length of one item plus 10 characters, so `a` can have sent only `n`, and
    // only once. Sending its outdated `l` and `m` as well would exceed it.
    expect(a.state.bytes).toBeLessThan(JSON.stringify([made('n')]).length + 10)
    await a.restart()
    expect(a.names()).toEqual({ l: 'l v2', n: 'n v2' })
  })

  test.each([
    ['an edit made after it brings the item back', '10:21', ['edited']],
    ['an edit made before it, which the deleting phone had not seen, is kept as a copy', '10:19', APART],
  ])('when a deletion reaches the cloud late, %s', async (_, edited, left) => {
    // The deletion is made at 10:20 by a phone that knows only the first version. An edit of 10:21
    // is later and wins, so `l` stays. An edit of 10:19 loses to the deletion, but since `a` never
    // saw it, its content survives under another name.
    const [a, b] = await twoPhones('l')
    at('10:20')
    a.state.online = false
    a.delete('l')
    at(edited)
    b.edit('l', { name: 'edited' })
    await b.quiet()
    at('10:40')
    a.state.online = true
    await a.restart()
    await b.restart()
    expect([named(a), named(b), a.pending()]).toEqual([left, left, []])
  })

  test.each([
    ['the later edit stays', '10:20', '10:21', 'by b'],
    ['the later edit stays, even if it arrives last', '10:21', '10:20', 'by a'],
    ['of two edits made at the same time, the one that arrived first stays', '10:20', '10:20', 'by b'],
  ])(
    'two devices edit the same item without knowing of each other: %s, and the other version is kept as a copy',
    async (_, ofA, ofB, stays) => {
      const [a, b] = await twoPhones('l')
      a.state.online = false
      at(ofA)
      a.edit('l', { name: 'by a' })
      // Restarting while offline makes sure that the conflict is still recognized when all that
      // `a` knows comes from its storage.
      await a.restart()
      at(ofB)
      b.edit('l', { name: 'by b' })
      await b.quiet()
      a.state.online = true
      at('10:30')
      await a.restart()
      await b.restart()
      const apart = `${stays === 'by a' ? 'by b' : 'by a'} (other version)`
      for (const phone of [a, b]) {
        expect(phone.names().l).toBe(stays)
        expect(named(phone)).toEqual([stays, apart].sort())
      }
      // Only `a` finds the conflict, since its edit reaches the cloud second. For `b`, the copy is
      // just another item that it downloads.
      expect([a.toldOf(), b.toldOf()]).toEqual([[apart], []])
    },
  )

  test('two phones that are both online and edit at the same time lose nothing', async () => {
    const [a, b] = await twoPhones('l')
    a.edit('l', { name: 'by a' })
    b.edit('l', { name: 'by b', locked: true })
    await Promise.all([a.quiet(), b.quiet()])
    await a.restart()
    await b.restart()
    expect(named(a)).toEqual(named(b))
    // Sorting puts `by a` first whichever of the two edits became the copy, so the result doesn't
    // depend on which push arrived first.
    expect(named(a).join()).toMatch(/by a.*by b/)
  })

  test('an edit whose answer was lost is not taken for another device’s, even while the next edit is waiting', async () => {
    const [a] = await twoPhones('l')
    let arrive = () => {}
    a.state.slow = new Promise((resolve) => {
      arrive = resolve
    })
    a.edit('l', { name: 'first' })
    await vi.advanceTimersByTimeAsync(1200)
    a.edit('l', { name: 'second' })
    await vi.advanceTimersByTimeAsync(1200)
    // The held push now lands, but `a` takes it for failed while its second edit is still unsent.
    // At the next sync it finds `first` in the cloud, and must recognize it as its own edit
    // instead of setting a copy apart.
    a.state.hears = false
    arrive()
    await a.quiet()
    expect(await rows()).toEqual({ l: 'first' })
    a.state.hears = true
    await a.restart()
    expect([a.names(), await rows()]).toEqual([{ l: 'second' }, { l: 'second' }])
  })

  test('NULs and half emojis neither keep an item from the other phone nor create another version of it', async () => {
    const [a, b] = await twoPhones('l')
    const stored = { l: 'Gaz \\u0000 💀' }
    a.state.hears = false
    // The name contains a real NUL, half an emoji, and a backslash followed by `u0000` as ordinary
    // text. The first two are dropped, but the ordinary text must stay.
    a.edit('l', { name: 'Gaz\0 \ud83d\\u0000 💀' })
    await a.quiet()
    expect(await rows()).toEqual(stored)
    a.state.hears = true
    // Together with the time that `quiet` took, this exceeds the 5 s of the first retry delay.
    await vi.advanceTimersByTimeAsync(5000)
    await a.quiet()
    await b.restart()
    // Both phones make the same change independently.
    for (const phone of [b, a]) {
      phone.edit('l', { locked: true })
      await phone.quiet()
    }
    await vi.advanceTimersByTimeAsync(5000)
    await a.quiet()
    await a.restart()
    await b.restart()
    expect([a.names(), b.names(), a.toldOf()]).toEqual([stored, stored, []])
  })

  test('an edit of a new item causes no conflict if the cloud already has the item’s first version, even if this phone doesn’t know that', async () => {
    const mine = phone()
    await mine.restart()
    mine.add('l')
    // Has the same effect as a first push whose answer was lost: the clock hasn't moved since
    // `add`, so the cloud gets exactly the version that the phone made.
    await createCloudTable<Item>(table).push(user, [made('l')])
    mine.edit('l', { name: 'second' })
    mine.state.online = false
    await mine.quiet()
    mine.state.online = true
    await mine.restart()
    expect([mine.names(), await rows()]).toEqual([{ l: 'second' }, { l: 'second' }])
  })

  test('if two phones edit a new item that has reached the cloud without the first phone’s knowledge, both edits are kept', async () => {
    const [a, b] = [phone(), phone()]
    await a.restart()
    a.add('l')
    await createCloudTable<Item>(table).push(user, [made('l')])
    a.edit('l', { name: 'by a' })
    a.state.online = false
    await a.quiet()
    // The edit by `b` is five minutes later than the one by `a`, so it keeps the item's id, and
    // the edit by `a` becomes the copy.
    at('10:05')
    await b.restart()
    b.edit('l', { name: 'by b' })
    await b.quiet()
    a.state.online = true
    await a.restart()
    expect(named(a)).toEqual(['by a (other version)', 'by b'])
  })

  test('another phone’s edit of a new item replaces it without a conflict, even if the answer to the first push was lost', async () => {
    const [a, b] = [phone(), phone()]
    await a.restart()
    a.state.hears = false
    a.add('l')
    await a.quiet()
    at('10:05')
    await b.restart()
    b.edit('l', { name: 'by b' })
    await b.quiet()
    a.state.hears = true
    await a.restart()
    // `a` hasn't edited the item since adding it, so `b` started from the very version that `a`
    // has. Replacing it loses nothing, and no copy is needed.
    expect([named(a), a.toldOf()]).toEqual([['by b'], []])
  })

  test('a phone whose session has expired does not mistake the account for an empty one', async () => {
    const [a, b] = await twoPhones('l')
    a.state.online = false
    a.delete('l')
    await a.quiet()
    a.state.online = true
    const signedIn = session.client
    // This client isn't signed in, so the phone is online but can't see the user's rows. The
    // deletion must stay pending through this: `b` loses `l` at the end only if the deletion has
    // reached the cloud after all.
    session.client = connect(server)
    await a.restart()
    session.client = signedIn
    await a.restart()
    await b.restart()
    expect([a.names(), b.names()]).toEqual([{}, {}])
  })

  test('a version that both phones save as a separate copy exists only once, and can be edited', async () => {
    const [a, b] = await twoPhones('l')
    b.state.online = false
    a.state.hears = false
    at('10:05')
    a.edit('l', { name: 'edited' })
    await a.quiet()
    at('10:10')
    // The deletion of 10:10 is later than the edit of 10:05, which `b` hasn't seen, so the edit
    // has to be kept as a copy. Both phones come to this on their own, and their copies need the
    // same id, or there would be two items.
    b.delete('l')
    b.state.online = true
    await b.restart()
    a.state.hears = true
    await a.restart()
    const [id] = Object.keys(a.names())
    a.edit(id!, { name: 'edited again' })
    await a.restart()
    await b.restart()
    expect([named(a), named(b)]).toEqual([['edited again'], ['edited again']])
  })

  test('a last-moment change is sent before the player signs out, and a failure to send it is reported', async () => {
    const [a] = await twoPhones('l')
    a.edit('l', { name: 'edited' })
    // No fake time has passed since the edit, so no timer can have sent it; this call has to.
    expect(await sendUnsentChanges()).toBe(true)
    expect(await rows()).toEqual({ l: 'edited' })
    a.state.online = false
    a.edit('l', { name: 'edited again' })
    expect(await sendUnsentChanges()).toBe(false)
  })

  test('after a server was restored from a backup, a phone sends again what it has changed since', async () => {
    const [a] = await twoPhones('l', 'm')
    await server.db.exec(`create table backup as select * from public.${table.table}`)
    at('10:05')
    a.edit('l', { name: 'edited' })
    a.delete('m')
    a.add('n')
    await a.quiet()
    // The cloud is back at `l v1`, has `m` again and lacks `n`, although `a` had been told that
    // its changes arrived. It must notice this and send them once more.
    await server.db.exec(`delete from public.${table.table};
      insert into public.${table.table} select * from backup; drop table backup`)
    await a.restart()
    expect(a.names()).toEqual({ l: 'edited', n: 'n v1' })
    // Allows for a row that marks `m` as deleted, which `names` doesn't list.
    expect(await rows()).toMatchObject(a.names())
  })

  test('another phone’s change to an open item arrives within seconds', async () => {
    const [a, b] = await twoPhones('l')
    a.watch('l')
    b.edit('l', { name: 'by b' })
    await b.quiet()
    // About 10 seconds have passed by the end of this, and `a` hasn't been restarted, so it must
    // have asked the cloud by itself because the item is being watched.
    await a.quiet()
    expect(a.names()).toEqual({ l: 'by b' })
  })

  test('an item locked on one phone survives its deletion by another that had not seen the lock', async () => {
    const [a, b] = await twoPhones('l', 'm')
    at('10:05')
    b.edit('l', { name: 'precious', locked: true })
    await b.quiet()
    at('10:10')
    // By time alone, the deletion of 10:10 would win over the edit of 10:05. The lock, which `a`
    // hasn't seen, must prevent that, and `a` gets the item back.
    a.delete('l')
    await a.quiet()
    expect(await rows()).toMatchObject({ l: 'precious' })
    expect(a.names()).toMatchObject({ l: 'precious' })
  })

  test('an item deleted while its first push is on the way does not come back', async () => {
    const mine = phone()
    await mine.restart()
    let arrive = () => {}
    mine.state.slow = new Promise((resolve) => {
      arrive = resolve
    })
    mine.add('l')
    await vi.advanceTimersByTimeAsync(1200)
    mine.delete('l')
    // Each of these requests takes real time, in which anything else the phone has sent could
    // arrive, while the fake clock stands still and the push is held.
    for (let request = 0; request < 5; request++) expect(await rows()).toEqual({})
    arrive()
    await mine.quiet()
    // A row marked as deleted shows that the push did land and that the deletion took effect after
    // it.
    expect(await rows()).toEqual({ l: 'deleted' })
  })

  test('a refused item is not mistaken for a lost connection, and its notice disappears with the item', async () => {
    const mine = phone()
    await mine.restart()
    mine.add('fine')
    await mine.quiet()
    // Makes the server refuse this one item, while the connection and the other items are fine.
    await server.db.exec(`alter table ${table.table} add constraint fits check (id <> 'odd')`)
    mine.add('odd')
    await mine.quiet()
    // The tests share the server, and `beforeEach` deletes only rows, so the constraint has to be
    // removed here.
    await server.db.exec(`alter table ${table.table} drop constraint fits`)
    expect(mine.refusals.entries()).toMatchObject([{ id: 'odd', name: 'odd v1', code: '23514' }])
    mine.delete('odd')
    // Checked without `quiet`: the notice must go at once, not after the next sync.
    expect(mine.refusals.entries()).toEqual([])
  })

  test('a phone whose clock is behind reads the cloud with a new token once the old one has expired', async () => {
    const cloud = createCloudTable<Item>(table)
    expect((await cloud.push(user, [made('l')])).landed).toEqual(['l'])
    const { storage, storageKey } = session.client.auth as unknown as {
      storage: { getItem(key: string): Promise<string>; setItem(key: string, text: string): Promise<void> }
      storageKey: string
    }
    at('12:00')
    const kept = JSON.parse(await storage.getItem(storageKey))
    // `expires_at` is in seconds, so the client now believes its token to be good for another day,
    // as it would with a clock that is behind. It therefore sees no reason to renew it by itself.
    await storage.setItem(storageKey, JSON.stringify({ ...kept, expires_at: kept.expires_at + 86_400 }))
    // Makes sure that the server does reject the old token; otherwise, the pull below would prove
    // nothing.
    expect((await session.client.from(table.table).select('id')).error?.code).toBe('PGRST301')
    expect(await cloud.pull(user)).toMatchObject([{ id: 'l' }])
  })

  test.each([1, 2, 3, 4])(
    'fetching only the versions first leads to the same result on both phones: schedule %i',
    async (seed) => {
      async function play(asksWhole: boolean) {
        // Both runs must start from an empty table, the same time and the same seed, or their
        // results couldn't be compared.
        await server.db.exec(`delete from public.${table.table}`)
        at('10:00')
        const random = seededRandom(seed)
        const oneOf = <O>(options: readonly O[]) => options[Math.floor(random() * options.length)]!
        const phones = [phone(asksWhole), phone(asksWhole)]
        // Only one phone is online at a time, so the requests always arrive in the same order.
        const sync = async (one: (typeof phones)[number], unheard = '') => {
          one.state.online = true
          await one.restart()
          await one.quiet()
          // A last change arrives, but its answer is lost.
          one.state.hears = false
          // The id was chosen before this sync, which may have brought the other phone's deletion
          // of the item.
          if (unheard in one.names()) one.edit(unheard, { name: `unheard ${unheard}` })
          if (unheard) await one.quiet()
          Object.assign(one.state, { online: false, hears: true })
        }
        for (const one of phones) await sync(one)
        for (let step = 0; step < 16; step++) {
          const one = oneOf(phones)
          // Sometimes no time passes, so that both phones may change an item at the very same moment.
          if (random() < 0.6) vi.setSystemTime(Date.now() + 1000)
          const id = oneOf(['l', 'm', 'n'])
          if (!(id in one.names())) one.add(id)
          else if (random() < 0.7) one.edit(id, { name: `step ${step}`, locked: random() < 0.2 })
          else one.delete(id)
          if (random() < 0.5) await sync(oneOf(phones), random() < 0.3 ? id : '')
        }
        // Settling a conflict can create a copy that the other phone has yet to download, so one
        // turn each might not be enough.
        for (const one of [...phones, ...phones, ...phones]) await sync(one)
        // Stops these phones before the second run, which uses the same account and table.
        for (const stop of stops.splice(0)) stop()
        return [...phones.map((one) => one.names()), await rows()]
      }
      const [first, second, kept] = await play(false)
      expect(first).toEqual(second)
      expect([first, second, kept]).toEqual(await play(true))
    },
  )

  test('a sync without changes downloads no items, and stays below 50 kB with 700 of them', async () => {
    const mine = phone()
    await mine.restart()
    const time = Date.now()
    // Random ids and different times keep the answer from compressing better than real data would.
    const many = Array.from({ length: 700 }, (_, at) =>
      make({ id: crypto.randomUUID(), updatedAt: new Date(time - at * 98_765).toISOString() }),
    )
    await createCloudTable<Item>(table).push(user, many)
    await mine.restart()
    expect(Object.keys(mine.names())).toHaveLength(700)
    let bytes = 0
    const real = globalThis.fetch
    const network = vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
      const answer = await real(...request)
      const text = await answer.clone().text()
      // `text()` gives the unpacked answer, so it is packed again to estimate what was
      // transferred. The limit of 50,000 bytes leaves about 71 for each of the 700 items.
      bytes += answer.headers.get('content-encoding') === 'gzip' ? gzipSync(text).length : text.length
      return answer
    })
    await mine.restart()
    const asked = network.mock.calls.map(([url]) => String(url))
    network.mockRestore()
    expect(asked).toHaveLength(1)
    expect(asked[0]).not.toContain('data')
    expect(bytes).toBeLessThan(50_000)
  })

  test('a clock set back after a failed token refresh does not stop the sync', async () => {
    const [a, b] = await twoPhones('l')
    at('18:00')
    vi.spyOn(console, 'error').mockImplementation(() => {})
    const network = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('fetch failed'))
    const refresh = session.client.auth.refreshSession()
    // The client may pause between attempts, and its pauses use the fake timers. Awaiting
    // `refresh` without advancing them could take forever.
    await vi.advanceTimersByTimeAsync(60_000)
    expect((await refresh).error).not.toBeNull()
    network.mockRestore()
    // Any waiting time that the client noted just after 18:00 would now end six hours in the
    // future.
    at('12:00')
    a.edit('l', { name: 'by a' })
    await a.restart()
    await b.restart()
    expect(b.names()).toEqual({ l: 'by a' })
  })
})
