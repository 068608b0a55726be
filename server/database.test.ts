import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { openDatabase, startMaintenance } from './database.ts'

const disk = vi.hoisted(() => ({ synced: 0 }))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  return {
    ...fs,
    fdatasyncSync(file: number) {
      fs.fdatasyncSync(file)
      disk.synced += 1
    },
  }
})

test('a confirmed change survives a power cut, and the log that this needs doesn’t grow for ever', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quorvel-'))
  const { db, close } = await openDatabase(folder)
  const { synced } = disk
  await db.exec(`insert into auth.users (email) values ('ann@example.com')`)
  expect(disk.synced).toBeGreaterThan(synced)

  const logBegin = async () =>
    (await db.query<{ at: string }>('select redo_lsn::text as at from pg_control_checkpoint()')).rows[0]!.at
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const begin = await logBegin()
  const end = startMaintenance(db, folder)
  await db.query(`select pg_logical_emit_message(true, '', repeat('x', 70000000))`)
  vi.advanceTimersByTime(5 * 60_000)
  await vi.waitFor(async () => expect(await logBegin()).not.toBe(begin), 10_000)
  await end()
  await close()
  await rm(folder, { recursive: true })
})
