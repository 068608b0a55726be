import { createStore } from 'zustand/vanilla'
import { createSignal } from '@/platform/signal'
import { createTextQueue } from '@/platform/textQueue'
import type { TextStore } from '@/platform/textStore'
import { whenAnswered } from '@/platform/whenAnswered'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import { noteDamage } from './damage'
import { extraNames, type ItemKind } from './itemKind'
import { changeRows, mergeItems, withoutOld } from './merge'
import { addPending, deletionOf, dropPending, pendingText } from './pendingDeletes'
import type { PendingDelete, PulledRow, SyncedItem } from './records'
import { readSaved, savedText, sideKey } from './savedItems'
import { type SeenVersion, seenText, withSeen } from './seen'
import {
  emptyShelf,
  extrasTaken,
  lateExtrasKey,
  leftWithAnon,
  newLateKey,
  openShelf,
  type Shelf,
} from './shelf'
import { ANON, answerAnon, declinedIds, mayBeTaken, storeDeclined } from './signedOut'
import { onForeground, stampAfter } from './times'

export interface StoreData<T, Extra extends string> extends Shelf<T, Extra> {
  /** Whose items these are; the former user's until those of the present one are read. */
  identity: string | null
  loaded: boolean
  /** What the device's store refuses: to give the items, or to take them. */
  trouble: 'unread' | 'unsaved' | null
}

export type StoreEvent<T> =
  /** A user's items are there, or could not be read. */
  | { type: 'opened' }
  /** The player has deleted an item of an account. */
  | { type: 'deleted'; identity: string; entry: PendingDelete }
  /** What was done elsewhere has replaced or removed these. */
  | { type: 'overtaken'; items: T[] }

interface WindowMessage<T> {
  /** The name of the store's kind of item. */
  store: string
  identity: string | null
  changed: T[]
  deleted: PendingDelete[]
  /** What has left this window, with the time of its last version: a sync may have taken it away. */
  gone?: PendingDelete[]
  /** The ids of items whose deletion a sync has found done, or outweighed. */
  settled?: string[]
  /** What one window has learned of the cloud. */
  seen: [id: string, SeenVersion][]
  /** When it was told. */
  at?: number
}

export type DeviceStore<T extends SyncedItem, Extra extends string> = ReturnType<
  typeof createDeviceStore<T, Extra>
>

