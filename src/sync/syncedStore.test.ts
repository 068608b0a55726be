/*
 * Runs complete stores on an in-memory storage with small fake clouds, and checks that items are
 * neither lost nor brought back when reads fail, texts are damaged, windows overlap or users
 * change. The first group of tests runs for each kind of item; its `start` opens a store as the
 * running app and shuts down the one before, unless the two should run as two windows. Stores that
 * get the same storage object share its texts, and the mocked windows module passes messages
 * between them. Timers run only when a test moves the fake clock.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createMemoryStore, type MemoryStore } from '@/platform/testing/memoryStore'
import { damage } from './damage'
import { createDeviceStore } from './deviceStore'
import { ANON } from './signedOut'
import { createSyncedStore } from './syncedStore'
import { offlineCloud } from './testing/cloud'
import { ITEM_KINDS } from './testing/kinds'

/**
 * Holds one callback per listener, since several stores can run at once in a test.
 */
const foreground = vi.hoisted(() => new Set<() => void>())
vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/windows', () => {
  const windows = new Set<(message: unknown) => void>()
  let telling = false
  return {
    // Delivers the message at once to each listener, the sender's own included. The check of
    // `telling` fails if a listener sends a message of its own while it handles one, since windows
    // could then answer each other without end.
    tellOtherWindows(message: unknown) {
      expect(telling).toBe(false)
      telling = true
      for (const hear of windows) hear(message)
      telling = false
    },
    onOtherWindow(hear: (message: unknown) => void) {
      windows.add(hear)
      return () => windows.delete(hear)
    },
  }
})
vi.mock('@/platform/appState', () => ({
  onAppActivity(listener: (activity: string) => void) {
    const come = () => listener('active')
    foreground.add(come)
    return () => foreground.delete(come)
  },
}))

const stops: (() => void)[] = []
let quit = () => {}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-01T10:00:00.000Z') })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  // `splice(0)` empties the list, so that the next test doesn't stop these stores again.
  for (const stop of stops.splice(0)) stop()
  vi.useRealTimers()
})

