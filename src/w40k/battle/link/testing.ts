import type { createChannels } from '@/battle/testing/channels'
import { createMemoryStore } from '@/platform/testing/memoryStore'
import type { Roster } from '@/w40k/lists/records'
import { createBattleEngine } from '../engine/engine'
import type { BattleSession } from '../records'
import { createBattleStore } from '../store/battleStore'
import { createBattleLink } from './battleLink'
import { createLastWord } from './lastWord'

/** Phones at one table. For tests that run on false time. */

const rosterOf = (lists: readonly Roster[]) => (id: string) => lists.find((list) => list.id === id)

/** Hands the time on to whatever waits. */
export type Wait = (ms: number) => Promise<unknown>

export async function createPhone(
  channels: ReturnType<typeof createChannels>,
  lists: readonly Roster[],
  wait: Wait,
) {
  let held = lists
  const storage = createMemoryStore()
  const notices: string[] = []

  function start() {
    const client = channels.client()
    const store = createBattleStore(storage)
    store.follow('anon', null)
    const engine = createBattleEngine(store)
    const link = createBattleLink(store, engine, client, storage)
    const lastWord = createLastWord(store, client)
    engine.surround({
      getRoster: rosterOf(held),
      notify: (title, message) => void notices.push(`${title}: ${message}`),
    })
    const stop = () => {
      link.stop()
      lastWord.stop()
      engine.stop()
      store.stop()
    }
    return { client, store, engine, stop }
  }
  let running = start()
  await wait(10)

  return {
    storage,
    notices,
    get store() {
      return running.store
    },
    get client() {
      return running.client
    },
    get now() {
      return running.engine.data.getState()
    },
    get session(): BattleSession {
      return running.store.data.getState().session!
    },
    /** Lists are changed or deleted while they are played. */
    setLists(next: readonly Roster[]): void {
      held = next
      running.engine.surround({ getRoster: rosterOf(next) })
    },
    online: (online: boolean) => channels.connect(running.client, online),
    stop: () => running.stop(),
    async restart() {
      await running.store.saved()
      running.stop()
      running = start()
      await wait(10)
    },
  }
}
