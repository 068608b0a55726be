import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { startServer } from '../../../server/server'
import { connect, signUp } from '../../../server/testing'
import { rosterShareRow } from './friendShares'
import { createListStore, type ListCloud } from './listStore'
import { listOperations } from './operations'
import * as rosterSync from './rosterSync'
import { entry, list } from './testing'

/** Phones of one user share the backend's session and nothing else. */
const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient }))
vi.mock('@/backend/client', () => ({
  backend: {
    from: (table: string) => session.client.from(table),
    get auth() {
      return session.client.auth
    },
  },
}))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {} }))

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
  vi.useFakeTimers({
    now: new Date('2026-03-01T10:00:00.000Z'),
    toFake: ['Date', 'setTimeout', 'clearTimeout'],
  })
  await server.db.query('delete from public.rosters')
  session.client = connect(server)
  user = await signUp(server, session.client, `lists-${++users}@example.com`)
})
afterEach(() => {
  for (const stop of stops.splice(0)) stop()
  vi.useRealTimers()
})

const at = (clock: string) => vi.setSystemTime(new Date(`2026-03-01T${clock}:00.000Z`))

function phone() {
  const storage = createMemoryStore()
  const calls = new Set<Promise<unknown>>()
  const state = { online: true, bytes: 0, slow: Promise.resolve() }
  const call = <T>(request: () => Promise<T>, failed: T): Promise<T> => {
    const answer = state.online ? request() : Promise.resolve(failed)
    calls.add(answer)
    void answer.finally(() => calls.delete(answer))
    return answer
  }
  const cloud: ListCloud = {
    ...rosterSync,
    pullRosters: (id) => call(() => rosterSync.pullRosters(id), null),
    pushRosters(id, lists, accepted) {
      state.bytes += JSON.stringify(lists).length
      return call(() => state.slow.then(() => rosterSync.pushRosters(id, lists, accepted)), [])
    },
    softDeleteRoster: (...args) => call(() => rosterSync.softDeleteRoster(...args), false),
  }
  let store = createListStore(storage, cloud)
  const quiet = async () => {
    for (let round = 0; round < 4; round++) {
      await vi.advanceTimersByTimeAsync(1200)
      while (calls.size) await Promise.all(calls)
    }
  }
  /** Starts the app anew, which reads the cloud. */
  const restart = async () => {
    await store.saved()
    store.stop()
    store = createListStore(storage, cloud)
    stops.push(store.stop)
    store.follow(user, user)
    await quiet()
  }
  return {
    state,
    quiet,
    restart,
    names: () => Object.fromEntries(store.data.getState().rosters.map(({ id, name }) => [id, name])),
    pending: () => store.data.getState().pending,
    get lists() {
      return listOperations(store)
    },
  }
}

const make = (id: string) => list([], { id, name: `${id} v1`, updatedAt: new Date().toISOString() })

/** Two phones of one user that both have the lists of these ids. */
async function twoPhones(...ids: string[]) {
  const phones = [phone(), phone()] as const
  const [a, b] = phones
  await a.restart()
  for (const id of ids) a.lists.importRoster(make(id))
  await a.quiet()
  await b.restart()
  expect(Object.keys(b.names()).sort()).toEqual([...ids].sort())
  return phones
}

const rows = async () => {
  const { data } = await session.client.from('rosters').select('id, data, deleted').order('id')
  return Object.fromEntries(data!.map((row) => [row.id, row.deleted ? 'deleted' : row.data.name]))
}

describe('two phones', () => {
  test('an idle phone that edits one list leaves alone what the other has done since', async () => {
    const [a, b] = await twoPhones('l', 'm', 'n')
    at('10:05')
    b.lists.renameRoster('l', 'l v2')
    b.lists.deleteRoster('m')
    await b.quiet()
    at('10:10')
    a.state.bytes = 0
    a.lists.renameRoster('n', 'n v2')
    await a.quiet()
    expect(await rows()).toEqual({ l: 'l v2', m: 'deleted', n: 'n v2' })
    expect(a.state.bytes).toBeLessThan(JSON.stringify([make('n')]).length + 10)
    await a.restart()
    expect(a.names()).toEqual({ l: 'l v2', n: 'n v2' })
  })

  test.each([
    ['an edit made after it brings the list back', '10:21', { l: 'edited' }],
    ['an edit made before it does not', '10:19', {}],
  ])('a deletion that reached the cloud late: %s', async (_, edited, left) => {
    const [a, b] = await twoPhones('l')
    at('10:20')
    a.state.online = false
    a.lists.deleteRoster('l')
    at(edited)
    b.lists.renameRoster('l', 'edited')
    await b.quiet()
    at('10:40')
    a.state.online = true
    await a.restart()
    await b.restart()
    expect([a.names(), b.names(), a.pending()]).toEqual([left, left, []])
  })

  test('both edit one list offline: the later edit stays, and both phones show it', async () => {
    const [a, b] = await twoPhones('l')
    a.state.online = false
    at('10:20')
    a.lists.renameRoster('l', 'by a')
    at('10:21')
    b.lists.renameRoster('l', 'by b')
    await b.quiet()
    a.state.online = true
    at('10:30')
    await a.restart()
    expect([a.names(), await rows()]).toEqual([{ l: 'by b' }, { l: 'by b' }])
    expect(a.lists.undoRoster('l')).toBe(false)
  })

  test('a list locked on one phone outlives its deletion by one that had not seen the lock', async () => {
    const [a, b] = await twoPhones('l', 'm')
    at('10:05')
    b.lists.renameRoster('l', 'precious')
    b.lists.setRosterLocked('l', true)
    await b.quiet()
    at('10:10')
    expect(a.lists.deleteRoster('l')).toBe(true)
    await a.quiet()
    expect(await rows()).toMatchObject({ l: 'precious' })
    expect(a.names()).toMatchObject({ l: 'precious' })
  })
})

