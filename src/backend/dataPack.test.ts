/*
 * Checks that a data pack survives bad or missing updates, and that a stalled download is given
 * up. `serve` replaces the global `fetch` with one that answers both the manifest and the data,
 * and the memory store plays the device. The store is emptied before each test, so the first load
 * in a test has to download.
 */
import { createHash } from 'node:crypto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '@/platform/storage'
import type { createMemoryStore } from '@/platform/testing/memoryStore'
import { type DataPack, loadDataPack } from './dataPack'
import { runWatched } from './timeLimits'

const files = (storage as ReturnType<typeof createMemoryStore>).texts
const hashOf = (text: string) => createHash('sha256').update(text).digest('hex')
const pack: DataPack<{ schemaVersion?: number; v: number }> = {
  manifest: '/data/x-manifest.json',
  files: { data: 'x.json', meta: 'x-meta.json' },
  schema: 1,
  tooNew: 'Too new',
  parse: JSON.parse,
  onNewer: vi.fn(),
}
const [old, newer] = ['{"v":1}', '{"v":2}']

function serve(text: string, manifest: object = {}) {
  // Fields in `manifest` come last and override the valid defaults, so a test names only what it
  // wants to break.
  const told = { schemaVersion: 1, url: '/data/x.json', bytes: 7, sha256: hashOf(text), ...manifest }
  vi.stubGlobal(
    'fetch',
    async (address: string) => new Response(address.endsWith('manifest.json') ? JSON.stringify(told) : text),
  )
}

beforeEach(() => files.clear())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('if a newer pack has a wrong hash, the old one stays for the next offline start', async () => {
  serve(old)
  expect(await loadDataPack(pack)).toEqual({ v: 1 })
  // The hash differs from the stored one, so the background refresh downloads the pack, and then
  // the text doesn't match the hash.
  serve(newer, { sha256: hashOf('else') })
  expect(await loadDataPack(pack)).toEqual({ v: 1 })
  // `loadDataPack` doesn't wait for its refresh, so give it time to end before the network goes
  // away.
  await new Promise((resolve) => setTimeout(resolve, 20))
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  expect(await loadDataPack(pack)).toEqual({ v: 1 })
  expect(pack.onNewer).not.toHaveBeenCalled()
})

test.each([
  ['another host', { url: '//elsewhere/x.json' }, 'malformed'],
  ['a newer schema', { schemaVersion: 2 }, 'Too new'],
])('a manifest that names %s is refused', async (_, manifest, message) => {
  serve(old, manifest)
  await expect(loadDataPack(pack)).rejects.toThrow(message)
})

test('a job that stalls counts as failed, even if it reports success afterwards', async () => {
  vi.useFakeTimers()
  let finish = () => {}
  let alive = () => {}
  const cleanup = vi.fn()
  const job = runWatched(
    (tick) => {
      alive = tick
      // Cancelling resolves the run instead of rejecting it, so a cancelled job looks as if it had
      // succeeded.
      return { run: () => new Promise<void>((resolve) => (finish = resolve)), cancel: () => finish() }
    },
    { cleanup },
  )
  // Attach the expectation before time moves on, or the rejection would arrive with nothing to
  // handle it.
  const failed = expect(job).rejects.toThrow('download timed out')
  await vi.advanceTimersByTimeAsync(29_000)
  // This restarts the count of 30 s. At 58 s only 29 s have passed in silence; the next second
  // completes the limit.
  alive()
  await vi.advanceTimersByTimeAsync(29_000)
  expect(cleanup).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  await failed
  expect(cleanup).toHaveBeenCalledOnce()
})
