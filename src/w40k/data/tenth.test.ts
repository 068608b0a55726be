/*
 * Checks which packs the parser refuses, and how the loader shares and retries downloads with a
 * stubbed `fetch`.
 */
import { createHash } from 'node:crypto'
import { afterEach, expect, test, vi } from 'vitest'
import { editionReady } from './registry'
import { ensureTenth, parseTenthPayload } from './tenth'

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['another edition', { id: '11e', factions: [], schemaVersion: 1 }, 'malformed'],
  ['no schema version', { id: '10e', factions: [] }, 'no schema version'],
  ['a later schema', { id: '10e', factions: [], schemaVersion: 2 }, 'newer app version'],
])('a pack with %s is refused', (_, pack, message) => {
  expect(() => parseTenthPayload(JSON.stringify(pack))).toThrow(message)
})

test('simultaneous requests share one download; after a failure the next request tries again', async () => {
  // The failure has to come first: once the edition is installed, a request no longer needs the
  // network.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  await expect(ensureTenth()).rejects.toThrow('Failed to fetch')

  const text = JSON.stringify({ id: '10e', schemaVersion: 1, factions: [{ id: 'orks', units: [] }] })
  // The hash is taken from the exact text that is served, so that the pack matches its manifest.
  const sha256 = createHash('sha256').update(text).digest('hex')
  const manifest = { schemaVersion: 1, url: '/data/10e.json', bytes: text.length, sha256 }
  const fetched = vi.fn(async (address: string) =>
    address.includes('manifest') ? Response.json(manifest) : new Response(text),
  )
  vi.stubGlobal('fetch', fetched)
  await Promise.all([ensureTenth(), ensureTenth()])
  expect(editionReady('10e')).toBe(true)
  // One call for the manifest and one for the pack; two separate downloads would make four.
  expect(fetched).toHaveBeenCalledTimes(2)
})
