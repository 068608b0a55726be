import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { startServer } from './server.ts'
import { connect } from './testing.ts'

const disk = vi.hoisted(() => ({ free: 1e12 }))
vi.mock('node:fs/promises', async (original) => ({
  ...(await original<typeof import('node:fs/promises')>()),
  statfs: async () => ({ bavail: disk.free, bsize: 1 }),
}))

test('with a full disk the server doesn’t touch its database, in which it would hang, until there is room', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'quorvel-'))
  const server = await startServer({ dataDir })
  const ann = connect(server)
  const read = async () => (await ann.from('events').select('id')).status
  const call = () => ann.channel('battle').httpSend('here', {})
  expect(await read()).toBe(200)
  disk.free = 1e7
  expect(await read()).toBe(503)
  expect(await call()).toMatchObject({ success: true })
  await server.close()
  await expect(startServer({ dataDir })).rejects.toThrow(`the disk of ${dataDir} is full`)
  disk.free = 1e12
  const again = await startServer({ dataDir })
  expect((await connect(again).from('events').select('id')).status).toBe(200)
  await again.close()
  await rm(dataDir, { recursive: true })
})
