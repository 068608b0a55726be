import { createStore } from 'zustand/vanilla'
import { afterNextPaint } from '@/platform/afterNextPaint'
import { createSignal } from '@/platform/signal'
import { createTextQueue } from '@/platform/textQueue'
import type { TextStore } from '@/platform/textStore'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import { reportDamagedData } from './damage'
import { extraTextNames, type ItemKind } from './itemKind'
import { changesAsRows, mergeItems, withoutOldRows } from './merge'
import { addPending, deletionOf, dropPending, serializePending } from './pendingDeletes'
import type { PendingDelete, PulledRow, SyncedItem } from './records'
import { readSavedItems, serializeItems, sideKey } from './savedItems'
import { type SeenVersion, serializeSeenVersions, withSeenVersions } from './seen'
import { ANON, accountMayHaveAdoptedItems, answerAnon, declinedIds, storeDeclined } from './signedOut'
import { editTimeLaterThan, onForeground } from './times'
import {
  emptyUserItemData,
  newTemporaryKey,
  readUserItemData,
  temporaryExtraTextsKey,
  type UserItemData,
  withSignedOutExtraTexts,
  writesForSignedOutItems,
} from './userItemData'

export interface StoreData<T, Extra extends string> extends UserItemData<T, Extra> {
  /** Whose items these are: the previous user's until the current user's have been read. */
  identity: string | null
  loaded: boolean
  /** Which operation of the device's storage fails: reading the items, or saving them. */
  trouble: 'unread' | 'unsaved' | null
}

export type StoreEvent<T> =
  /** A user's items have been loaded, or couldn't be read. */
  | { type: 'opened' }
  /** The player has deleted an item of an account. */
  | { type: 'deleted'; identity: string; entry: PendingDelete }
  /** Changes made elsewhere have replaced or removed these items. */
  | { type: 'overtaken'; items: T[] }

interface WindowMessage<T> {
  /** Name of the store's kind of item; stores of other kinds ignore the message. */
  store: string
  identity: string | null
  changed: T[]
  deleted: PendingDelete[]
  /** Items that this browser window no longer has, whether the player or a sync has removed them. */
  gone?: PendingDelete[]
  /** Ids of pending deletions that a sync has settled: they were carried out, or a newer version has won. */
  settled?: string[]
  /** What this window has just learned about the versions in the cloud. */
  seen: [id: string, SeenVersion][]
  /** When the message was sent. */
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
  const empty = emptyUserItemData<T, Extra>(kind.keys(ANON))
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
   * Set until the stored items have been read. Items made before that are saved under this key, so that stored items
   * are never overwritten unread.
   */
  let unreadKey: string | null = null

  const get = (id: string) => data.getState().items.find((item) => item.id === id)

  // ---- Changes ----

  function change(next: Partial<UserItemData<T, Extra>>, heard = false, put = queue.put): void {
    const before = data.getState()
    data.setState(next)
    const now = data.getState()
    if ((now.items !== before.items || now.seen !== before.seen) && !heard) tell(before, now)
    save(before, now, put)
  }

  function save(before: Data, { identity, items, pending, seen, extras }: Data, put: typeof queue.put) {
    if (!identity) return
    const keys = kind.keys(identity)
    if (items !== before.items) put(unreadKey ?? keys.items, () => serializeItems(items))
    if (unreadKey) {
      if (extras !== before.extras) put(temporaryExtraTextsKey(unreadKey), JSON.stringify(extras))
      readAgain()
      return
    }
    if (pending !== before.pending && keys.deleted && identity !== ANON)
      put(keys.deleted, serializePending(pending))
    if (seen !== before.seen && keys.seen) put(keys.seen, () => serializeSeenVersions(seen))
    for (const name of extraTextNames(keys)) {
      if (extras[name] !== before.extras[name]) put(keys.extras[name], extras[name])
    }
  }

  /** Replaces an item with the result of `next`; `time` is later than the edit time of the current version. */
  function replace(id: string, next: (item: T, time: string) => T): void {
    const before = get(id)
    const after = before && next(before, editTimeLaterThan(before.updatedAt))
    if (!after || after === before) return
    change({ items: data.getState().items.map((item) => (item === before ? after : item)) })
  }

  /** Deletes an item, and makes the changes in `along` at the same time. */
  function remove(item: T, along: Partial<UserItemData<T, Extra>> = {}): void {
    const { identity, items, pending } = data.getState()
    const left = items.filter((other) => other !== item)
    const entry = deletionOf(item)
    // Record the deletion even if the player is signed out: another window may still report an earlier change of the
    // item.
    change({ ...along, items: left, pending: addPending(pending, entry) })
    if (identity && identity !== ANON) emit({ type: 'deleted', identity, entry })
  }

