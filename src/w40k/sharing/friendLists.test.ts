import type { Session, SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { account } from '@/account/identity'
import { storage } from '@/platform/storage'
import { shareNewLists } from '@/prefs/commonPrefs'
import { reloadAndSavePrefs } from '@/prefs/pref'
import { sharedListDate } from '@/ui/dates'
import { getFactionData } from '@/w40k/data/registry'
import { shareListWithFriends, shareNewList } from '@/w40k/lists/friendShares'
import { entry, list } from '@/w40k/lists/testing'
import { startServer } from '../../../server/server'
import { befriend, connect, signUp } from '../../../server/testing'
import {
  fetchFriendList,
  friendListChange,
  friendNameFor,
  listFriendLists,
  listMySharedLists,
  pickableLists,
  shareAllListsWithFriends,
  stopSharingAllLists,
  stopSharingList,
} from './friendLists'

const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient }))
vi.mock('@/backend/client', () => ({
  backend: {
    from: (table: string) => session.client.from(table),
    rpc: (name: string, args: object) => session.client.rpc(name, args),
  },
}))

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
})
afterAll(() => server.close())

const boyz = getFactionData('11e', 'orks')!.units.find(({ name }) => name === 'Boyz')!
const horde = (id: string, more: Parameters<typeof list>[1] = {}) =>
  list([entry(boyz.id), entry('a unit of tomorrow')], { id, ...more })

test('a friend uses a shared list in a battle, and is told when it has changed or is no longer shared', async () => {
  const [ann, bob] = [connect(server), connect(server)]
  const me = await signUp(server, ann, 'ann@example.com')
  await befriend(server, me, await signUp(server, bob, 'bob@example.com'))
  const as = (client: SupabaseClient) => {
    session.client = client
  }

  as(ann)
  expect(await shareListWithFriends(me, horde('old', { edition: '10e' }))).toMatchObject({ data: null })
  const row = (id: string, deleted = false) => ({
    id,
    user_id: me,
    data: {},
    updated_at: new Date(),
    deleted,
  })
  await ann.from('rosters').insert([row('one'), row('gone', true)])
  const lists = [
    horde('one'),
    horde('two'),
    horde('gone'),
    horde('old', { edition: '10e' }),
    list([], { id: 'bare' }),
  ]
  expect(await shareAllListsWithFriends(me, lists, new Set(['two']))).toEqual({
    shared: 1,
    skipped: 1,
    failed: 0,
  })
  expect(await listMySharedLists(me)).toMatchObject({ data: [{ rosterId: 'one', units: 2 }], error: null })

  const asking = connect(server)
  const asker = await signUp(server, asking, 'eve@example.com')
  await server.db.query('insert into friendships (requester, addressee) values ($1, $2)', [asker, me])
  as(asking)
  expect(await listFriendLists(me)).toMatchObject({ data: [] })

  as(bob)
  const shown = async () => pickableLists((await listFriendLists(me)).data!)
  expect(await shown()).toMatchObject([{ ownerId: me, rosterId: 'one' }])
  const taken = await fetchFriendList('one', 'Ann')
  if (taken.kind !== 'army') throw new Error(taken.kind)
  const { army, source } = taken
  expect(army).toMatchObject({ displayName: 'Ann', keepOffArchive: true, units: [{ name: 'Boyz' }] })
  expect(source).toMatchObject({ ownerId: me, ownerName: 'Ann', rosterId: 'one', leftOut: 1 })
  const change = async (armyListId = army.listId) => friendListChange(source, await shown(), armyListId)
  expect([await change(), await change('another army')]).toEqual(['same', 'none'])
  expect(friendListChange(source, null, army.listId)).toBe('none')

  as(ann)
  await shareListWithFriends(me, horde('one', { name: 'Bigger' }))
  as(bob)
  expect(await change()).toBe('changed')
  as(ann)
  expect(await stopSharingList('one')).toEqual({ data: true, error: null })
  expect(await stopSharingAllLists(me)).toEqual({ data: true, error: null })
  as(bob)
  expect(await change()).toBe('gone')
  expect(await fetchFriendList('one')).toEqual({ kind: 'gone' })
})

test('without a connection, loading friends’ lists returns an error', async () => {
  const fail = () => Promise.reject(new Error('offline'))
  session.client = { rpc: fail } as unknown as SupabaseClient
  expect(await listFriendLists()).toEqual({ data: null, error: 'offline' })
  expect((await fetchFriendList('one')).kind).toBe('error')
})

test('friends’ long names are cut off, and dates are shown as day and month', () => {
  expect(friendNameFor({ displayName: '  ', username: 'ann' })).toBe('@ann')
  expect(friendNameFor({ displayName: 'x'.repeat(50) })).toHaveLength(40)
  expect(friendNameFor({})).toBeUndefined()
  expect([sharedListDate('2026-03-05T12:00:00Z'), sharedListDate('soon')]).toEqual(['5\u00a0Mar', ''])
})

test('with automatic sharing on, a new list is shared with friends once it has been uploaded, even after a restart of the app', async () => {
  const ann = connect(server)
  const me = await signUp(server, ann, 'new@example.com')
  session.client = ann
  const make = (id: string, more = {}) => {
    const roster = list([], { id, ...more })
    shareNewList({ type: 'created', roster })
    return roster
  }
  const made = [make('signed-out')]
  account.setState({ session: { user: { id: me } } as Session })
  made.push(make('not-asked-for'), make('by hand'))
  expect(await shareListWithFriends(me, made.at(-1)!)).toEqual({ data: true, error: null })
  shareNewLists.set(true)
  made.push(make('old', { edition: '10e' }), make('new'))
  make('deleted before it was sent')

  await reloadAndSavePrefs()
  vi.resetModules()
  vi.doMock('@/platform/storage', () => ({ storage }))
  const { rosterCloud } = await import('@/w40k/lists/rosterSync')
  await (await import('@/prefs/pref')).whenPrefsLoaded()
  await rosterCloud.push(me, made)
  const shared = async () => (await listMySharedLists(me)).data?.map(({ rosterId }) => rosterId)
  await expect.poll(async () => (await shared())?.sort()).toEqual(['by hand', 'new'])
  expect((await ann.from('rosters').select('id')).data).toHaveLength(made.length)
})