describe.each(ITEM_KINDS)('$title', ({ kind, make }) => {
  const text = (...items: unknown[]) => JSON.stringify(items)
  const saved = (...ids: string[]) => text(...ids.map((id) => make({ id })))
  const { items: anonKey } = kind.keys('anon')
  const ann = kind.keys('ann')
  const [extra = ''] = Object.keys(ann.extras)

  /**
   * Starts the app with what a device has stored. Kills the app that ran before, unless this one is a second window
   * (`beside`).
   */
  async function start(storage: MemoryStore, identity = 'anon', beside = false, cloud = offlineCloud) {
    // Without this, the old app would go on as another window: it would hear the new one's
    // messages and could still write to the storage.
    if (!beside) quit()
    const store = createSyncedStore(storage, kind, cloud)
    // The next `start` stops only the newest store. After a start with `beside`, the first window
    // therefore runs on until the end of the test.
    quit = store.stop
    stops.push(store.stop)
    const state = store.data.getState
    const open = async (user: string) => {
      store.follow(user, user === 'anon' ? null : user)
      // Moving the clock by 0 ms lets promises and timers that are already due finish, so the
      // items have been read when `open` resolves. Delayed work, such as the push 1200 ms after a
      // change, stays pending.
      await vi.advanceTimersByTimeAsync(0)
    }
    await open(identity)
    return {
      ...store,
      open,
      state,
      // Sorted, so that the tests compare which items there are and not their order.
      ids: () =>
        state()
          .items.map(({ id }) => id)
          .sort(),
      add: (id: string) => store.change({ items: [make({ id }), ...state().items] }),
      rename: (id: string, name: string) =>
        store.replace(id, (item, updatedAt) => ({ ...item, name, updatedAt })),
      delete: (id: string) => store.remove(store.get(id)!),
    }
  }

  describe('data on the device', () => {
    test('a text that cannot be fully read is copied aside before it is overwritten', async () => {
      const broken = createMemoryStore({ [anonKey]: '[{"id":' })
      expect((await start(broken)).ids()).toEqual([])
      // The middle entry has no id, so it can't become an item. The text as a whole is still valid
      // JSON, unlike the one above, of which nothing can be recovered.
      const torn = text(make({ id: 'a' }), { name: 'no id' }, make({ id: 'b' }))
      const mixed = createMemoryStore({ [anonKey]: torn })
      expect((await start(mixed)).ids()).toEqual(['a', 'b'])
      await vi.advanceTimersByTimeAsync(0)
      expect(broken.texts.get(`${anonKey}.unreadable`)).toBe('[{"id":')
      expect(broken.texts.get(anonKey)).toBe('[]')
      expect(mixed.texts.get(`${anonKey}.unreadable`)).toBe(torn)
      expect(JSON.parse(mixed.texts.get(anonKey)!)).toHaveLength(2)
    })

    test('the intact items of a damaged text are recovered, and every damaged text is backed up', async () => {
      const whole = saved('a', 'b', 'c', 'd')
      // Cutting off the end takes the closing bracket and a part of "d", so only the three items
      // before it are complete.
      const cut = whole.slice(0, -20)
      // The hole begins after the opening quote of "b" and ends after the closing quote of "c".
      // What remains of the two items runs together into one broken object, between "a" and "d",
      // which are intact.
      const [from, to] = [whole.indexOf('"b"') + 1, whole.indexOf('"c"') + 3]
      const holed = whole.slice(0, from) + whole.slice(to)
      const storage = createMemoryStore({ [anonKey]: cut })
      // This state is shared by all stores of the module, so an earlier test may have set it.
      damage.setState({ isFound: false })
      expect((await start(storage)).ids()).toEqual(['a', 'b', 'c'])
      expect(damage.getState().isFound).toBe(true)
      await vi.advanceTimersByTimeAsync(0)
      storage.texts.set(anonKey, holed)
      expect((await start(storage)).ids()).toEqual(['a', 'd'])
      await vi.advanceTimersByTimeAsync(0)
      // The second backup needs a key of its own: under the key of the first, it would replace the
      // only copy of `cut`.
      const copies = [...storage.texts].filter(([key]) => key.startsWith(`${anonKey}.unreadable`))
      expect(copies.map(([, text]) => text)).toEqual([cut, holed])
    })

    test('stored items that are already in the app’s format are not written again', async () => {
      const storage = createMemoryStore({ [anonKey]: saved('a') })
      await start(storage)
      await vi.advanceTimersByTimeAsync(10)
      expect(storage.writes).toBe(0)
    })

    const stored = () =>
      createMemoryStore({
        [ann.items]: saved('a', 'b'),
        [ann.extras[extra]!]: 'b',
        [ann.deleted!]: JSON.stringify([{ id: 'gone', at: '2026-02-01T00:00:00.000Z' }]),
      })

    test('if reading the storage fails at first, no items are lost, not even those made in the meantime', async () => {
      const storage = stored()
      storage.fail = true
      const app = await start(storage, 'ann')
      // A failed read still counts as loaded, so that the player can go on with an empty list. The
      // items in the storage must not be overwritten with that list.
      expect([app.state().loaded, app.ids()]).toEqual([true, []])
      storage.fail = false
      // The change makes the store read again before it saves, so the new item joins "a" and "b"
      // instead of replacing them.
      app.add('made')
      await vi.advanceTimersByTimeAsync(10)
      expect(app.ids()).toEqual(['a', 'b', 'made'])

      const again = await start(storage, 'ann')
      expect(again.ids()).toEqual(['a', 'b', 'made'])
      // The extra text and the deletion that is still to be sent were unreadable too, and have to
      // survive the same way as the items.
      expect(again.state()).toMatchObject({ extras: { [extra]: 'b' }, pending: [{ id: 'gone' }] })
    })

    test('the player is told as long as the device fails to read or save the items', async () => {
      const storage = stored()
      storage.fail = true
      const app = await start(storage, 'ann')
      expect(app.state().trouble).toBe('unread')
      storage.fail = false
      app.add('c')
      await vi.advanceTimersByTimeAsync(10)
      expect(app.state().trouble).toBeNull()
      storage.fail = true
      app.add('d')
      await vi.advanceTimersByTimeAsync(10)
      expect(app.state().trouble).toBe('unsaved')
      storage.fail = false
      // Nothing is changed in these 6 s, so the store has to repeat the failed save by itself.
      await vi.advanceTimersByTimeAsync(6000)
      expect(app.state().trouble).toBeNull()
    })

    test('a store that could not be read is read again when the app returns to the foreground', async () => {
      const storage = stored()
      storage.fail = true
      const app = await start(storage, 'ann')
      storage.fail = false
      // Nothing is changed and no time passes, so only the return to the foreground can cause this
      // read.
      for (const come of foreground) come()
      await vi.advanceTimersByTimeAsync(0)
      expect(app.ids()).toEqual(['a', 'b'])
    })

    test('an item made while a user’s items are unreadable stays with that user, and the next user’s items still load', async () => {
      const storage = stored()
      storage.fail = true
      const app = await start(storage, 'bob')
      storage.fail = false
      // Called without `open`, which would wait until ann's items have been read. The next line
      // therefore runs while bob's state is still the present one, and the new item belongs to
      // him.
      app.follow('ann', 'ann')
      app.add('made')
      await vi.advanceTimersByTimeAsync(10)
      expect([app.state().identity, app.ids()]).toEqual(['ann', ['a', 'b']])
      await app.open('bob')
      expect(app.ids()).toEqual(['made'])
    })

    test('a user whose items cannot be read does not see the previous user’s', async () => {
      const storage = stored()
      const app = await start(storage, 'ann')
      storage.fail = true
      await app.open('bob')
      expect([app.state().identity, app.ids()]).toEqual(['bob', []])
    })

    test('while the store cannot be read, restarts lose neither the stored items nor the new ones', async () => {
      const storage = stored()
      const { getMany } = storage
      // Only reading fails here, while writing works. The second app can read neither the stored
      // items nor the "c" that the first one has saved, so it must not write over either of them.
      storage.getMany = () => Promise.reject(new Error('unreadable'))
      for (const id of ['c', 'd']) {
        const app = await start(storage, 'ann')
        app.add(id)
        await vi.advanceTimersByTimeAsync(10)
      }
      storage.getMany = getMany
      expect((await start(storage, 'ann')).ids()).toEqual(['a', 'b', 'c', 'd'])
    })

    test('an item made before the stored ones have loaded is kept', async () => {
      // Created without `start`, which would return only after the stored items have loaded.
      const store = createSyncedStore(stored(), kind, offlineCloud)
      stops.push(store.stop)
      store.follow('ann', null)
      store.change({ items: [make({ id: 'made' })] })
      await vi.advanceTimersByTimeAsync(10)
      expect(store.data.getState().items.map(({ id }) => id)).toEqual(['made', 'a', 'b'])
    })
  })

  describe('other windows', () => {
    test('two windows of one browser do not overwrite each other’s changes', async () => {
      const storage = createMemoryStore({ [anonKey]: saved('a', 'b') })
      const [first, second] = [await start(storage), await start(storage, 'anon', true)]
      // All three changes are made before the clock moves, so each window saves while the other
      // has changes of its own.
      first.add('made')
      first.delete('b')
      second.rename('a', 'renamed')
      await vi.advanceTimersByTimeAsync(10)
      expect([first.ids(), first.get('a')?.name]).toEqual([['a', 'made'], 'renamed'])
      expect((await start(storage)).ids()).toEqual(['a', 'made'])
    })

    test('a window that opens while another one is saving an item does not overwrite it', async () => {
      const storage = createMemoryStore({ [anonKey]: saved('a') })
      const first = await start(storage)
      // The second window doesn't exist yet when this change is made, and the item may not be in
      // the storage when that window reads it. Its own save after the renaming must still keep
      // "made".
      first.add('made')
      const second = await start(storage, 'anon', true)
      await vi.advanceTimersByTimeAsync(10)
      second.rename('a', 'renamed')
      await vi.advanceTimersByTimeAsync(10)
      expect((await start(storage)).ids()).toEqual(['a', 'made'])
    })

    test('an item that a sync removes in one window disappears from the others, which do not delete it again', async () => {
      const storage = createMemoryStore({ [ann.items]: saved('a') })
      const first = await start(storage, 'ann')
      const tombstone = { id: 'a', data: {}, updated_at: '2026-02-01T00:00:00.000Z', deleted: true }
      const second = await start(storage, 'ann', true, { ...offlineCloud, pull: async () => [tombstone] })
      // An empty `pending` shows that the first window takes the removal as news from the cloud
      // and not as a deletion by the player, which it would have to send.
      expect([second.ids(), first.ids(), first.state().pending]).toEqual([[], [], []])
    })

    test('an item deleted on another device is not brought back by a window that read the cloud before', async () => {
      const storage = createMemoryStore()
      const row = { id: 'a', data: make({ id: 'a' }), updated_at: '2026-01-01T00:00:00.000Z', deleted: false }
      const tombstone = { ...row, data: {}, updated_at: '2026-02-01T00:00:00.000Z', deleted: true }
      // Answers after a second with the row as it was in January. By then the other window has
      // read the tombstone of February and passed it on, and `merge` looks at the seen versions
      // only when the rows arrive, so the older row must lose.
      const pull = async () => {
        await new Promise((resolve) => setTimeout(resolve, 1000))
        return [row]
      }
      const slow = await start(storage, 'ann', false, { ...offlineCloud, pull })
      const quick = await start(storage, 'ann', true, { ...offlineCloud, pull: async () => [tombstone] })
      await vi.advanceTimersByTimeAsync(1000)
      expect([slow.ids(), quick.ids()]).toEqual([[], []])
    })
  })

  describe('items made while signed out', () => {
    /** Checks after every write that each item is stored somewhere, since the app may be killed right then. */
    function watched(texts: Record<string, string>, ids: string[]) {
      const storage = createMemoryStore(texts)
      const { setMany } = storage
      storage.setMany = async (entries) => {
        await setMany(entries)
        const all = [...storage.texts.values()].join()
        for (const id of ids) expect(all).toContain(`"id":"${id}"`)
      }
      return storage
    }

    test('an account without items takes in the items made while signed out, including a last-moment edit', async () => {
      const { extras } = kind.keys('anon')
      const texts = { [anonKey]: saved('a', 'b', 'c'), [extras[extra]!]: 'c' }
      const storage = watched(texts, ['a', 'b', 'c'])
      const app = await start(storage)
      // Not awaited, so the edit may exist only in memory when the account is opened. Taking the
      // items from the storage alone would bring back the old name.
      app.rename('a', 'renamed')
      await app.open('ann')
      expect(app.state()).toMatchObject({ identity: 'ann', adopted: 3, extras: { [extra]: 'c' } })
      expect(app.get('a')?.name).toBe('renamed')
      await vi.advanceTimersByTimeAsync(0)
      // The exact list of keys shows that the signed-out texts are gone after the move, while
      // `watched` checks that no write on the way there leaves an item without a text.
      expect([...storage.texts.keys()].sort()).toEqual([ann.items, ann.extras[extra]].sort())
    })

    test('an account takes in a signed-out item with its latest edit, even if that is made while the items are being read', async () => {
      const storage = createMemoryStore({ [anonKey]: saved('a') })
      const app = await start(storage)
      const { getMany } = storage
      // Renames the item after its text has been read but before the store gets it, so the text
      // holds the old name and only the memory has the new one. The original method is put back
      // first, so that this happens once.
      storage.getMany = async (keys) => {
        const texts = await getMany(keys)
        storage.getMany = getMany
        app.rename('a', 'renamed')
        return texts
      }
      await app.open('ann')
      await vi.advanceTimersByTimeAsync(10)
      expect([app.state().identity, app.get('a')?.name]).toEqual(['ann', 'renamed'])
    })

    test('an account also takes in signed-out items made while the storage could not be read', async () => {
      const storage = createMemoryStore({ [anonKey]: saved('a') })
      storage.fail = true
      const app = await start(storage)
      // This item can't be saved while the storage fails, so it exists only in memory, whereas "a"
      // exists only in the storage. The account has to collect both.
      app.add('made')
      await vi.advanceTimersByTimeAsync(10)
      storage.fail = false
      await app.open('ann')
      expect(app.ids()).toEqual(['a', 'made'])
    })

    test('if the account already has a signed-out item, the newer version is kept', async () => {
      const updatedAt = '2026-02-01T00:00:00.000Z'
      // Each side has the newer version of one item: the signed-out "a" and the account's "b"
      // carry the date of February. Agreeing to the offer must therefore not simply replace the
      // account's versions.
      const storage = createMemoryStore({
        [anonKey]: text(make({ id: 'a', updatedAt, name: 'newer' }), make({ id: 'b', name: 'older' })),
        [ann.items]: text(make({ id: 'a' }), make({ id: 'b', updatedAt })),
      })
      const app = await start(storage, 'ann')
      void app.answerOffer(true)
      await vi.advanceTimersByTimeAsync(10)
      expect(app.state().items.map(({ name }) => name)).toEqual(['newer', 'b'])
    })

    test.each([
      ['yes', true, ['a', 'b', 'own'], []],
      ['no', false, ['own'], ['a', 'b']],
    ])(
      'an account with items takes them in only if the player agrees: %s',
      async (_, yes, inAccount, signedOut) => {
        const texts = { [anonKey]: saved('a', 'b'), [ann.items]: saved('own') }
        const storage = watched(texts, ['a', 'b', 'own'])
        const app = await start(storage, 'ann')
        expect(app.state().offer).toMatchObject({ count: 2, names: ['a', 'b'] })
        void app.answerOffer(yes)
        await vi.advanceTimersByTimeAsync(10)
        const again = await start(storage, 'ann')
        // The offer is null after a restart in both cases, so a "no" is remembered and the player
        // isn't asked again. The items then stay with the signed-out user, as the next check
        // shows.
        expect([again.ids(), again.state().offer]).toEqual([inAccount, null])
        expect((await start(storage)).ids()).toEqual(signedOut)
      },
    )
  })
})

