import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { startServer } from './server.ts'
import { connect } from './testing.ts'

const disk = vi.hoisted(() => ({ blocks: 1e12, free: 1e12 }))
vi.mock('node:fs/promises', async (original) => ({
  ...(await original<typeof import('node:fs/promises')>()),
  statfs: async () => ({ blocks: disk.blocks, bavail: disk.free, bsize: 1 }),
}))

const discord = {
  authorize: 'https://provider.example/',
  token: 'data:,{"access_token":"t"}',
  user: 'data:,{"email":"carl@example.com","verified":true}',
  scope: 's',
  confirmed: 'verified',
}

test('while the disk is full, the server leaves its database alone, which would otherwise hang', async () => {
  const dataDir = await mkdtemp(join(tmpdir(), 'quorvel-'))
  disk.free = 1e7
  await expect(startServer({ dataDir })).rejects.toThrow(`the disk of ${dataDir} is full`)
  disk.free = 1e12
  const providerKeys = { discord: { id: 'i', secret: 's' } }
  const server = await startServer({ dataDir, providers: { discord }, providerKeys })
  const ann = connect(server)
  const read = async () => (await ann.from('events').select('id')).status
  const report = async () =>
    (await fetch(`${server.url}/reports`, { method: 'POST', redirect: 'manual' })).status
  const sentTo = async (path: string) => {
    const { headers } = await fetch(`${server.url}/auth/v1/${path}`, { redirect: 'manual' })
    return new URL(headers.get('location')!).searchParams
  }
  const signIn = async () => {
    const asked = await sentTo('authorize?provider=discord&redirect_to=quorvel://auth-callback')
    return [...(await sentTo(`callback?code=c&state=${asked.get('state')}`)).keys()]
  }
  expect([await read(), await report(), await signIn()]).toEqual([200, 303, ['code']])
  disk.free = 1e7
  expect([await read(), await report(), await signIn()]).toEqual([503, 503, ['error_description']])
  expect(await ann.channel('battle').httpSend('here', {})).toMatchObject({ success: true })
  disk.free = 1e12
  expect(await read()).toBe(200)
  // The disk of a shared folder may report only zeros.
  Object.assign(disk, { blocks: 0, free: 0 })
  expect(await read()).toBe(200)
  await server.close()
  await rm(dataDir, { recursive: true })
})
