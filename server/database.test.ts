import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { openDatabase } from './database.ts'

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

test('an answered change outlasts a power cut', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quorvel-'))
  const { db, close } = await openDatabase(folder)
  const { synced } = disk
  await db.exec(`insert into auth.users (email) values ('ann@example.com')`)
  expect(disk.synced).toBeGreaterThan(synced)
  await close()
  await rm(folder, { recursive: true })
})
