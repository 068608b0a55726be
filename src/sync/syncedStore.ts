import { createSignal } from '@/platform/signal'
import type { TextStore } from '@/platform/textStore'
import {
  lostVersions,
  preferProtectedVersions,
  seenVersionsFromRows,
  withPartsOfLostVersions,
} from './conflicts'
import { recordDataLocation } from './dataOnDevice'
import { createDeviceStore, type DeviceStore } from './deviceStore'
import type { ItemKind } from './itemKind'
import { onBeforeSignOut } from './lastChanges'
import { outdatedInCloud, withoutOldRows } from './merge'
import { dropPending, pendingToFlush } from './pendingDeletes'
import type { PendingDelete, PulledRow, SyncedItem } from './records'
import {
  conflictCopyId,
  createLocalRowFinder,
  fingerprintOf,
  isConflictCopyId,
  isSameTime,
  type LocalRowFinder,
  type SeenVersion,
  type SeenVersions,
  unsentItems,
  withSeenVersions,
} from './seen'
import { ANON } from './signedOut'
import { createSyncRunner } from './syncRunner'

export interface PushAnswer {
  /** Ids of the items that the cloud has accepted. */
  landed: string[]
  /** False if an answer is missing, or if the cloud holds a version that this device hasn't seen. */
  settled: boolean
}

/** One kind of item in the cloud. No method throws: a failure is reported in the result. */
export interface ItemCloud<T> {
  /** All rows of the user, or null if the cloud can't be read. Rows that `held` provides needn't be downloaded. */
  pull(userId: string, held?: LocalRowFinder): Promise<PulledRow[] | null>
  /** The time of the item's present version, or null when it is not known. */
  version(userId: string, id: string): Promise<string | null>
  /**
   * Uploads items, but overwrites no version newer than `seen`. If all are refused, resends one that was `accepted`
   * before, to find out whether the items are at fault.
   */
  push(userId: string, items: readonly T[], seen?: SeenVersions, accepted?: T): Promise<PushAnswer>
  /** Marks the item's row as deleted, unless the row is newer than `upTo`. Resolves to whether it was marked. */
  softDelete(userId: string, entry: PendingDelete, upTo?: string): Promise<boolean>
  /** Of the items that the cloud has refused, remembers only those still in `items`. */
  keepRefused(items: readonly T[]): void
}

/**
 * What to send after a pull: deletions, and the ids of items of which the cloud has an older version than this device.
 */
interface AfterPull {
  deletions: { entry: PendingDelete; upTo?: string }[]
  outdated: ReadonlySet<string>
}

