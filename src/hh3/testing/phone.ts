import { vi } from 'vitest'
import type { createChannels } from '@/battle/testing/channels'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import { createHH3BattleStore, type HH3BattleStore } from '../battle/battleStore'
import { readHH3Session } from '../battle/readSession'
import type { HH3BattleSession } from '../battle/records'

export type Phone = ReturnType<typeof createPhone>

/** A phone with its own storage, which can be killed and opened again. For tests with fake timers. */
export function createPhone(
  channels: ReturnType<typeof createChannels>,
  name = 'A phone',
  storage = createMemoryStore(),
) {
  /** The records of ended battles, by their ids. */
  const records: Record<string, HH3BattleSession> = {}
  const refuse = vi.fn()
  /** Ids of the battles that the log has recorded. */
  const recorded = new Set<string>()
  const open = () => {
    const client = channels.client()
    const amend = (id: string, session: HH3BattleSession) => {
      records[id] = readHH3Session(session, true)!
    }
    const store = createHH3BattleStore(storage, client, amend, refuse, async (id) => recorded.has(id))
    store.open()
    return { client, store }
  }
  let running = open()
  return {
    name,
    storage,
    records,
    refuse,
    recorded,
    get store(): HH3BattleStore {
      return running.store
    },
    get state() {
      return running.store.data.getState()
    },
    get session() {
      return running.store.data.getState().session!
    },
    online: (online: boolean) => channels.connect(running.client, online),
    async restart() {
      await running.store.saved()
      running.store.stop()
      running = open()
      await vi.advanceTimersByTimeAsync(20)
    },
    stop: () => running.store.stop(),
  }
}