test('a window ignores the messages of another kind of store', async () => {
  const [lists, notes] = ITEM_KINDS.map(({ kind }) =>
    createSyncedStore(createMemoryStore(), kind, offlineCloud),
  )
  stops.push(lists!.stop, notes!.stop)
  for (const store of [lists!, notes!]) store.follow('anon', null)
  await vi.advanceTimersByTimeAsync(0)
  lists!.change({ items: [ITEM_KINDS[0]!.make({ id: 'list' })] })
  // The mocked channel delivers messages at once, so the second store has already heard this
  // change.
  expect(notes!.data.getState().items).toEqual([])
})

test('after a pull, subscribers find what another device has changed', async () => {
  const { kind, make } = ITEM_KINDS[1]!
  const [mine, theirs] = [make({ id: 'a' }), make({ id: 'a', name: 'corrected', updatedAt: '2026-02-01' })]
  const storage = createMemoryStore({ [kind.keys('ann').items]: JSON.stringify([mine]) })
  const row = { id: 'a', data: theirs, updated_at: '2026-02-01', deleted: false }
  const notes = createSyncedStore(storage, kind, { ...offlineCloud, pull: async () => [row] })
  stops.push(notes.stop)
  const found: unknown[] = []
  notes.onPulled(() => found.push(...notes.data.getState().items.map(({ name }) => name)))
  notes.follow('ann', 'ann')
  await vi.advanceTimersByTimeAsync(0)
  // The pull's subscribers are called after the merge has changed the state, so they find the new
  // name and not the stored one.
  expect(found).toEqual(['corrected'])
  await notes.saved()
  const { writes } = storage
  // A minute makes the last pull older than 30 s, so returning to the foreground starts another
  // one. Subscribers are told of it even though it brings the same row.
  await vi.advanceTimersByTimeAsync(60_000)
  for (const come of foreground) come()
  await vi.advanceTimersByTimeAsync(0)
  await notes.saved()
  expect(found).toHaveLength(2)
  // A pull without changes doesn't write the items again.
  expect(storage.writes).toBe(writes)
})