  /**
   * The items, merged with changes from other devices and windows. Of two versions with the same time, this window's
   * wins, except for items in `lost`.
   */
  function merged(rows: readonly PulledRow[], lost?: readonly T[]): T[] {
    const before = data.getState()
    const items = mergeItems(kind, { ...before, lost }, rows)
    const kept = new Set(items)
    const overtaken = before.items.filter((item) => !kept.has(item))
    if (overtaken.length) emit({ type: 'overtaken', items: overtaken })
    return items
  }

  // ---- Other windows ----

  /**
   * Tells the other windows what has changed. Each window saves all items, so it has to merge the others' changes, like
   * those of other devices.
   */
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
    // Repeat the message once the change is stored: a window that opens in between has neither received the message nor
    // read the change.
    afterNextPaint(() => void queue.flush().then(() => tellOtherWindows(message)))
  }

  const endWindows = onOtherWindow((message) => {
    const { store, identity, changed, deleted, gone = [], settled = [], seen } = message as WindowMessage<T>
    if (store !== kind.name) return
    const { identity: own, items: here, seen: known } = data.getState()
    if (identity !== own) {
      // The items that are being read may not include this change yet, so read them again.
      if (identity && identity === wanted) void load(identity)
      return
    }
    const { at } = message as WindowMessage<T>
    const put = accountMayHaveAdoptedItems(identity, at) ? queue.renew : queue.put
    if (settled.length) change({ pending: dropPending(data.getState().pending, settled) }, true, put)
    const rows = [
      ...withoutOldRows(changesAsRows(changed), known),
      ...changesAsRows([], [...gone, ...deleted]),
    ]
    // Of two versions with the same time, the other window's wins.
    const items = merged(rows, here)
    change(
      {
        items,
        pending: deleted.reduce(addPending, data.getState().pending),
        seen: withSeenVersions(known, seen),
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
      const { shelf, changes, damaged } = await readUserItemData(kind, identity, {
        storage,
        queue,
        meanwhile,
      })
      if (own !== loads) return
      // Load again if the previous user's items have changed in the meantime: the account may be taking over items made
      // while signed out.
      if (!same && data.getState().items !== before.items) return load(identity)
      unreadKey = null
      if (damaged) reportDamagedData()
      for (const [key, text] of changes) queue.put(key, text)
      const adopted = shelf.adopted || (same ? before.adopted : 0)
      const setApart = same ? before.setApart : []
      data.setState({ ...shelf, adopted, setApart, identity, loaded: true, trouble: null })
    } catch (error) {
      console.warn(`Failed to load ${kind.name}`, error)
      if (own !== loads || (same && before.loaded)) return
      if (!same) {
        unreadKey = newTemporaryKey(kind.name, identity)
        data.setState({ ...empty, identity })
      }
      data.setState({ loaded: true, trouble: 'unread' })
    }
    emit({ type: 'opened' })
  }

  function readAgain() {
    const { identity } = data.getState()
    // Do nothing while another user's items are being loaded.
    if (unreadKey && identity && identity === wanted) void load(identity)
  }
  const endForeground = onForeground(readAgain)

  /** Moves the items made while signed out into the account, or leaves them where they are for good. */
  async function answerOffer(yes: boolean): Promise<void> {
    const { identity } = data.getState()
    const declinedKey = identity && identity !== ANON && kind.keys(identity).declined
    if (!declinedKey) return
    change({ offer: null })
    try {
      const anonKeys = kind.keys(ANON)
      const names = extraTextNames(anonKeys)
      const [anonText = null, declinedText, ...anonExtras] = await queue.read([
        anonKeys.items,
        declinedKey,
        ...names.map((name) => anonKeys.extras[name]),
      ])
      const anon = readSavedItems(anonText, kind.read)
      const aside = anon.needsSideCopy && (await sideKey(storage, anonKeys.items))
      if (data.getState().identity !== identity) return
      const { take, stay, declined } = answerAnon(yes, anon.items, declinedIds(declinedText))
      queue.put(declinedKey, storeDeclined(declined))
      if (!yes) return
      // Store the account's and the signed-out user's items together, so that a moved item is never missing from both.
      // If both have an item, its newer version wins.
      const extras = withSignedOutExtraTexts(
        kind,
        data.getState().extras,
        stay,
        (name) => anonExtras[names.indexOf(name)],
      )
      change({ items: merged(changesAsRows(take)), extras })
      if (aside) queue.put(aside, anonText)
      for (const [key, text] of writesForSignedOutItems(anonKeys, stay)) queue.put(key, text)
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
    /** Texts waiting to be written to the device. Those added during one event are stored together or not at all. */
    queue,
    /** Switches to this user's items. */
    follow(identity: string | null): void {
      if (!identity || identity === wanted) return
      wanted = identity
      const { identity: owner, items, extras } = data.getState()
      if (!owner) {
        unreadKey = newTemporaryKey(kind.name, identity)
        if (items.length) queue.put(unreadKey, serializeItems(items))
        if (extras !== empty.extras) queue.put(temporaryExtraTextsKey(unreadKey), JSON.stringify(extras))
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
