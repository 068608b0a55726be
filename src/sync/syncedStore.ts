import { createSignal } from '@/platform/signal'
import type { TextStore } from '@/platform/textStore'
import { createDeviceStore, type DeviceStore } from './deviceStore'
import { noteHeld } from './held'
import type { ItemKind } from './itemKind'
import { onLastChanges } from './lastChanges'
import { outdatedIn, withoutOld } from './merge'
import { dropPending, pendingToFlush } from './pendingDeletes'
import type { PendingDelete, PulledRow, SyncedItem } from './records'
import { lostVersions, seenIn, withHeld, withRests } from './rivals'
import {
  type HeldRow,
  heldRows,
  idOfVersion,
  isIdOfVersion,
  markOf,
  type Seen,
  type SeenVersion,
  sameTime,
  unsent,
  withSeen,
} from './seen'
import { ANON } from './signedOut'
import { createSyncRunner } from './syncRunner'

export interface PushAnswer {
  /** The ids of the items that the cloud took. */
  landed: string[]
  /** False when an answer is missing, or the cloud holds a version that the device has not seen. */
  settled: boolean
}

/** One kind of item in the cloud. Nothing here throws: what fails is answered as not done. */
export interface ItemCloud<T> {
  /** All rows of the user, or null when the cloud cannot be read. What is `held` need not be sent again. */
  pull(userId: string, held?: HeldRow): Promise<PulledRow[] | null>
  /** The time of the item's present version, or null when it is not known. */
  version(userId: string, id: string): Promise<string | null>
  /**
   * Sends items, each only over the version that the device has seen. Where they are refused, `accepted`, an item that
   * the cloud has taken before, shows whether that is for what they hold.
   */
  push(userId: string, items: readonly T[], seen?: Seen, accepted?: T): Promise<PushAnswer>
  /**
   * Marks the row deleted, unless it is newer than `upTo`: whether the deletion outweighs a version that this device
   * has not seen is for the next sync to tell. True when the cloud has done it.
   */
  softDelete(userId: string, entry: PendingDelete, upTo?: string): Promise<boolean>
  /** Nothing more is said of refused items that are no longer among these. */
  keepRefused(items: readonly T[]): void
}

/** What is to be sent once the cloud has been read. */
interface AfterPull {
  deletions: { entry: PendingDelete; upTo?: string }[]
  outdated: ReadonlySet<string>
}