test('a phone whose clock is behind reads the cloud with a new token once the old one has run out', async () => {
  await session.client.from('rosters').insert(rosterSync.rosterRow(user, make('l')))
  const { storage, storageKey } = session.client.auth as unknown as {
    storage: { getItem(key: string): Promise<string>; setItem(key: string, text: string): Promise<void> }
    storageKey: string
  }
  at('12:00')
  const kept = JSON.parse(await storage.getItem(storageKey))
  await storage.setItem(storageKey, JSON.stringify({ ...kept, expires_at: kept.expires_at + 86_400 }))
  expect((await session.client.from('rosters').select('id')).error?.code).toBe('PGRST301')
  expect(await rosterSync.pullRosters(user)).toMatchObject([{ id: 'l' }])
})

test('a list deleted while its first push is on the way does not come back', async () => {
  const mine = phone()
  await mine.restart()
  let arrive = () => {}
  mine.state.slow = new Promise((resolve) => {
    arrive = resolve
  })
  mine.lists.importRoster(make('l'))
  await vi.advanceTimersByTimeAsync(1200)
  mine.lists.deleteRoster('l')
  for (let request = 0; request < 5; request++) expect(await rows()).toEqual({})
  arrive()
  await mine.quiet()
  expect(await rows()).toEqual({ l: 'deleted' })
})

test('a locked list that a deletion of old passes by is sent anew, with the time of its last edit', () => {
  const mine = list([], { locked: true, updatedAt: '2026-03-01T10:00:00.000Z' })
  const row = { id: 'l', data: {}, updated_at: '2026-03-01T10:30:00.000Z', deleted: true }
  const [kept] = rosterSync.mergeRosters([mine], [row])
  expect(kept).toMatchObject({ locked: true, editedAt: mine.updatedAt })
  expect(kept!.updatedAt > row.updated_at).toBe(true)
  expect(rosterSync.mergeRosters([mine], [{ ...row, data: { from: mine.updatedAt } }])).toEqual([])
})

test('a refused list is told apart from a lost connection, and its notice goes with it', async () => {
  const mine = phone()
  await mine.restart()
  mine.lists.importRoster(make('fine'))
  await mine.quiet()
  const owner = session.client
  session.client = connect(server)
  const other = await signUp(server, session.client, `other-${users}@example.com`)
  await session.client.from('rosters').insert(rosterSync.rosterRow(other, make('taken')))
  session.client = owner
  mine.lists.importRoster(make('taken'))
  await mine.quiet()
  expect(rosterSync.refusedLists()).toMatchObject([{ id: 'taken', name: 'taken v1', code: '42501' }])
  mine.lists.deleteRoster('taken')
  expect(rosterSync.refusedLists()).toEqual([])
})

test('what friends see of a list follows its edits', async () => {
  const mine = phone()
  await mine.restart()
  mine.lists.importRoster({ ...make('shared'), units: [entry('u')] })
  await mine.quiet()
  const row = rosterShareRow(user, mine.lists.getRoster('shared')!)
  expect((await session.client.from('roster_shares').insert(row)).error).toBeNull()
  mine.lists.renameRoster('shared', 'new name')
  await mine.quiet()
  await vi.waitFor(async () => {
    const { data } = await session.client.from('roster_shares').select('name, code').single()
    expect(data).toEqual({ name: 'new name', code: expect.not.stringMatching(row.code) })
  })
})

describe('reading in pages', () => {
  const pages = (count: number | null, cap: number, failAt = -1) => {
    const asked: number[] = []
    const read = rosterSync.readAllPages(async (from, to) => {
      asked.push(from)
      if (asked.length === failAt) return { data: null, error: { message: 'no' } }
      const length = Math.max(0, Math.min(to + 1, from + cap, 2500) - from)
      const data = Array.from({ length }, (_, n) => ({ id: `${from + n}` }))
      return { data, error: null, count: from ? null : count }
    })
    return read.then(({ data }) => ({ asked, read: data?.length }))
  }

  test.each([
    ['a backend that caps its pages is read to the end', pages(2500, 500), [0, 500, 1000, 1500, 2000], 2500],
    ['one that tells no number, to the first short page', pages(null, 1000), [0, 1000, 2000], 2500],
    ['a fault on a later page makes the whole unread', pages(2500, 1000, 2), [0, 1000], undefined],
  ])('%s', async (_, run, asked, read) => {
    expect(await run).toEqual({ asked, read })
  })
})

test('faults of the session refuse no list', async () => {
  const row = (id: string) => rosterSync.rosterRow('u', make(id))
  const send = (codes: (string | null)[]) => {
    const answers = codes.map((code) => ({ error: code === '' ? null : { message: 'no', code } }))
    const sent = codes.map((_, n) => row(`${n}`))
    return rosterSync.pushOneByOne(sent, async () => answers.shift()!)
  }
  expect(await send([null, null, null, ''])).toEqual({ landed: [], refused: [], transient: true })
  expect(await send(['23514', '23514'])).toMatchObject({ refused: [], transient: true })
  const mixed = await send([null, '', '23514'])
  expect(mixed.refused.map((refused) => refused.row.id)).toEqual(['0', '2'])
})
