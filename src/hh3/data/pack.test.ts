/*
 * Covers parsing the pack, downloading it once for several callers, and sorting units by role. The
 * module keeps the data it has loaded and nothing here resets it, so the failed download has to
 * come before the successful one.
 */
import { createHash } from 'node:crypto'
import { afterEach, expect, test, vi } from 'vitest'
import { ensureHH3, getHH3Unit, hh3BrowseRole, hh3DisplayRoles, parseHH3Payload } from './pack'

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['another game', { id: '10e', factions: [] }, 'malformed'],
  ['no army lists', { id: 'hh3' }, 'malformed'],
  ['a later schema', { id: 'hh3', factions: [], schemaVersion: 5 }, 'newer app version'],
])('a pack with %s is refused', (_, pack, message) => {
  expect(() => parseHH3Payload(JSON.stringify(pack))).toThrow(message)
})

// Without a version, `Number(undefined)` is NaN, and NaN > 4 is false, so the pack passes.
test('a pack with an earlier schema version, or without one, is accepted', () => {
  expect(parseHH3Payload('{"id":"hh3","factions":[],"schemaVersion":3}').schemaVersion).toBe(3)
  expect(parseHH3Payload('{"id":"hh3","factions":[]}').factions).toEqual([])
})

test('two screens that load the data at once share one download, and after a failure the next request tries again', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  await expect(ensureHH3()).rejects.toThrow('Failed to fetch')

  const units = [{ id: 'rhino', name: 'Rhino', roles: ['Transport'] }]
  const text = JSON.stringify({ id: 'hh3', schemaVersion: 4, factions: [{ id: 'legiones-astartes', units }] })
  const sha256 = createHash('sha256').update(text).digest('hex')
  // `text.length` equals the size in bytes only while the text is plain ASCII.
  const manifest = { schemaVersion: 4, url: '/data/hh3.json', bytes: text.length, sha256 }
  const fetched = vi.fn(async (address: string) =>
    address.includes('manifest') ? Response.json(manifest) : new Response(text),
  )
  vi.stubGlobal('fetch', fetched)
  const [one, other] = await Promise.all([ensureHH3(), ensureHH3()])
  expect(one).toBe(other)
  // One request for the manifest and one for the pack; two separate downloads would make four.
  expect(fetched).toHaveBeenCalledTimes(2)
  expect(getHH3Unit('legiones-astartes', 'Rhino')?.id).toBe('rhino')
})

// "Prime " is ignored when a role is looked up but kept in the result. "Clade" isn't a display
// role, so browsing falls back to the unit's first role.
test.each([
  [['Prime Troops', 'Elites'], ['Prime Troops', 'Elites'], 'Prime Troops'],
  [['Siege Breaker', 'Command'], ['Command'], 'Command'],
  [['Clade'], [], 'Clade'],
  [[], [], 'Other'],
])('a unit with the roles %j shows %j and is browsed under "%s"', (roles, shown, browsed) => {
  expect(hh3DisplayRoles({ roles })).toEqual(shown)
  expect(hh3BrowseRole({ roles })).toBe(browsed)
})