/** Keeps the device's items in sync with the cloud while their user is signed in. */
export function followCloud<T extends SyncedItem, Extra extends string>(
  device: DeviceStore<T, Extra>,
  kind: Pick<ItemKind<T, Extra>, 'read' | 'stampAside' | 'setApart' | 'isHeld' | 'withRest'>,
  cloud: ItemCloud<T>,
) {
  const { data } = device
  let user: string | null = null
  /** The latest push; it never rejects. */
  let pushing: Promise<boolean> = Promise.resolve(true)
  const pulled = createSignal()
  /** The versions known to be in the cloud when the last pull began. */
  let asked: SeenVersions = new Map()

  const runner = createSyncRunner<PulledRow[], AfterPull>({
    pull(userId) {
      const { identity, items, seen } = data.getState()
      asked = seen
      return cloud.pull(
        userId,
        identity === userId && seen.size ? createLocalRowFinder(items, seen) : undefined,
      )
    },
    merge(_, rows) {
      const { pending, seen, setApart } = data.getState()
      const rivals = kind.setApart || kind.withRest ? lostVersions(kind, data.getState(), rows) : []
      const { items: merged, lost } = preferProtectedVersions(
        kind,
        device.merged(withoutOldRows(rows, seen), rivals),
        rivals,
      )
      const { tombstone, won, gone } = pendingToFlush(rows, pending, merged)
      // Leave out versions that another device has already saved as a copy: the player may have deleted that copy
      // there.
      const kept = lost
        .filter((item) => ![...merged, ...rows].some(({ id }) => isConflictCopyId(id, item)))
        .flatMap((item) => kind.setApart?.(item, conflictCopyId(item)) ?? [])
      const items = withPartsOfLostVersions(kind, merged, lost)
      const known = seenVersionsFromRows(rows, seen)
      device.change({
        // Pass on the same array if nothing is new; otherwise each pull would write all items.
        items: kept.length ? [...kept, ...items] : items,
        pending: dropPending(pending, [...won, ...gone]),
        // Keep the versions that another window has uploaded during the pull, since `rows` may lack them.
        seen: withSeenVersions(
          known,
          [...seen].filter(([id, version]) => version !== asked.get(id) && !known.has(id)),
        ),
        setApart: kept.length ? [...setApart, ...kept.map(({ name }) => name ?? '')] : setApart,
      })
      pulled.emit()
      const updatedAt = new Map(rows.map((row) => [row.id, row.updated_at]))
      return {
        deletions: tombstone.map((entry) => ({ entry, upTo: updatedAt.get(entry.id) })),
        outdated: outdatedInCloud(rows, items),
      }
    },
    async push(userId, { deletions, outdated }, current) {
      let settled = await inTurn(() => sendChanges(userId, outdated))
      for (const { entry, upTo } of deletions) {
        if (!current()) return false
        if (await cloud.softDelete(userId, entry, upTo)) dropDeletion(userId, entry)
        else settled = false
      }
      return settled
    },
    pushChanges,
  })

  /** Sends one push at a time, so that an older version never overtakes a newer one. */
  function inTurn(send: () => boolean | Promise<boolean>): Promise<boolean> {
    pushing = pushing.then(send)
    return pushing
  }

  /** Whether an earlier version of a changed item was sent and hasn't been answered. */
  function hasUnheard(): boolean {
    const { items, seen } = data.getState()
    return unsentItems(items, seen).some((item) => {
      const { sent } = seen.get(item.id) ?? {}
      return sent !== undefined && sent !== fingerprintOf(item)
    })
  }

  /**
   * Sends what has changed. If an earlier push, from here or another window, is unanswered, it may have arrived, so the
   * cloud has to be read first.
   */
  function pushChanges(userId: string): Promise<boolean> {
    return inTurn(() => !hasUnheard() && sendChanges(userId))
  }

  async function sendChanges(userId: string, outdated?: ReadonlySet<string>): Promise<boolean> {
    const { identity, items, seen } = data.getState()
    if (identity !== userId) return true
    const changed = unsentItems(items, seen, outdated)
    if (!changed.length) return true
    const see = (some: readonly T[], next: (item: T) => SeenVersion) => {
      const now = data.getState()
      if (now.identity !== userId) return
      const entries = some.map((item) => [item.id, next(item)] as const)
      device.change({ seen: withSeenVersions(now.seen, entries) })
    }
    // Recorded before sending, since the app may be closed before the answer arrives.
    see(changed, (item) => ({ ...seen.get(item.id), sent: fingerprintOf(item) }))
    const accepted = items.find((item) => seen.get(item.id)?.version === item.updatedAt)
    const answer = await cloud.push(userId, changed, seen, accepted)
    const landed = new Set(answer.landed)
    see(
      changed.filter(({ id }) => landed.has(id)),
      ({ updatedAt }) => ({ version: updatedAt ?? '' }),
    )
    // Forget refused items that have been deleted in the meantime, or whose user has signed out.
    cloud.keepRefused(data.getState().items)
    return answer.settled
  }

  const endLastChanges = onBeforeSignOut(async () => {
    const isSent = () => {
      const { identity, items, seen } = data.getState()
      return identity === ANON || !unsentItems(items, seen).length
    }
    const userId = user
    if (!isSent() && userId && runner.isSynced(userId)) await pushChanges(userId)
    return isSent()
  })

  function dropDeletion(userId: string, { id, at }: PendingDelete) {
    const { identity, pending, seen } = data.getState()
    // Keep the deletion until the first sync: a pull may still bring the row back.
    if (identity !== userId || !runner.isSynced(userId)) return
    device.change({
      pending: dropPending(pending, [id]),
      seen: withSeenVersions(seen, [[id, { version: at }]]),
    })
  }

  async function sendDeletion(userId: string, entry: PendingDelete) {
    // Wait for the latest push: a deletion that overtook a new item's own push would find no row, and the item would
    // come back.
    await pushing
    const version = data.getState().seen.get(entry.id)?.version
    if (version && (await cloud.softDelete(userId, entry, version))) dropDeletion(userId, entry)
    // Sync again, since the cloud may have a newer version. The sync then decides between that version and the
    // deletion.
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
    /** Subscribes to pulls: called each time the items have been merged with the cloud's. */
    onPulled: pulled.on,
    /**
     * Makes an automatic change, but only after reading the edits of other devices: otherwise, it would turn an old
     * version into the newest one, and those edits would lose to it.
     */
    changeAfterPull(next: (items: T[]) => T[]): void {
      const own = user
      const change = () => device.change({ items: next(data.getState().items) })
      if (!own) {
        change()
        return
      }
      // If a pull is running or due, wait for it. Otherwise start one, but only if `next` changes something.
      if (runner.isSynced(own)) {
        const { items } = data.getState()
        if (next(items) === items) return
        runner.again()
      }
      const end = pulled.on(() => {
        end()
        if (user === own) change()
      })
    },
    /** Checks every few seconds whether another device has changed the item; returns the function that stops this. */
    watch: (id: string): (() => void) =>
      runner.watch(async (userId) => {
        const version = await cloud.version(userId, id)
        return version !== null && !isSameTime(version, data.getState().seen.get(id)?.version)
      }),
    stop(): void {
      runner.stop()
      endLastChanges()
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
  device.data.subscribe(({ items }) => recordDataLocation(kind.name, items.length ? 'account' : null))
  const link = followCloud(device, kind, cloud)
  return {
    ...device,
    /** Switches to this user's items; `userId` is set while that user is signed in to the cloud. */
    follow(identity: string | null, userId: string | null): void {
      device.follow(identity)
      link.setUser(userId)
    },
    onPulled: link.onPulled,
    changeAfterPull: link.changeAfterPull,
    watch: link.watch,
    stop(): void {
      link.stop()
      device.stop()
    },
  }
}
