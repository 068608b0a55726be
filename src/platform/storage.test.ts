/*
 * Checks that single writes started while a batch is being saved all reach the database. The
 * SQLite module is replaced by one in memory, whose connections share one map of texts and throw
 * when they write during another one's transaction. The test starts a batch, a set and a removal
 * together, then compares what is stored.
 */
import { expect, test, vi } from 'vitest'

/** A database that, like the phone's, refuses a write while another connection is writing. */
const disk = vi.hoisted(() => {
  const texts = new Map<string, string>()
  let writer: object | null = null
  const connect = () => {
    const connection = {
      execAsync: async () => {},
      async runAsync(_: string, key: string, value?: string) {
        if (writer && writer !== connection) throw new Error('database is locked')
        // Gives way once, so that writes started together can interleave before the text is
        // stored.
        await null
        if (value === undefined) texts.delete(key)
        else texts.set(key, value)
      },
      async withExclusiveTransactionAsync(work: (own: object) => Promise<void>) {
        const own = connect()
        writer = own
        await work(own)
        writer = null
      },
    }
    return connection
  }
  return { texts, connect }
})
vi.mock('expo-sqlite', () => ({ openDatabaseAsync: async () => disk.connect() }))

test('a session or a setting that is stored while lists are being saved is not lost', async () => {
  // With its extension, the path can't resolve to `storage.web.ts`.
  const native = './storage.ts'
  const { storage }: typeof import('./storage') = await import(/* @vite-ignore */ native)
  const lists = storage.setMany([
    ['lists', '[1]'],
    ['active', '1'],
  ])
  await Promise.all([lists, storage.set('session', 's'), storage.remove('old')])
  expect(Object.fromEntries(disk.texts)).toEqual({ lists: '[1]', active: '1', session: 's' })
})
