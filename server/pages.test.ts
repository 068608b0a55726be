import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer, get } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { brotliCompressSync, brotliDecompressSync, gunzipSync, gzipSync } from 'node:zlib'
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
  await writeFile(join(folder, 'app.js.br'), brotliCompressSync(script))
  await writeFile(join(folder, 'app.js.gz'), gzipSync(script))
  await writeFile(join(folder, 'data.json'), script)

  const ask = (path: string, accepted: string) =>
    new Promise<{ encoding?: string; text: string }>((resolve) => {
      const { port } = server.address() as AddressInfo
      get({ port, path, headers: { 'accept-encoding': accepted } }, async (answer) => {
        const body = Buffer.concat(await answer.toArray())
        const encoding = answer.headers['content-encoding']
        const unpack = { br: brotliDecompressSync, gzip: gunzipSync }[encoding ?? '']
        resolve({ encoding, text: String(unpack?.(body) ?? body) })
      })
    })
  for (const [path, accepted, encoding] of [
    ['/app.js', 'gzip, deflate, br', 'br'],
    ['/app.js', 'gzip, deflate', 'gzip'],
    ['/app.js', 'br;q=0, gzip', 'gzip'],
    ['/app.js', 'identity', undefined],
    ['/data.json', 'gzip, br', 'gzip'],
  ] as const)
    expect(await ask(path, accepted), accepted).toEqual({ encoding, text: script })
})
