/*
 * Checks how content packs are downloaded, compared with the hash in a manifest, kept in storage
 * and reused, with a fake fetch and a store in memory. A test first decides what the service
 * answers, then loads or prefetches the German pack, and finally looks at the result, the stored
 * files or the requested paths. The files and the requests are reset before each test, but the
 * answers are not, so each test must set its own.
 */
import { createHash } from 'node:crypto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { storage } from '@/platform/storage'
import type { createMemoryStore } from '@/platform/testing/memoryStore'
import { fetchRules, loadContentPack, prefetchContentPack } from './contentPack'

/**
 * The cast holds only if the tests run with the memory store as their storage.
 */
const files = (storage as ReturnType<typeof createMemoryStore>).texts
const PACK = 'file:i18n-content-de.json'
const META = 'file:i18n-content-de.meta.json'
const hashOf = (text: string) => createHash('sha256').update(text).digest('hex')

/**
 * The characters outside ASCII make the hash depend on the encoding: it matches only if it is
 * computed from the UTF-8 bytes.
 */
const old = '{"t":{"a":"alt – ältest"}}'
const fresh = '{"t":{"a":"neu"}}'
const rules = '{"t":{"b":"Regel."}}'

/** The web service's answers by path: a text, or a status. */
let served: Record<string, string | number | Promise<string>>
let asked: string[]

/**
 * The hash is passed separately from the pack so that the two can disagree. The rules are always
 * served with their correct hash.
 */
function serve(pack: string | number | Promise<string>, sha256: string) {
  const packs = {
    de: { url: '/i18n/de.json', sha256 },
    'de-rules': { url: '/i18n/de-rules.json', sha256: hashOf(rules) },
  }
  served = {
    '/i18n/manifest.json': JSON.stringify({ packs }),
    '/i18n/de.json': pack,
    '/i18n/de-rules.json': rules,
  }
}

beforeEach(() => {
  files.clear()
  asked = []
  vi.stubGlobal('fetch', async (address: string) => {
    const path = new URL(address, 'http://service').pathname
    asked.push(path)
    // Awaiting the answer lets a test hold back a response with a promise. A path without an
    // answer fails with a TypeError, as fetch does when there is no network.
    const answer = await served[path]
    if (answer === undefined) throw new TypeError('offline')
    return typeof answer === 'number' ? new Response('', { status: answer }) : new Response(answer)
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a first start downloads, checks and keeps the pack; the next one needs no network for it', async () => {
  // The manifest's hash is in capitals here, so the comparison must ignore case. It is stored as
  // the manifest spells it.
  const hash = hashOf(old).toUpperCase()
  serve(old, hash)
  expect(await loadContentPack('de')).toEqual(JSON.parse(old))
  expect(JSON.parse(files.get(META) ?? '')).toEqual({ sha256: hash })
  expect(asked).not.toContain('/i18n/de-rules.json')
  // From here on every request fails, so the second result can only come from storage.
  served = {}
  expect(await loadContentPack('de')).toEqual(JSON.parse(old))
})

test('names and rules that were fetched before a change of language need no network afterwards', async () => {
  serve(old, hashOf(old))
  expect(await prefetchContentPack('de')).toBe(true)
  served = {}
  expect(await prefetchContentPack('de')).toBe(true)
  expect([await loadContentPack('de'), await fetchRules('de')]).toEqual(
    [old, rules].map((text) => JSON.parse(text)),
  )
})

test('a newer pack is downloaded in the background and used from the next start on', async () => {
  serve(old, hashOf(old))
  await prefetchContentPack('de')
  serve(fresh, hashOf(fresh))
  // The start that discovers the newer pack still gets the old one; only the stored files change
  // in the background.
  expect(await loadContentPack('de')).toEqual(JSON.parse(old))
  await vi.waitFor(() => expect(JSON.parse(files.get(META) ?? '').sha256).toBe(hashOf(fresh)))
  asked = []
  expect(await loadContentPack('de')).toEqual(JSON.parse(fresh))
  // The pause gives a background download time to show up. Only the manifest may be requested,
  // since the stored hash already matches it.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(asked).toEqual(['/i18n/manifest.json'])
})

// The page that is no JSON comes with its correct hash, so it passes that check and fails only
// when it is parsed.
test.each([
  ['a wrong hash', () => serve(old, hashOf(fresh))],
  ['no such pack', () => serve(404, hashOf(old))],
  ['a pack that is no JSON', () => serve('<html>', hashOf('<html>'))],
  ['no manifest', () => (served = { '/i18n/manifest.json': 500 })],
  ['no network', () => (served = {})],
  ['another language', () => (served = { '/i18n/manifest.json': '{"packs":{}}' })],
])('%s: game texts stay English and nothing is cached', async (_, prepare) => {
  prepare()
  expect(await loadContentPack('de')).toBeNull()
  expect(await prefetchContentPack('de')).toBe(false)
  expect([files.has(PACK), files.has(META)]).toEqual([false, false])
})

test('reading a list in another language waits at most 4000 ms for a service that never answers', async () => {
  vi.useFakeTimers()
  served = { '/i18n/manifest.json': new Promise(() => {}) }
  const settled = vi.fn()
  loadContentPack('de').then(settled)
  await vi.advanceTimersByTimeAsync(3999)
  expect(settled).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(settled).toHaveBeenCalledWith(null)
})

test('if the service never answers, a request for rules fails in the end, so that it can be repeated', async () => {
  vi.useFakeTimers()
  served = { '/i18n/manifest.json': new Promise(() => {}) }
  // The expectation is attached before the clock moves, so that the rejection already has a
  // handler when it happens.
  const lost = expect(fetchRules('de')).rejects.toThrow()
  await vi.advanceTimersByTimeAsync(20_000)
  await lost
})

test('a download that takes longer than its limit is used by the next start', async () => {
  vi.useFakeTimers()
  let finish = (_: string) => {}
  // A promise runs its function at once, so finish is already the real resolver when loading
  // starts. The manifest answers immediately; only the pack is held back.
  serve(new Promise((resolve) => (finish = resolve)), hashOf(old))
  const loaded = loadContentPack('de')
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await loaded).toBeNull()
  vi.useRealTimers()
  // The caller has already received null, but the download goes on and its result is still stored.
  finish(old)
  await vi.waitFor(() => expect(files.has(META)).toBe(true))
  expect(await loadContentPack('de')).toEqual(JSON.parse(old))
})
