/*
 * Tests sharing from both ends: the functions that manage a link and those that read it. The first
 * test runs against a started server, with the mocked backend forwarding each call to whichever
 * client `session` holds, so one process can act as owner and visitor in turn. The remaining tests
 * call pure functions and need no server data.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer } from '../../server/server'
import { connect, signUp } from '../../server/testing'
import { collectionCloud } from './collectionCloud'
import { foldSharedRows, readSharedCollection } from './sharedCollection'
import {
  createShare,
  getMyShare,
  parseShareToken,
  revokeShare,
  setShareScope,
  setShareShelves,
  withShelfToggled,
} from './sharing'
import { collectionOf, owned } from './testing'

/**
 * Vitest moves `vi.mock` above the imports, so the object its factory refers to has to be created
 * by `vi.hoisted` to exist in time.
 */
const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient }))
vi.mock('@/backend/client', () => ({
  backend: {
    from: (table: string) => session.client.from(table),
    rpc: (name: string, args: object) => session.client.rpc(name, args),
    // A getter, like the functions above, looks up the client on each access; a plain property
    // would read it before any test has set one.
    get auth() {
      return session.client.auth
    },
  },
}))

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
})
afterAll(() => server.close())

test('a link shows the chosen shelves as they are now, to somebody who is signed out', async () => {
  const owner = connect(server)
  const visitor = connect(server)
  session.client = owner
  const user = await signUp(server, owner, 'owner@example.com')
  // Two shelves of the Orks hold Boyz, 10 and 5, which should show as one item of 15. The label
  // and the shelf name contain "Secret" so that a leak of either can be found in the output.
  const collection = collectionOf(
    owned('boyz', 10, { name: 'Boyz', label: 'Secret Name', hobby: { painted: 4, built: 1 }, want: 5 }),
    owned('boyz', 5, { name: 'Boyz', factionId: 'orks~x' }),
    { ...owned('~name', 0, { factionId: 'orks~x' }), name: 'Secret Shelf' },
    owned('boyz', 2, { name: 'Boyz', edition: 'hh3' }),
    owned('nobz', 3, { name: 'Nobz', factionId: 'necrons' }),
  )
  await collectionCloud.push(user, collection, null)
  // Null means that there is no link; undefined would mean that the request failed.
  expect(await getMyShare(user)).toBe(null)
  const { token } = await createShare(user, 'owned')
  // Reads as the visitor, then restores the owner for the calls that follow. It keeps using the
  // first token, also after a new link is made, and in lower case to show that case doesn't
  // matter.
  const seen = async () => {
    session.client = visitor
    const found = await readSharedCollection(token.toLowerCase())
    session.client = owner
    return found
  }
  const shown = await seen()
  expect(JSON.stringify(shown)).not.toContain('Secret')
  expect(shown?.shelves.map(({ key, models }) => [key, models])).toEqual([
    ['11e|orks', 15],
    ['11e|necrons', 3],
    ['hh3|orks', 2],
  ])
  // The row of 10 has 4 painted and 1 built, leaving 5 on the sprue; the row of 5 has no hobby
  // data and is untracked.
  expect(shown?.shelves[0]?.items[0]?.hobby).toEqual({ painted: 4, built: 1, onSprue: 5, untracked: 5 })
  expect(shown?.wishlist).toEqual([])

  // The two shelf choices are independent: limiting the owned models to Necrons leaves the wanted
  // Boyz of the Orks visible.
  await setShareShelves(user, 'owned', ['necrons'])
  await setShareScope(user, 'both')
  const fewer = await seen()
  expect(fewer?.shelves.map(({ factionId }) => factionId)).toEqual(['necrons'])
  expect(fewer?.wishlist.map(({ unitId, want }) => [unitId, want])).toEqual([['boyz', 5]])
  await setShareScope(user, 'wishlist')
  await setShareShelves(user, 'wish', ['necrons'])
  // Nothing is wanted for the Necrons, yet the link is live, so the result is empty rather than
  // undefined.
  expect(await seen()).toEqual({ owner: undefined, shelves: [], wishlist: [] })

  const next = await createShare(user, 'both')
  expect(next.token).not.toBe(token)
  expect(await seen()).toBeUndefined()
  const second = { token: 'ABCDEFGH23', user_id: user, scope: 'both' }
  // Inserting directly skips the revoking in `createShare`, so this would be a second live link,
  // which the service has to refuse.
  expect((await owner.from('collection_shares').insert(second)).error).not.toBeNull()
  const [rows, others] = await Promise.all(
    [owner, visitor].map((client) => client.from('collection_shares').select('token')),
  )
  // The owner still reads both rows, the revoked one and the live one; the visitor gets no data
  // from the table.
  expect([rows!.data?.length, others!.data]).toEqual([2, null])
  await revokeShare(user)
  expect(await getMyShare(user)).toBe(null)
})

test('no more models count as painted than are owned, and rows without a unit are ignored', () => {
  const row = {
    display_name: ' Ann ',
    faction_id: 'orks',
    unit_id: 'boyz',
    owned: 3,
    painted: 9,
    built: 2,
    want: -1,
  }
  // The row has no unit but proves that the link exists, unlike the empty array at the end.
  expect(foldSharedRows([{ scope: 'both' }])).toMatchObject({ shelves: [], wishlist: [] })
  expect(foldSharedRows([row])).toMatchObject({
    owner: 'Ann',
    shelves: [{ items: [{ name: 'boyz', hobby: { painted: 3, built: 0 } }] }],
    wishlist: [],
  })
  expect(foldSharedRows([])).toBeUndefined()
})

test.each([
  ['one of three is hidden', null, 'a', ['b', 'c']],
  ['the last hidden one is shown', ['b', 'c'], 'a', null],
  ['the only one stays', ['a'], 'a', ['a']],
  ['a deleted shelf doesn’t count', ['gone', 'b'], 'a', ['b', 'a']],
])(
  'toggling a shelf changes which shelves a link shows, but always leaves at least one: %s',
  (_, chosen, shelf, expected) => {
    // Null stands for all shelves, so showing the last hidden one gives null, not a full list. An
    // added shelf goes to the end, hence "b" before "a".
    expect(withShelfToggled(chosen, ['a', 'b', 'c'], shelf)).toEqual(expected)
  },
)

test.each([
  ['https://x.org/builder/#/collection/shared/abcdefgh23', 'ABCDEFGH23'],
  [' abcdef ', 'ABCDEF'],
  ['abcde', undefined],
  ['a'.repeat(17), undefined],
  [null, undefined],
])('the token is recognised in a link or a typed text: %s is read as %s', (text, token) => {
  expect(parseShareToken(text)).toBe(token)
})