/** Owns one kind of item of the present user, and is its only writer, in memory and on the device. */
export function createDeviceStore<T extends SyncedItem, Extra extends string>(
  storage: TextStore,
  kind: ItemKind<T, Extra>,
) {
  type Data = StoreData<T, Extra>
  const empty = emptyShelf<T, Extra>(kind.keys(ANON))
  const data = createStore<Data>(() => ({ ...empty, identity: null, loaded: false, trouble: null }))
  const { on, emit } = createSignal<StoreEvent<T>>()
  const queue = createTextQueue(storage, (stored) => {
    const { trouble } = data.getState()
    if (trouble !== 'unread' && stored === (trouble !== null))
      data.setState({ trouble: stored ? null : 'unsaved' })
  })
  let wanted: string | null = null
  let loads = 0
  /**
   * Set until the stored items have been read. What is made meanwhile is kept under this key, since nothing may be
   * written over items that nobody has seen.
   */
  let unreadKey: string | null = null

  const get = (id: string) => data.getState().items.find((item) => item.id === id)

  // ---- Every change, and what follows from it ----

  function change(next: Partial<Shelf<T, Extra>>, heard = false, put = queue.put): void {
    const before = data.getState()
    data.setState(next)
    const now = data.getState()
    if ((now.items !== before.items || now.seen !== before.seen) && !heard) tell(before, now)
    save(before, now, put)
  }

  function save(before: Data, { identity, items, pending, seen, extras }: Data, put: typeof queue.put) {
    if (!identity) return
    const keys = kind.keys(identity)
    if (items !== before.items) put(unreadKey ?? keys.items, () => savedText(items))
    if (unreadKey) {
      if (extras !== before.extras) put(lateExtrasKey(unreadKey), JSON.stringify(extras))
      readAgain()
      return
    }
    if (pending !== before.pending && keys.deleted && identity !== ANON)
      put(keys.deleted, pendingText(pending))
    if (seen !== before.seen && keys.seen) put(keys.seen, () => seenText(seen))
    for (const name of extraNames(keys)) {
      if (extras[name] !== before.extras[name]) put(keys.extras[name], extras[name])
    }
  }

  /** Puts another version in an item's place; `time` is later than that of the present one. */
  function replace(id: string, next: (item: T, time: string) => T): void {
    const before = get(id)
    const after = before && next(before, stampAfter(before.updatedAt))
    if (!after || after === before) return
    change({ items: data.getState().items.map((item) => (item === before ? after : item)) })
  }

  /** Deletes an item, and makes the changes that go with it. */
  function remove(item: T, along: Partial<Shelf<T, Extra>> = {}): void {
    const { identity, items, pending } = data.getState()
    const left = items.filter((other) => other !== item)
    const entry = deletionOf(item)
    // Signed out, too: another window may still tell of a change that it made just before.
    change({ ...along, items: left, pending: addPending(pending, entry) })
    if (identity && identity !== ANON) emit({ type: 'deleted', identity, entry })
  }

  /** The items with what has been done elsewhere; the `lost` ones yield to it. */
  function merged(rows: readonly PulledRow[], lost?: readonly T[]): T[] {
    const before = data.getState()
    const items = mergeItems(kind, { ...before, lost }, rows)
    const kept = new Set(items)
    const overtaken = before.items.filter((item) => !kept.has(item))
    if (overtaken.length) emit({ type: 'overtaken', items: overtaken })
    return items
  }

  // ---- Other windows ----

  /** Each window writes all items, so each has to know what the others do: they are to it as other devices. */
  function tell(before: Data, { identity, items, pending, seen }: Data) {
    const old = new Set(before.items)
    const ids = new Set(items.map(({ id }) => id))
    const gone = before.items.filter(({ id }) => !ids.has(id))
    const message: WindowMessage<T> = {
      store: kind.name,
      identity,
      changed: items.filter((item) => !old.has(item)),
      deleted:
        identity === ANON ? gone.map(deletionOf) : pending.filter((entry) => !before.pending.includes(entry)),
      gone: gone.map(({ id, updatedAt = '' }) => ({ id, at: updatedAt, from: updatedAt })),
      settled: before.pending.flatMap(({ id }) => (pending.some((entry) => entry.id === id) ? [] : id)),
      seen: [...seen].filter(([id, version]) => before.seen.get(id) !== version),
      at: Date.now(),
    }
    tellOtherWindows(message)
    // Again once it is stored: a window that opens in between has neither heard nor read it.
    whenAnswered(() => void queue.flush().then(() => tellOtherWindows(message)))
  }

  const endWindows = onOtherWindow((message) => {
    const { store, identity, changed, deleted, gone = [], settled = [], seen } = message as WindowMessage<T>
    if (store !== kind.name) return
    const { identity: own, items: here, seen: known } = data.getState()
    if (identity !== own) {
      // The items that are being read may not have it yet.
      if (identity && identity === wanted) void load(identity)
      return
    }
    const { at } = message as WindowMessage<T>
    const put = mayBeTaken(identity, at) ? queue.renew : queue.put
    if (settled.length) change({ pending: dropPending(data.getState().pending, settled) }, true, put)
    const rows = [...withoutOld(changeRows(changed), known), ...changeRows([], [...gone, ...deleted])]
    // Of two versions of one time, the other window has told which one stays.
    const items = merged(rows, here)
    change(
      {
        items,
        pending: deleted.reduce(addPending, data.getState().pending),
        seen: withSeen(known, seen),
      },
      true,
      put,
    )
  })

  // ---- The device ----

  async function load(identity: string): Promise<void> {
    const own = ++loads
    const before = data.getState()
    const same = before.identity === identity
    try {
      const { pending } = same ? before : empty
      const meanwhile = unreadKey ? { key: unreadKey, pending } : undefined
      const { shelf, changes, damaged } = await openShelf(kind, identity, { storage, queue, meanwhile })
      if (own !== loads) return
      // The former user's items may have been read for adoption just before a last edit of them.
      if (!same && data.getState().items !== before.items) return load(identity)
      unreadKey = null
      if (damaged) noteDamage()
      for (const [key, text] of changes) queue.put(key, text)
      const adopted = shelf.adopted || (same ? before.adopted : 0)
      const setApart = same ? before.setApart : []
      data.setState({ ...shelf, adopted, setApart, identity, loaded: true, trouble: null })
    } catch (error) {
      console.warn(`Failed to load ${kind.name}`, error)
      if (own !== loads || (same && before.loaded)) return
      if (!same) {
        unreadKey = newLateKey(kind.name, identity)
        data.setState({ ...empty, identity })
      }
      data.setState({ loaded: true, trouble: 'unread' })
    }
    emit({ type: 'opened' })
  }

  function readAgain() {
    const { identity } = data.getState()
    // Another user's items may be on their way; they come first.
    if (unreadKey && identity && identity === wanted) void load(identity)
  }
  const endForeground = onForeground(readAgain)

  /** Takes the items made signed out into the account, or leaves them where they are for good. */
  async function answerOffer(yes: boolean): Promise<void> {
    const { identity } = data.getState()
    const declinedKey = identity && identity !== ANON && kind.keys(identity).declined
    if (!declinedKey) return
    change({ offer: null })
    try {
      const anonKeys = kind.keys(ANON)
      const names = extraNames(anonKeys)
      const [anonText = null, declinedText, ...anonExtras] = await queue.read([
        anonKeys.items,
        declinedKey,
        ...names.map((name) => anonKeys.extras[name]),
      ])
      const anon = readSaved(anonText, kind.read)
      const aside = anon.needsSideCopy && (await sideKey(storage, anonKeys.items))
      if (data.getState().identity !== identity) return
      const { take, stay, declined } = answerAnon(yes, anon.items, declinedIds(declinedText))
      queue.put(declinedKey, storeDeclined(declined))
      if (!yes) return
      // All of this is stored together: at no time are the items in neither place. The account may hold one of them
      // already: then the newer version counts.
      const extras = extrasTaken(
        kind,
        data.getState().extras,
        stay,
        (name) => anonExtras[names.indexOf(name)],
      )
      change({ items: merged(changeRows(take)), extras })
      if (aside) queue.put(aside, anonText)
      for (const [key, text] of leftWithAnon(anonKeys, stay)) queue.put(key, text)
    } catch (error) {
      console.warn(`Failed to answer the offer of ${kind.name} made signed out`, error)
    }
  }

  return {
    data,
    on,
    get,
    change,
    replace,
    remove,
    merged,
    answerOffer,
    /** For what has to be stored together with the items. */
    queue,
    /** Takes up the items of a user. */
    follow(identity: string | null): void {
      if (!identity || identity === wanted) return
      wanted = identity
      const { identity: owner, items, extras } = data.getState()
      if (!owner) {
        unreadKey = newLateKey(kind.name, identity)
        if (items.length) queue.put(unreadKey, savedText(items))
        if (extras !== empty.extras) queue.put(lateExtrasKey(unreadKey), JSON.stringify(extras))
        data.setState({ identity })
      }
      data.setState({ loaded: false })
      void load(identity)
    },
    /** Resolves when all changes so far are on the device. */
    saved: queue.flush,
    stop(): void {
      endForeground()
      endWindows()
    },
  }
}
