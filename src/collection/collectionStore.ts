import { createStore } from 'zustand/vanilla'
import { afterNextPaint } from '@/platform/afterNextPaint'
import { createTextQueue } from '@/platform/textQueue'
import type { TextStore } from '@/platform/textStore'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
import { reportDamagedData } from '@/sync/damage'
import { recordDataLocation } from '@/sync/dataOnDevice'
import { onBeforeSignOut } from '@/sync/lastChanges'
import { sideKey } from '@/sync/savedItems'
import { ANON, accountMayHaveAdoptedItems, autoAdoptsSignedOutData } from '@/sync/signedOut'
import { createSyncRunner } from '@/sync/syncRunner'
import { editTimeLaterThan, onForeground } from '@/sync/times'
import { newTemporaryKey } from '@/sync/userItemData'
import { ownedModelCount } from './queries'
import { type Collection, type CollectionEntry, EMPTY_COLLECTION, entryFor } from './records'
import {
  mergeCollections,
  needsUpgrade,
  parseCollection,
  readCollection,
  serializeCollection,
} from './savedCollection'
import { splitSignedOutEntries, type TakenEntry, withoutTaken, withSignedOutModels } from './signedOut'

const NAME = 'quorvel.collection'
/** How many times to try a push, since another device may write first. */
const PUSH_TRIES = 3

const keyOf = (identity: string) => `${NAME}.v1:${identity}`
/** Storage key for a time. What was entered while signed out, up to that time, isn't offered to the account again. */
const declinedKeyOf = (identity: string) => `${NAME}.declined.v1:${identity}`
/** Key for the entries that the account has taken over from the signed-out collection, until they reach the cloud. */
const takenKeyOf = (identity: string) => `${NAME}.taken.v1:${identity}`

const takenText = (entries: readonly TakenEntry[]): string | null =>
  entries.length ? serializeCollection({ ...EMPTY_COLLECTION, entries: [...entries] }) : null

export interface CollectionData {
  /** The collection's owner: still the previous user until the current user's collection has been read. */
  identity: string | null
  collection: Collection
  loaded: boolean
  /** True if the collection could not be read from the device. */
  unread: boolean
  /** Number of models entered while signed out that the account can take over. */
  offer: number
}

/** A user's row in the cloud. */
export interface CloudRow {
  /** The stored data; undefined if there is no row yet. */
  data: unknown
  /** Identifies this version of the row. */
  version: string | null
}

export interface CollectionCloud {
  /** Reads the user's row. Null if the cloud can't be read, and only then. */
  pull(userId: string): Promise<CloudRow | null>
  /** The current version of the user's row; null if there is no row, or if it can't be read. */
  version(userId: string): Promise<string | null>
  /** Writes only if the row still has the version `over`. Returns the new version, or null if nothing was written. */
  push(userId: string, collection: Collection, over: string | null): Promise<string | null>
}

interface CloudState {
  userId: string
  version: string | null
  collection: Collection
}

interface WindowMessage {
  store: typeof NAME
  identity: string | null
  changed: CollectionEntry[]
  /** When this message to the other windows was sent. */
  at?: number
}

/**
 * Receives the current collection and the time to store in changed entries. Returning the same collection changes
 * nothing.
 */
export type CollectionEdit = (collection: Collection, updatedAt: string) => Collection

interface Sources {
  storage: TextStore
  cloud: CollectionCloud
  /** Brings a collection from an old version up to date. */
  upgrade: (collection: Collection) => Promise<Collection>
}

/**
 * Owns the present user's collection, and is its only writer. When two versions meet, whether from the cloud, another
 * window or a late read, they are merged entry by entry.
 */