/** Keeps a device's items and those of the cloud in step while their user is signed in. */
export function followCloud<T extends SyncedItem, Extra extends string>(
  device: DeviceStore<T, Extra>,
  kind: Pick<ItemKind<T, Extra>, 'read' | 'stampAside' | 'setApart' | 'isHeld' | 'withRest'>,
  cloud: ItemCloud<T>,
) {
  const { data } = device
  let user: string | null = null
  /** The newest push; it never fails. */
  let pushing: Promise<boolean> = Promise.resolve(true)
  const pulled = createSignal()
  /** What was known as the cloud was asked last. */
  let asked: Seen = new Map()

  const runner = createSyncRunner<PulledRow[], AfterPull>({
    pull(userId) {
      const { identity, items, seen } = data.getState()
      asked = seen
      return cloud.pull(userId, identity === userId && seen.size ? heldRows(items, seen) : undefined)
    },
    merge(_, rows) {
      const { pending, seen, setApart } = data.getState()
      const rivals = kind.setApart || kind.withRest ? lostVersions(kind, data.getState(), rows) : []
      const { items: merged, lost } = withHeld(kind, device.merged(withoutOld(rows, seen), rivals), rivals)
      const { tombstone, won, gone } = pendingToFlush(rows, pending, merged)
      // Another device may have kept it already, and its player may have deleted it there.
      const kept = lost
        .filter((item) => ![...merged, ...rows].some(({ id }) => isIdOfVersion(id, item)))
        .flatMap((item) => kind.setApart?.(item, idOfVersion(item)) ?? [])
      const items = withRests(kind, merged, lost)
      const known = seenIn(rows, seen)
      device.change({
        // The very same ones where nothing is new: else each pull would write all of them.
        items: kept.length ? [...kept, ...items] : items,
        pending: dropPending(pending, [...won, ...gone]),
        // Another window may have told of an item that the cloud has only had since.
        seen: withSeen(
          known,
          [...seen].filter(([id, version]) => version !== asked.get(id) && !known.has(id)),
        ),
        setApart: kept.length ? [...setApart, ...kept.map(({ name }) => name ?? '')] : setApart,
      })
      pulled.emit()
      const updatedAt = new Map(rows.map((row) => [row.id, row.updated_at]))
      return {
        deletions: tombstone.map((entry) => ({ entry, upTo: updatedAt.get(entry.id) })),
        outdated: outdatedIn(rows, items),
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

  /** One push at a time: an older version never overtakes a newer one. */
  function inTurn(send: () => boolean | Promise<boolean>): Promise<boolean> {
    pushing = pushing.then(send)
    return pushing
  }

  /** Whether an earlier version of what has changed was sent, and no answer has come. */
  function hasUnheard(): boolean {
    const { items, seen } = data.getState()
    return unsent(items, seen).some((item) => {
      const { sent } = seen.get(item.id) ?? {}
      return sent !== undefined && sent !== markOf(item)
    })
  }

  /** What went out before, here or from another window, may have arrived unheard: then the cloud has to be read first. */
  function pushChanges(userId: string): Promise<boolean> {
    return inTurn(() => !hasUnheard() && sendChanges(userId))
  }

  async function sendChanges(userId: string, outdated?: ReadonlySet<string>): Promise<boolean> {
    const { identity, items, seen } = data.getState()
    if (identity !== userId) return true
    const changed = unsent(items, seen, outdated)
    if (!changed.length) return true
    const see = (some: readonly T[], next: (item: T) => SeenVersion) => {
      const now = data.getState()
      if (now.identity !== userId) return
      const entries = some.map((item) => [item.id, next(item)] as const)
      device.change({ seen: withSeen(now.seen, entries) })
    }
    // Noted before it goes out: the app may be closed before the answer comes.
    see(changed, (item) => ({ ...seen.get(item.id), sent: markOf(item) }))
    const accepted = items.find((item) => seen.get(item.id)?.version === item.updatedAt)
    const answer = await cloud.push(userId, changed, seen, accepted)
    const landed = new Set(answer.landed)
    see(
      changed.filter(({ id }) => landed.has(id)),
      ({ updatedAt }) => ({ version: updatedAt ?? '' }),
    )
    // A refused item may have gone meanwhile, or its user.
    cloud.keepRefused(data.getState().items)
    return answer.settled
  }

  const endLastChanges = onLastChanges(async () => {
    const isSent = () => {
      const { identity, items, seen } = data.getState()
      return identity === ANON || !unsent(items, seen).length
    }
    const userId = user
    if (!isSent() && userId && runner.isSynced(userId)) await pushChanges(userId)
    return isSent()
  })

  function dropDeletion(userId: string, { id, at }: PendingDelete) {
    const { identity, pending, seen } = data.getState()
    // Before the first sync the row may still come back with a pull.
    if (identity !== userId || !runner.isSynced(userId)) return
    device.change({ pending: dropPending(pending, [id]), seen: withSeen(seen, [[id, { version: at }]]) })
  }

  async function sendDeletion(userId: string, entry: PendingDelete) {
    // Ahead of a new item's own push the deletion would find no row, and the item would come back.
    await pushing
    const version = data.getState().seen.get(entry.id)?.version
    if (version && (await cloud.softDelete(userId, entry, version))) dropDeletion(userId, entry)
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
    /** Hears each time that the items are as the cloud has them. */
    onPulled: pulled.on,
    /**
     * Makes a change of the app's own once this device has read what others have done by now. Before that it would make
     * a former version the newest one, and their edits would give way to it.
     */
    changeAfterPull(next: (items: T[]) => T[]): void {
      const own = user
      const change = () => device.change({ items: next(data.getState().items) })
      if (!own) {
        change()
        return
      }
      // During a pull, also one that changes nothing has to wait: else an earlier one that waits has the last word.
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
    /** Looks every few seconds whether another device has changed the item; returns the function that ends it. */
    watch: (id: string): (() => void) =>
      runner.watch(async (userId) => {
        const version = await cloud.version(userId, id)
        return version !== null && !sameTime(version, data.getState().seen.get(id)?.version)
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
  device.data.subscribe(({ items }) => noteHeld(kind.name, items.length ? 'account' : null))
  const link = followCloud(device, kind, cloud)
  return {
    ...device,
    /** Takes up the items of a user; `userId` is set while that user is signed in to the cloud. */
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
