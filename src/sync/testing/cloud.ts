import type { PulledRow, SyncedItem } from '../records'
import type { ItemCloud } from '../syncedStore'
import { instant } from '../times'

/** The rows of one account, with the rules of the service: nothing older takes the place of something newer. */
export function createCloud<T extends SyncedItem>() {
  const rows = new Map<string, PulledRow>()
  const isNewer = (id: string, at: string | undefined) => !(instant(rows.get(id)?.updated_at) > instant(at))
  return {
    rows,
    pull: async () => structuredClone([...rows.values()]),
    version: async (_, id) => rows.get(id)?.updated_at ?? null,
    async push(_, items, seen) {
      const landed: string[] = []
      for (const item of items) {
        const { id, updatedAt = '' } = item
        const known = seen?.get(id)?.version
        if (known && (!rows.has(id) || !isNewer(id, known))) continue
        if (isNewer(id, updatedAt)) rows.set(id, { id, data: item, updated_at: updatedAt, deleted: false })
        landed.push(id)
      }
      return { landed, settled: landed.length === items.length }
    },
    async softDelete(_, { id, at, from }, upTo = from) {
      if (!rows.has(id) || !isNewer(id, at) || (upTo && !isNewer(id, upTo))) return false
      rows.set(id, { id, data: { from }, updated_at: at, deleted: true })
      return true
    },
    keepRefused() {},
  } satisfies ItemCloud<T> & { rows: typeof rows }
}

/** How a device reaches the cloud. One that doesn't hear is heard there, but gets no answer. */
export interface Link {
  online: boolean
  hears: boolean
  /** What each way takes. */
  ms?: number
}

export function reachedOver<T>(cloud: ItemCloud<T>, link: Link): ItemCloud<T> {
  const onItsWay = () => link.ms && new Promise((arrive) => setTimeout(arrive, link.ms))
  const call = async <A>(request: () => Promise<A>, failed: A): Promise<A> => {
    if (!link.online) return failed
    await onItsWay()
    const answer = await request()
    await onItsWay()
    return link.hears ? answer : failed
  }
  return {
    pull: (...args) => call(() => cloud.pull(...args), null),
    version: (...args) => call(() => cloud.version(...args), null),
    push: (...args) => call(() => cloud.push(...args), { landed: [], settled: false }),
    softDelete: (...args) => call(() => cloud.softDelete(...args), false),
    keepRefused: cloud.keepRefused,
  }
}