export function createCollectionStore({ storage, cloud, upgrade }: Sources) {
  const data = createStore<CollectionData>(() => ({
    identity: null,
    collection: EMPTY_COLLECTION,
    loaded: false,
    unread: false,
    offer: 0,
  }))
  data.subscribe(({ collection }) => recordDataLocation(NAME, collection.entries.length ? 'account' : null))
  const queue = createTextQueue(storage)
  const current = async (collection: Collection) =>
    needsUpgrade(collection) ? upgrade(collection) : collection

  let wanted: string | null = null
  let loads = 0
  /**
   * Separate storage key for changes made before the stored collection could be read. Under the usual key, they would
   * overwrite it.
   */
  let lateKey: string | null = null
  /** Signed-out entries that the account has taken over, but that haven't reached the cloud yet. */
  let taken: readonly TakenEntry[] = []

  // ---- Changing the collection, and telling other windows ----

  function change(collection: Collection, heard = false, put = queue.put): void {
    const before = data.getState()
    if (collection === before.collection) return
    data.setState({ collection })
    const { identity } = before
    if (!identity) return
    if (!heard) tell(identity, before.collection, collection)
    put(lateKey ?? keyOf(identity), () => serializeCollection(collection))
    if (before.unread) readAgain()
    runner.changed()
  }

  function tell(identity: string, before: Collection, { entries }: Collection): void {
    const old = new Set(before.entries)
    const message: WindowMessage = {
      store: NAME,
      identity,
      changed: entries.filter((entry) => !old.has(entry)),
      at: Date.now(),
    }
    tellOtherWindows(message)
    // Send the message again once the change is stored: a window that opens in between has neither received the message
    // nor read the change.
    afterNextPaint(() => void queue.flush().then(() => tellOtherWindows(message)))
  }

  const endWindows = onOtherWindow((message) => {
    const { store, identity, changed, at } = message as WindowMessage
    if (store !== NAME) return
    const { identity: own, collection } = data.getState()
    const theirs = readCollection({ entries: changed })
    const put = accountMayHaveAdoptedItems(identity, at) ? queue.renew : queue.put
    if (identity === own && theirs) change(mergeCollections(collection, theirs), true, put)
    // Another window has changed the collection while this one is reading it, so read it again.
    else if (identity && identity === wanted) void load(identity)
  })

  // ---- The device ----

  type Changes = [key: string, text: string | null][]

  interface Opened {
    collection: Collection
    changes: Changes
    offer: number
    taken: readonly TakenEntry[]
  }

  /** Reads what the device keeps for a user, and collects what has to be written back. */
  async function open(identity: string): Promise<Opened> {
    const stored = await storage.keys(`${NAME}.late.v1.`)
    const late = [...new Set(lateKey ? [...stored, lateKey] : stored)]
    const keys = [keyOf(identity), keyOf(ANON), declinedKeyOf(identity), takenKeyOf(identity), ...late]
    const texts = await queue.read(keys)
    const textAt = new Map(keys.map((key, at) => [key, texts[at] || null]))

    /** The stored collection, merged with what was added while it could not be read. */
    async function collectionOf(owner: string) {
      const changes: Changes = []
      const own = keyOf(owner)
      let collection = EMPTY_COLLECTION
      for (const key of [own, ...late.filter((other) => other.endsWith(`:${owner}`))]) {
        const text = textAt.get(key) ?? null
        const { collection: found, isWhole } = parseCollection(text)
        if (!isWhole) {
          reportDamagedData()
          changes.push([await sideKey(storage, key), text])
        }
        if (text && (!isWhole || key !== own)) changes.push([key, null])
        collection = mergeCollections(collection, await current(found))
      }
      if (changes.length) changes.push([own, serializeCollection(collection)])
      return { collection, changes }
    }

    const { collection, changes } = await collectionOf(identity)
    const taken = parseCollection(textAt.get(takenKeyOf(identity)) ?? null).collection.entries
    if (identity === ANON) return { collection, changes, offer: 0, taken }
    const anon = await collectionOf(ANON)
    changes.push(...anon.changes)
    const declined = textAt.get(declinedKeyOf(identity))
    const { all, news, rest } = joinedWith(collection, anon.collection, declined, taken)
    const offer = ownedModelCount(all) - ownedModelCount(collection)
    // If the account already has all models that were entered while signed out, decline them. Otherwise, they would be
    // offered once the player removes some.
    if (!offer && ownedModelCount(anon.collection))
      changes.push([declinedKeyOf(identity), anon.collection.updatedAt])
    // Don't merge if this would add no models, or if the player has to be asked first.
    if (!offer || !autoAdoptsSignedOutData(identity, ownedModelCount(collection)))
      return { collection, changes, offer, taken }
    changes.push([keyOf(ANON), rest], [keyOf(identity), serializeCollection(all)])
    changes.push([takenKeyOf(identity), takenText(news)])
    return { collection: all, changes, offer: 0, taken: news }
  }

  /**
   * Merges entries made while signed out into an account's collection. Returns the merged collection, the entries that
   * this adds or changes (`news`), and the text of the declined entries, which aren't merged (`rest`).
   */
  function joinedWith(
    collection: Collection,
    anon: Collection,
    declined: string | null | undefined,
    taken: readonly TakenEntry[],
  ) {
    const { open, left } = splitSignedOutEntries(anon, declined)
    const all = withSignedOutModels(collection, open, editTimeLaterThan(collection.updatedAt))
    const own = withoutTaken(collection, taken)
    const news = all.entries.filter((entry) => !collection.entries.includes(entry))
    return {
      all,
      news: news.map((entry): TakenEntry => ({ ...entry, replaced: entryFor(own, entry) })),
      rest: left.entries.length ? serializeCollection(left) : null,
    }
  }

  function keepTaken(identity: string, entries: readonly TakenEntry[]): void {
    if (!taken.length && !entries.length) return
    taken = entries
    queue.put(takenKeyOf(identity), takenText(entries))
  }

  /** Takes over the models entered while signed out, or declines them. */
  async function answerOffer(yes: boolean): Promise<void> {
    const { identity } = data.getState()
    data.setState({ offer: 0 })
    if (!identity || identity === ANON) return
    try {
      const [text = null, declined] = await queue.read([keyOf(ANON), declinedKeyOf(identity)])
      const anon = await current(parseCollection(text).collection)
      if (data.getState().identity !== identity) return
      if (!yes) return queue.put(declinedKeyOf(identity), anon.updatedAt)
      // These changes are written together, so that the models are always stored in at least one place.
      const { all, news, rest } = joinedWith(data.getState().collection, anon, declined, taken)
      change(all)
      keepTaken(identity, [...taken, ...news])
      queue.put(keyOf(ANON), rest)
    } catch (error) {
      console.warn('Failed to answer the offer of the collection made signed out', error)
    }
  }

  async function load(identity: string): Promise<void> {
    const own = ++loads
    const before = data.getState()
    const isSame = before.identity === identity
    try {
      const { collection, changes, offer, taken: adopted } = await open(identity)
      if (own !== loads) return
      // Read again: the collection was edited in the meantime, and the edit may not have been read.
      if (data.getState().collection !== before.collection) return load(identity)
      lateKey = null
      taken = adopted
      for (const [key, text] of changes) queue.put(key, text)
      data.setState({ identity, collection, loaded: true, unread: false, offer })
    } catch (error) {
      console.warn('Failed to load the collection', error)
      if (own !== loads || (isSame && before.loaded)) return
      if (!isSame) {
        lateKey = newTemporaryKey(NAME, identity)
        data.setState({ identity, collection: EMPTY_COLLECTION, offer: 0 })
      }
      data.setState({ loaded: true, unread: true })
    }
    followCloud()
  }

  function readAgain(): void {
    const { identity, unread } = data.getState()
    if (unread && identity && identity === wanted) void load(identity)
  }
  const endForeground = onForeground(readAgain)

  // ---- The cloud ----

  let user: string | null = null
  /** The last known state of the user's row. */
  let row: CloudState | undefined
  /** One push at a time: a second one would fail, since the first has changed the version. */
  let pushing: Promise<boolean> = Promise.resolve(true)

  function pushChanges(userId: string): Promise<boolean> {
    pushing = pushing.then(() => sendChanges(userId))
    return pushing
  }

  async function sendChanges(userId: string): Promise<boolean> {
    for (let tries = 0; tries < PUSH_TRIES; tries++) {
      const { identity, collection } = data.getState()
      const over = row
      if (identity !== userId || over?.userId !== userId) return true
      if (mergeCollections(over.collection, collection) === over.collection) return true
      const version = await cloud.push(userId, collection, over.version)
      if (row !== over) return version !== null
      if (version) {
        row = { userId, version, collection }
        if (data.getState().collection === collection) keepTaken(userId, [])
        return true
      }
      // Another device may have written first: merge its version, then try again.
      const pulled = await pull(userId)
      if (!pulled || row !== over) return false
      merge(pulled)
    }
    return false
  }

  async function pull(userId: string): Promise<CloudState | null> {
    const found = await cloud.pull(userId)
    // Don't treat a row that can't be read as an empty collection.
    const stored = found?.version === null ? EMPTY_COLLECTION : readCollection(found?.data)
    return found && stored ? { userId, version: found.version, collection: await current(stored) } : null
  }

  function merge(pulled: CloudState): void {
    row = pulled
    const { identity, collection } = data.getState()
    if (identity !== pulled.userId) return
    const own = withoutTaken(collection, taken)
    const all = mergeCollections(own, pulled.collection)
    if (own === collection) change(all)
    else {
      // The taken entries were counted while signed out, without seeing the account's counts. So the greater count
      // wins, not the newer one.
      const entries = collection.entries.filter((entry) => !own.entries.includes(entry))
      change(withSignedOutModels(all, { ...all, entries }, editTimeLaterThan(all.updatedAt)))
    }
    keepTaken(identity, [])
  }

  const runner = createSyncRunner<CloudState, void>({
    pull,
    merge: (_, pulled) => merge(pulled),
    push: pushChanges,
    pushChanges,
  })

  const endLastChanges = onBeforeSignOut(async () => !row || pushChanges(row.userId))

  function followCloud(): void {
    const { identity, loaded } = data.getState()
    runner.setUser(null)
    runner.setUser(loaded && identity === user ? user : null)
  }

  return {
    data,
    answerOffer,
    edit(next: CollectionEdit): void {
      const { collection } = data.getState()
      change(next(collection, editTimeLaterThan(collection.updatedAt)))
    },
    /** Switches to the collection of a user; `userId` is set while that user is signed in to the cloud. */
    follow(identity: string | null, userId: string | null): void {
      user = userId
      if (identity && identity !== wanted) {
        wanted = identity
        const { identity: owner, collection } = data.getState()
        if (!owner) {
          lateKey = newTemporaryKey(NAME, identity)
          if (collection.entries.length) queue.put(lateKey, serializeCollection(collection))
          data.setState({ identity })
        }
        data.setState({ loaded: false })
        void load(identity)
      }
      followCloud()
    },
    /** Makes changes from other devices arrive within seconds, until the returned function is called. */
    watch: (): (() => void) =>
      runner.watch(async (userId) => {
        const version = await cloud.version(userId)
        return version !== null && version !== row?.version
      }),
    /** Resolves when all changes so far are on the device. */
    saved: queue.flush,
    stop(): void {
      runner.stop()
      endLastChanges()
      endForeground()
      endWindows()
    },
  }
}

export type CollectionStore = ReturnType<typeof createCollectionStore>
