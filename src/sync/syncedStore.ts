import type { TextStore } from '@/platform/textStore'
import { createDeviceStore, type DeviceStore } from './deviceStore'
import type { ItemKind } from './itemKind'
import { unsent, versionOf } from './merge'
import { dropPending, pendingToFlush } from './pendingDeletes'
import type { PendingDelete, PulledRow, SyncedItem } from './records'
import { createSyncRunner } from './syncRunner'

/** One kind of item in the cloud. Nothing here throws: what fails is answered as not done. */
export interface ItemCloud<T> {
  /** All rows of the user, or null when the cloud cannot be read. */
  pull(userId: string): Promise<PulledRow[] | null>
  /**
   * Sends items and answers the ids of those that the cloud took. Where they are refused, `accepted`, an item that
   * the cloud has taken before, shows whether that is for what they hold.
   */
  push(userId: string, items: readonly T[], accepted?: T): Promise<string[]>
  /**
   * Marks the row deleted, unless it is newer than `upTo`: whether the deletion outweighs a version that this device
   * has not seen is for the next sync to tell. True when the cloud has done it.
   */
  softDelete(userId: string, entry: PendingDelete, upTo?: string): Promise<boolean>
  /** Nothing more is said of refused items that are no longer among these. */
  keepRefused(items: readonly T[]): void
}

/** Keeps a device's items and those of the cloud in step while their user is signed in. */
export function followCloud<T extends SyncedItem, Extra extends string>(
  device: DeviceStore<T, Extra>,
  cloud: ItemCloud<T>,
) {
  const { data } = device
  let user: string | null = null
  /** The versions that the cloud was last seen to hold. */
  let seen = new Map<string, string | undefined>()
  /** The newest push; it never fails. */
  let pushing: Promise<string[]> = Promise.resolve([])

  const runner = createSyncRunner<PulledRow[], { entry: PendingDelete; upTo?: string }[]>({
    pull: cloud.pull,
    merge(_, rows) {
      const { items, pending } = data.getState()
      const { tombstone, won, gone } = pendingToFlush(rows, pending, items)
      seen = new Map(rows.map((row) => [row.id, versionOf(row)]))
      device.change({ items: device.merged(rows), pending: dropPending(pending, [...won, ...gone]) })
      const updatedAt = new Map(rows.map((row) => [row.id, row.updated_at]))
      return tombstone.map((entry) => ({ entry, upTo: updatedAt.get(entry.id) }))
    },
    async push(userId, deletions, current) {
      await pushChanges(userId)
      for (const { entry, upTo } of deletions) {
        if (!current()) return
        if (await cloud.softDelete(userId, entry, upTo)) dropDeletion(userId, entry.id)
      }
    },
    pushChanges,
  })

  async function pushChanges(userId: string): Promise<void> {
    const known = seen
    const { items } = data.getState()
    const changed = unsent(items, known)
    if (!changed.length) return
    const accepted = items.find((item) => known.get(item.id) === item.updatedAt)
    pushing = cloud.push(userId, changed, accepted)
    const landed = new Set(await pushing)
    for (const { id, updatedAt } of changed) if (landed.has(id)) known.set(id, updatedAt)
    // A refused item may have gone meanwhile, or its user.
    cloud.keepRefused(data.getState().items)
  }

  function dropDeletion(userId: string, id: string) {
    const { identity, pending } = data.getState()
    // Before the first sync the row may still come back with a pull.
    if (identity === userId && runner.isSynced(userId)) device.change({ pending: dropPending(pending, [id]) })
  }

  async function sendDeletion(userId: string, entry: PendingDelete) {
    // Ahead of a new item's own push the deletion would find no row, and the item would come back.
    await pushing
    if (await cloud.softDelete(userId, entry)) dropDeletion(userId, entry.id)
    // The cloud may hold a version that this device has not seen: reading it tells which of the two counts.
    else if (runner.isSynced(userId)) syncAnew()
  }

  const userToSync = () => {
    const { identity, loaded } = data.getState()
    return loaded && identity === user ? user : null
  }

  function syncAnew() {
    runner.setUser(null)
    runner.setUser(userToSync())
  }

  const endChanges = data.subscribe((now, before) => {
    if (now.items === before.items) return
    cloud.keepRefused(now.items)
    runner.changed()
  })
  const endEvents = device.on((event) => {
    if (event.type === 'opened') syncAnew()
    if (event.type === 'deleted' && event.identity === user) void sendDeletion(user, event.entry)
  })

  return {
    /** `userId` is set while that user is signed in to the cloud. */
    setUser(userId: string | null): void {
      user = userId
      runner.setUser(userToSync())
    },
    stop(): void {
      runner.stop()
      endChanges()
      endEvents()
    },
  }
}

/** One kind of item of the present user, in memory, on the device and in the cloud. */
export function createSyncedStore<T extends SyncedItem, Extra extends string>(
  storage: TextStore,
  kind: ItemKind<T, Extra>,
  cloud: ItemCloud<T>,
) {
  const device = createDeviceStore(storage, kind)
  const link = followCloud(device, cloud)
  return {
    ...device,
    /** Takes up the items of a user; `userId` is set while that user is signed in to the cloud. */
    follow(identity: string | null, userId: string | null): void {
      device.follow(identity)
      link.setUser(userId)
    },
    stop(): void {
      link.stop()
      device.stop()
    },
  }
}
