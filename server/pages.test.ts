import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer, get } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gunzipSync, gzipSync } from 'node:zlib'
import { expect, onTestFinished, test } from 'vitest'
import { sendFile } from './pages.ts'

test('clients that accept compressed files get them, and everybody gets the same content', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quorvel-'))
  const server = createServer((request, response) => void sendFile(response, folder, request.url!))
  await new Promise<void>((resolve) => server.listen(0, resolve))
  onTestFinished(async () => {
    server.close()
    await rm(folder, { recursive: true })
  })
  const script = 'run()'.repeat(1000)
  await writeFile(join(folder, 'app.js'), script)
  await writeFile(join(folder, 'app.js.gz'), gzipSync(script))
  await writeFile(join(folder, 'data.json'), script)

  const ask = (path: string, accepted: string) =>
    new Promise<{ packed: boolean; text: string }>((resolve) => {
      const { port } = server.address() as AddressInfo
      get({ port, path, headers: { 'accept-encoding': accepted } }, async (answer) => {
        const body = Buffer.concat(await answer.toArray())
        const packed = answer.headers['content-encoding'] === 'gzip'
        resolve({ packed, text: String(packed ? gunzipSync(body) : body) })
      })
    })
  expect(await ask('/app.js', 'gzip, deflate')).toEqual({ packed: true, text: script })
  expect(await ask('/app.js', 'identity')).toEqual({ packed: false, text: script })
  expect(await ask('/data.json', 'gzip')).toEqual({ packed: true, text: script })
})
