import { expect, vi } from 'vitest'
import type {
  createSkirmishGameStore,
  ShelfItem,
  SkirmishGameBattle,
  SkirmishGameStore,
  SkirmishGameStoreConfig,
} from '@/lists/skirmishGameStore'
import { createMemoryStore } from '@/platform/testing/memoryStore'

/** How long a player takes to switch to the other window. By then, it has received every change. */
const A_MOMENT_MS = 100

/**
 * Simulates a device with up to two windows of the app. `shelves` has a separately loaded `createSkirmishGameStore` for
 * each window: see `inTwoWindows`.
 */
export function createDevice<I extends ShelfItem, B extends SkirmishGameBattle>(
  form: SkirmishGameStoreConfig<I, B>,
  shelves: readonly (typeof createSkirmishGameStore)[],
) {
  let storage = createMemoryStore()
  const windows: (SkirmishGameStore<I, B> | undefined)[] = []
  let front = 0

  function open(window: number): void {
    const shelf = shelves[window]!(storage, form)
    shelf.follow('anon', null)
    windows[window] = shelf
  }
  function close(window: number): void {
    windows[window]?.stop()
    windows[window] = undefined
  }

  const device = {
    /** The store of lists and battles in the window that is in front. */
    get shelf() {
      return windows[front]!
    },
    /** The items and the battle, as a text to compare. */
    held(): string {
      const { items, battle } = device.shelf.view()
      return JSON.stringify([items, battle])
    },
    async settle(): Promise<void> {
      await vi.advanceTimersByTimeAsync(A_MOMENT_MS)
    },
    hasOther: () => windows[1 - front] !== undefined,
    openOther: () => open(1 - front),
    closeOther: () => close(1 - front),
    /** Switches to the other window, and checks that it shows the same. */
    async change(): Promise<void> {
      await device.settle()
      const before = device.held()
      front = 1 - front
      if (!windows[front]) open(front)
      await device.settle()
      expect(device.held()).toBe(before)
    },
    /** Kills the app at this moment, and starts it again. */
    async restart(): Promise<void> {
      const time = Date.now()
      vi.clearAllTimers()
      vi.setSystemTime(time)
      device.close()
      storage = createMemoryStore(Object.fromEntries(storage.texts))
      open(front)
      await device.settle()
    },
    close(): void {
      for (const window of [0, 1]) close(window)
    },
  }
  open(front)
  return device
}
