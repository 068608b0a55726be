/*
 * Tests the store of forces against an in-memory text store: copying, locking, loading, choosing
 * the active force and renaming, and finally the repair of damaged forces by `readForce`. Most
 * tests start with `opened`, which writes forces as JSON and waits until the store has loaded
 * them. Changes show in the store's state at once but are written later, so tests await `saved()`
 * before they look at the stored texts.
 */
import { expect, test, vi } from 'vitest'
import { newListsBecomeActive } from '@/lists/newListsActive'
import { type EditRefusal, onEditRefused } from '@/lists/refusals'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { testForce } from '../testing/forces'
import { createForcesStore } from './forcesStore'
import type { HH3Roster } from './records'
import { readForce } from './savedForces'

/**
 * The keys under which the store keeps its texts. The id of the active force has a key of its own.
 */
const KEY = 'quorvel.hh3rosters.v1'
const ACTIVE = 'quorvel.hh3rosters.active.v1'

const force = (id: string, name = id, more: Partial<HH3Roster> = {}) => testForce({ id, name, ...more })

/**
 * If a storage is passed, `stored` is ignored. Passing one that was already used acts like opening
 * the app again.
 */
async function opened(stored: unknown = [], storage = createMemoryStore({ [KEY]: JSON.stringify(stored) })) {
  const store = createForcesStore(storage)
  await vi.waitFor(() => expect(store.data.getState().loaded).toBe(true))
  const items = () => store.data.getState().items
  return { ...store, storage, items, names: () => items().map(({ name }) => name) }
}

test('a copy gets a free name, is listed first and unlocked, and has an id and times of its own', async () => {
  const old = force('a', 'Alpha', { locked: true })
  // The first two names for a copy are taken, so the next free one is "Alpha (copy 3)".
  const store = await opened([old, force('b', 'Alpha (copy)'), force('c', 'Alpha (copy 2)')])
  store.duplicateRoster('a')
  expect(store.names()).toEqual(['Alpha (copy 3)', 'Alpha', 'Alpha (copy)', 'Alpha (copy 2)'])
  const copy = store.items()[0]!
  expect(copy).toMatchObject({ detachments: old.detachments, createdAt: copy.updatedAt })
  expect(copy.locked).toBeUndefined()
  expect(copy.id).toMatch(/^hh3-[0-9a-z]+-[0-9a-z]{5}$/)
  // ISO times in UTC sort as text in order of time, so comparing strings is enough.
  expect(copy.updatedAt > old.updatedAt).toBe(true)
})

test('a locked force refuses changes and its removal, and unlocking it changes nothing else', async () => {
  const store = await opened([force('a', 'Alpha', { locked: true })])
  const refusals: EditRefusal[] = []
  const end = onEditRefused((refusal) => refusals.push(refusal))
  expect(store.saveRoster(force('a', 'Other'))).toBe(false)
  expect(store.removeRoster('a')).toBe(false)
  // One refusal for two refused calls: saving over a force goes through `edit`, which tells the
  // player, while `removeRoster` just returns false.
  expect(refusals).toMatchObject([{ name: 'Alpha', kind: 'force' }])
  refusals[0]!.unlock!()
  end()
  const [unlocked] = store.items()
  // Unlocking isn't an edit, so the time of the last real edit is kept in `editedAt`.
  expect(unlocked).toMatchObject({ name: 'Alpha', editedAt: '2020-01-01T00:00:00.000Z' })
  expect(unlocked!.locked).toBeUndefined()
  expect(store.removeRoster('a')).toBe(true)
})

test('a force saved while the stored ones can’t be read is added to them', async () => {
  const storage = createMemoryStore({ [KEY]: JSON.stringify([force('a', 'Old')]) })
  storage.fail = true
  const store = await opened(undefined, storage)
  // The store counts as loaded even though reading failed; `trouble` tells the difference from an
  // empty device.
  expect(store.data.getState().trouble).toBe('unread')
  storage.fail = false
  store.saveRoster(force('b', 'New'))
  // The older forces only appear once the storage has been read again, which takes a moment.
  await vi.waitFor(() => expect(store.names()).toEqual(['New', 'Old']))
  await store.saved()
  const next = await opened(undefined, storage)
  expect(next.names()).toEqual(['New', 'Old'])
})

