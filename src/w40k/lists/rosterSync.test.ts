/*
 * Runs the list sync against a real test server, with the app's backend client replaced by one
 * connected to that server.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startServer } from '../../../server/server'
import { connect, signUp } from '../../../server/testing'
import { rosterShareRow } from './friendShares'
import { rosterCloud } from './rosterSync'
import { entry, list } from './testing'

/**
 * `vi.mock` is moved above the imports, so its factory can only use a hoisted holder. The client
 * is read at each `from` call, after `beforeAll` has set it.
 */
const session = vi.hoisted(() => ({ client: null as unknown as SupabaseClient }))
vi.mock('@/backend/client', () => ({ backend: { from: (table: string) => session.client.from(table) } }))

let server: Awaited<ReturnType<typeof startServer>>
beforeAll(async () => {
  server = await startServer()
  session.client = connect(server)
})
afterAll(() => server.close())

test('friends see the latest edits of a shared list', async () => {
  const user = await signUp(server, session.client, 'lists@example.com')
  const shared = list([entry('u')], { id: 'shared' })
  await rosterCloud.push(user, [shared])
  const row = rosterShareRow(user, shared)
  expect((await session.client.from('roster_shares').insert(row)).error).toBeNull()
  // The shared row is refreshed apart from the awaited push, hence the polling below until the
  // name and code have changed.
  await rosterCloud.push(user, [{ ...shared, name: 'new name', updatedAt: '2026-02-01T00:00:00.000Z' }])
  await vi.waitFor(async () => {
    const { data } = await session.client.from('roster_shares').select('name, code').single()
    expect(data).toEqual({ name: 'new name', code: expect.not.stringMatching(row.code) })
  })
})