test('a window that is reading the account remembers that another window has sent an item to the cloud in the meantime', async () => {
  const { kind, make } = ITEM_KINDS[1]!
  let answer: (rows: []) => void = () => {}
  const slow = { ...offlineCloud, pull: () => new Promise<[]>((resolve) => (answer = resolve)) }
  const quick = {
    ...offlineCloud,
    pull: async () => [],
    push: async () => ({ landed: ['a'], settled: true }),
  }
  const storage = createMemoryStore()
  const [here, other] = [slow, quick].map((cloud) => createSyncedStore(storage, kind, cloud))
  for (const store of [here!, other!]) {
    stops.push(store.stop)
    store.follow('ann', 'ann')
  }
  await vi.advanceTimersByTimeAsync(0)
  other!.change({ items: [make({ id: 'a' })] })
  // The other window sends the item 1200 ms after the change, well within these 2 s, and shares
  // the version that the cloud accepted.
  await vi.advanceTimersByTimeAsync(2000)
  // This pull began before the upload, so its rows lack the item. `merge` must keep the version of
  // "a" because it differs from what was known when the pull began; otherwise this window would
  // count the item as never sent.
  answer([])
  await vi.advanceTimersByTimeAsync(0)
  const { items, seen } = here!.data.getState()
  expect(seen.get('a')).toEqual({ version: items[0]!.updatedAt })
})