test('stored text that can’t be read is backed up before anything overwrites it', async () => {
  // Cut off in the middle, so it can't be parsed as JSON.
  const storage = createMemoryStore({ [KEY]: '[{"id":"a"' })
  const store = await opened(undefined, storage)
  store.saveRoster(force('b'))
  await store.saved()
  expect(storage.texts.get(`${KEY}.unreadable`)).toBe('[{"id":"a"')
  expect(JSON.parse(storage.texts.get(KEY)!)).toHaveLength(1)
})

test('a new or changed force becomes the active one if none is chosen, or if the player’s settings say so', async () => {
  const store = await opened([force('a'), force('b')])
  const active = () => store.data.getState().extras.active
  store.setActive('b')
  newListsBecomeActive.set(false)
  store.saveRoster(force('c'))
  // The active force still exists and the setting is off, so the new one doesn't take its place.
  expect(active()).toBe('b')
  store.removeRoster('b')
  expect(active()).toBeNull()
  await store.saved()
  // With no active force, the key is removed instead of storing an empty value.
  expect(store.storage.texts.has(ACTIVE)).toBe(false)
  store.duplicateRoster('a')
  // The setting is still off, but no force is active, so the copy becomes the active one.
  expect(active()).toBe(store.items()[0]!.id)
  newListsBecomeActive.set(true)
  store.edit('c', (now) => ({ ...now, name: 'C' }))
  expect(active()).toBe('c')
})

test('each change is applied to the latest version of the force', async () => {
  const store = await opened([force('a', '')])
  // Both edits run without waiting in between. The name goes from "" to "a" to "ab"; had the
  // second edit started from the first version, it would be "b".
  for (const letter of 'ab') store.edit('a', (now) => ({ ...now, name: now.name + letter }))
  expect(store.names()).toEqual(['ab'])
})

test('outdated names are updated in one write, even in locked forces, without counting as an edit', async () => {
  const stored = [force('a', 'Old', { locked: true }), force('b', 'New'), force('c', 'Old')]
  const storage = createMemoryStore({ [KEY]: JSON.stringify(stored) })
  const store = createForcesStore(storage)
  const rename = (now: HH3Roster) => (now.name === 'Old' ? { ...now, name: 'New' } : now)
  // Call this before the stored forces have loaded, since the game data can load first.
  store.renameAll(rename)
  await vi.waitFor(() => expect(store.data.getState().loaded).toBe(true))
  const { items } = store.data.getState()
  expect(items.map(({ name }) => name)).toEqual(['New', 'New', 'New'])
  expect(items[0]).toMatchObject({ locked: true, editedAt: stored[0]!.updatedAt })
  expect(items[1]).toEqual(stored[1])
  await store.saved()
  expect(JSON.parse(storage.texts.get(KEY)!)).toEqual(items)
  store.renameAll(rename)
  // The same array, not just an equal one: if no name is outdated, the store makes no change and
  // writes nothing.
  expect(store.data.getState().items).toBe(items)
})

const fill = { slotKey: 'Troops#0', role: 'Troops', prime: false, factionId: 'x', unitId: 'y' }

test('a valid force is read unchanged, and a damaged one loses only what is damaged', () => {
  const sound = testForce({
    detachments: [{ key: 'primary', defId: 'p', fills: [{ ...fill, config: { choices: { a: { b: 1 } } } }] }],
  })
  // Returning the same object shows that nothing had to be repaired.
  expect(readForce(sound)).toBe(sound)
  // Damage of several kinds: a name and an oath of the wrong type, a second fill for the same
  // slot, a fill that is null or incomplete, a repeated detachment key, choices that aren't a
  // record, and missing fills.
  const damaged = {
    ...sound,
    name: 7,
    oaths: [1],
    detachments: [
      { key: 'primary', defId: 'p', fills: [fill, { ...fill, unitId: 'twice' }, null, { slotKey: 'a' }] },
      { key: 'primary', defId: 'q', fills: [] },
      { key: 'w', defId: 'w', fills: [{ ...fill, config: { choices: { a: 'b' }, subCounts: { c: 2 } } }] },
      { key: 'v', defId: 'v' },
    ],
  }
  // The first of two entries with the same key is kept. The bad `choices` are dropped without
  // losing `subCounts`, and missing fills become an empty list.
  expect(readForce(damaged)).toEqual({
    ...sound,
    name: '',
    detachments: [
      { key: 'primary', defId: 'p', fills: [fill] },
      { key: 'w', defId: 'w', fills: [{ ...fill, config: { subCounts: { c: 2 } } }] },
      { key: 'v', defId: 'v', fills: [] },
    ],
  })
  // A force without an id can't be repaired, so it is dropped entirely.
  expect(readForce({ name: 'No id' })).toBeUndefined()
})
