/*
 * Tests that a battle outlasts several windows and failed reads. A window is played by a store
 * over shared in-memory storage, and a restart by opening one more store. Messages between stores
 * arrive at once through a mocked channel, while storage is asynchronous, so the tests wait with
 * `saved()` or `vi.waitFor` before they rely on stored battles.
 */
import { expect, test, vi } from 'vitest'
import { createMemoryStore, type MemoryStore } from '@/platform/testing/memoryStore'
import { onOtherWindow } from '@/platform/windows'
import { createSkirmishGameStore, type ShelfItem, type SkirmishGameStoreConfig } from './skirmishGameStore'

vi.mock('@/backend/client', () => ({ backend: {} }))
vi.mock('@/platform/appState', () => ({ onAppActivity: () => () => {}, appActivity: () => 'active' }))
vi.mock('@/platform/windows', () => {
  // Created inside the factory because Vitest moves `vi.mock` above the imports. This one set
  // serves all tests here, so a store that isn't stopped would also hear the messages of later
  // tests.
  const windows = new Set<(message: unknown) => void>()
  return {
    tellOtherWindows(message: unknown) {
      // Calls the listeners synchronously, the sender's own included, so a change has reached the
      // other loaded stores when `editBattle` returns.
      for (const hear of windows) hear(message)
    },
    onOtherWindow(hear: (message: unknown) => void) {
      windows.add(hear)
      return () => windows.delete(hear)
    },
  }
})

interface Battle {
  gang: string
  points: number
  startedAt: string
}

/**
 * `gang` has to equal the id of an added item, since `view()` shows a battle as null when its gang
 * doesn't exist.
 */
const BATTLE: Battle = { gang: 'gang', points: 1, startedAt: '2026-01-01T00:00:00.000Z' }

const FORM: SkirmishGameStoreConfig<ShelfItem, Battle> = {
  system: 'necromunda',
  items: 'gangs',
  read: (value) => value as ShelfItem,
  readBattle: (value) => value as Battle,
  playedWith: ({ gang }) => gang,
}

test('two windows share one battle, and changes in either window are kept', async () => {
  const storage = createMemoryStore()
  const open = async () => {
    const shelf = createSkirmishGameStore(storage, FORM)
    shelf.follow('anon', null)
    await vi.waitFor(() => expect(shelf.view().loaded).toBe(true))
    return shelf
  }
  const first = await open()
  first.add({ id: 'gang', name: 'Rust Kin', createdAt: '', updatedAt: '' })
  first.setBattle(BATTLE)
  await first.saved()
  const second = await open()
  const score = (battle: Battle) => ({ ...battle, points: battle.points + 1 })
  first.editBattle(score)
  second.editBattle(score)
  // From 1, `first` makes 2 and sends it; `second` adds 1 to that, not to the 1 it loaded, and
  // sends 3 back.
  expect([first, second].map((shelf) => shelf.view().battle?.points)).toEqual([3, 3])
  await second.saved()
  const restarted = await open()
  expect(restarted.view().battle?.points).toBe(3)
  first.setBattle(null)
  // A null battle in a message means that there is none; an absent one would make `second` read
  // the storage instead.
  expect(second.view().battle).toBeNull()
  first.setBattle(BATTLE)
  first.remove('gang')
  expect(second.view()).toMatchObject({ items: [], battle: null })
  for (const shelf of [first, second, restarted]) shelf.stop()
})

test.each(['anon', 'ann'])(
  'a battle begun while the storage can’t be read is still there after a restart as user %s',
  async (user) => {
    const storage = createMemoryStore()
    storage.getMany = () => Promise.reject(new Error('unreadable'))
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const open = async (identity: string, storage: MemoryStore) => {
      const shelf = createSkirmishGameStore(storage, FORM)
      shelf.follow(identity, null)
      await vi.waitFor(() => expect(shelf.view().loaded).toBe(true))
      return shelf
    }
    const first = await open('anon', storage)
    first.add({ id: 'gang', name: 'Rust Kin', createdAt: '', updatedAt: '' })
    first.setBattle(BATTLE)
    await first.saved()
    first.stop()
    const device = createMemoryStore(Object.fromEntries(storage.texts))
    const restarted = await open(user, device)
    expect(restarted.view().battle?.points).toBe(1)
    await restarted.saved()
    restarted.stop()
    expect([...device.texts.keys()].filter((key) => key.includes('.late.'))).toEqual([])
  },
)

test('a window that opens while another one is storing a change to the battle shows that change, too', async () => {
  const storage = createMemoryStore()
  const open = (store: MemoryStore) => {
    const shelf = createSkirmishGameStore(store, FORM)
    shelf.follow('anon', null)
    return shelf
  }
  const first = open(storage)
  await vi.waitFor(() => expect(first.view().loaded).toBe(true))
  first.add({ id: 'gang', name: 'Rust Kin', createdAt: '', updatedAt: '' })
  first.setBattle(BATTLE)
  await first.saved()
  first.editBattle((battle) => ({ ...battle, points: 2 }))
  // The message with 2 points went out before this store was listening. If it loads the older 1,
  // the later message without a battle makes it read again.
  const second = open(storage)
  await vi.waitFor(() => expect(second.view().battle?.points).toBe(2))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const unreadable: MemoryStore = { ...storage, getMany: () => Promise.reject(new Error('unreadable')) }
  const third = open(unreadable)
  await vi.waitFor(() => expect(third.view().trouble).toBe('unread'))
  // Not awaited, so the next change arrives while this store is still loading. It then reads the
  // battle from storage, since loading would overwrite the one in the message.
  const fourth = open(storage)
  const heard = vi.fn()
  const deafen = onOtherWindow(heard)
  first.editBattle((battle) => ({ ...battle, points: 3 }))
  unreadable.getMany = storage.getMany
  // Wait for two messages: one contains the battle, and another one follows once it is stored.
  await vi.waitFor(() => expect(heard).toHaveBeenCalledTimes(2))
  deafen()
  third.setActive('gang')
  // `waiting` has to stay empty: if `third` took in the battle before its retry loaded it too, the
  // battle could appear twice.
  const shown = { trouble: null, loaded: true, battle: { points: 3 }, waiting: [] }
  for (const shelf of [third, fourth]) await vi.waitFor(() => expect(shelf.view()).toMatchObject(shown))
  for (const shelf of [first, second, third, fourth]) shelf.stop()
})