test('a store that keeps its items on the device alone uses keys without a user id', async () => {
  const storage = createMemoryStore()
  const open = async () => {
    const forces = createDeviceStore(storage, {
      name: 'test.forces',
      read: (value) => value as { id: string },
      // These keys include none for deletions or seen versions, which only a sync needs.
      keys: () => ({ items: 'test.forces.v1', extras: { active: 'test.forces.active.v1' } }),
    })
    stops.push(forces.stop)
    forces.follow(ANON)
    await vi.advanceTimersByTimeAsync(0)
    return forces
  }
  const forces = await open()
  forces.change({ items: [{ id: 'a' }, { id: 'b' }], extras: { active: 'a' } })
  forces.remove(forces.get('a')!, { extras: { active: null } })
  await forces.saved()
  // The removed item leaves no trace: there is no record of its deletion, and setting the extra to
  // null leaves no text under its key.
  expect([...storage.texts]).toEqual([['test.forces.v1', '[{"id":"b"}]']])
  expect((await open()).data.getState()).toMatchObject({ items: [{ id: 'b' }] })
})

test('signed out, an item deleted in one window is not brought back by an earlier change from another', async () => {
  const storage = createMemoryStore()
  const open = async () => {
    const store = createDeviceStore(storage, ITEM_KINDS[1]!.kind)
    stops.push(store.stop)
    store.follow(ANON)
    await vi.advanceTimersByTimeAsync(0)
    return store
  }
  const [one, other] = [await open(), await open()]
  one.change({ items: [ITEM_KINDS[1]!.make({ id: 'a' })] })
  // The first window reports the new item twice: at once, and again when the item is stored. Delete the item between
  // these messages.
  other.remove(other.get('a')!)
  await vi.advanceTimersByTimeAsync(100)
  expect([one, other].map((store) => store.data.getState().items)).toEqual([[], []])
  // The stored text has to be checked as well, since a late save by the first window could put the
  // item back there and the next start would load it.
  expect(storage.texts.get('test.notes.v1:anon')).toBe('[]')
})
