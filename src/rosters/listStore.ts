import { createStore } from 'zustand/vanilla'
import {
  addPending,
  afterTombstone,
  answerAnon,
  declinedIds,
  dropPending,
  onForeground,
  type PendingDelete,
  type PulledRow,
  pendingToFlush,
  stampAfter,
  storeDeclined,
  unsent,
} from '@/backend/cloudSync'
import { createSyncRunner } from '@/backend/syncRunner'
import { createTextQueue } from '@/platform/textQueue'
import type { TextStore } from '@/platform/textStore'
import { editRefused, refusalReason, refuseHeld } from './editGuard'
import { genId, stampEdit } from './ids'
import type { Roster } from './records'
import * as rosterSync from './rosterSync'
import { readSavedShelf, savedText } from './savedLists'
import {
  ANON,
  EDITIONS,
  EMPTY_SHELF,
  lateKey,
  leftWithAnon,
  openShelf,
  pendingText,
  type Shelf,
  shelfKeys,
} from './shelf'
import { setLockedTx } from './transactions'
import { ListUndo } from './undo'

/** What the store needs of the cloud. */
export type ListCloud = Pick<
  typeof rosterSync,
  'pullRosters' | 'pushRosters' | 'softDeleteRoster' | 'keepRefused'
>

export interface ListData extends Shelf {
  /** Whose lists these are; the former user's until those of the present one are read. */
  identity: string | null
  loaded: boolean
}

/** A list's next version; `time` is later than that of the present one. */
export type ListChange = (roster: Roster, time: string) => Roster

export type ListStore = ReturnType<typeof createListStore>

/** Owns the lists of the present user, and is their only writer: in memory, on the device and in the cloud. */
export function createListStore(storage: TextStore, cloud: ListCloud = rosterSync) {
  const data = createStore<ListData>(() => ({ ...EMPTY_SHELF, identity: null, loaded: false }))
  const queue = createTextQueue(storage)
  const undo = new ListUndo()
  let wanted: string | null = null
  let user: string | null = null
  let loads = 0
  /**
   * Set until the stored lists have been read. What is made meanwhile is kept under this key, since nothing may be
   * written over lists that nobody has seen.
   */
  let unreadKey: string | null = null
  /** The versions that the cloud was last seen to hold. */
  let seen = new Map<string, string | undefined>()

  const get = (id: string) => data.getState().rosters.find((roster) => roster.id === id)

  // ---- Every change, and what follows from it ----

  function change(next: Partial<ListData>): void {
    const before = data.getState()
    data.setState(next)
    const now = data.getState()
    if (now.rosters !== before.rosters) {
      cloud.keepRefused(now.rosters)
      runner.changed()
    }
    save(before, now)
  }

  function save(before: ListData, { identity, rosters, pending, active }: ListData) {
    if (!identity) return
    const keys = shelfKeys(identity)
    if (rosters !== before.rosters) queue.put(unreadKey ?? keys.lists, () => savedText(rosters))
    if (unreadKey) {
      void load(identity)
      return
    }
    if (pending !== before.pending && identity !== ANON) queue.put(keys.deleted, pendingText(pending))
    for (const edition of EDITIONS) {
      if (active[edition] !== before.active[edition]) queue.put(keys.active[edition], active[edition])
    }
  }

  /** Puts another version in the list's place, whoever holds the list. */
  function replace(id: string, next: ListChange): void {
    const { rosters } = data.getState()
    const at = rosters.findIndex((roster) => roster.id === id)
    const before = rosters[at]
    const after = before && next(before, stampAfter(before.updatedAt))
    if (after && after !== before) change({ rosters: rosters.with(at, after) })
  }

  function refuse(roster: Roster, reason: 'submitted' | 'locked' | 'patrol') {
    const { id, name } = roster
    if (reason === 'submitted') refuseHeld(roster)
    else if (reason === 'patrol') editRefused({ name, kind: 'roster', reason })
    else editRefused({ name, kind: 'roster', reason, unlock: () => lock(id, false) })
  }

  function lock(id: string, locked: boolean): void {
    const roster = get(id)
    if (roster && !locked && refusalReason(roster, roster) === 'submitted') refuseHeld(roster)
    else replace(id, (before, time) => setLockedTx(before, locked, time))
  }

  /** Carries out an edit of the list's content, unless the list is held; false when it is. */
  function edit(id: string, next: ListChange): boolean {
    const before = get(id)
    if (!before) return true
    const time = stampAfter(before.updatedAt)
    const after = stampEdit(next(before, time), time)
    const reason = refusalReason(before, after)
    if (reason) {
      refuse(before, reason)
      return false
    }
    undo.record(before, after)
    replace(id, () => after)
    return true
  }

  /** Steps the list through its history. */
  function step(id: string, way: 'undo' | 'redo'): boolean {
    const before = get(id)
    if (!before) return false
    // Any change would do: only a lock or an event can stand against this one.
    const reason = refusalReason(before, stampEdit(before, before.updatedAt))
    if (reason) {
      refuse(before, reason)
      return false
    }
    const after = undo[way](before, stampAfter(before.updatedAt))
    if (after) replace(id, () => after)
    return after !== undefined
  }

  function remove(roster: Roster): void {
    const { identity, rosters, active, pending } = data.getState()
    const { id, updatedAt: from } = roster
    const entry = { id, at: stampAfter(from), from }
    const signedIn = identity !== null && identity !== ANON
    undo.forget(id)
    change({
      rosters: rosters.filter((other) => other !== roster),
      active: {
        '11e': active['11e'] === id ? null : active['11e'],
        '10e': active['10e'] === id ? null : active['10e'],
      },
      pending: signedIn ? addPending(pending, entry) : pending,
    })
    if (signedIn && user === identity) void sendDeletion(identity, entry)
  }

  // ---- The device ----

  async function load(identity: string): Promise<void> {
    const own = ++loads
    const before = data.getState()
    const same = before.identity === identity
    try {
      const { pending, active } = before
      const meanwhile = same && unreadKey ? { key: unreadKey, pending, active } : undefined
      const { changes, ...shelf } = await openShelf(identity, storage, queue, meanwhile)
      if (own !== loads) return
      unreadKey = null
      for (const [key, text] of changes) queue.put(key, text)
      data.setState({
        ...shelf,
        adopted: shelf.adopted || (same ? before.adopted : 0),
        identity,
        loaded: true,
      })
    } catch (error) {
      console.warn('Failed to load rosters', error)
      if (own !== loads || (same && before.loaded)) return
      if (!same) {
        unreadKey = lateKey(identity, genId())
        data.setState({ ...EMPTY_SHELF, identity })
      }
      data.setState({ loaded: true })
    }
    cloud.keepRefused(data.getState().rosters)
    syncAnew()
  }

  onForeground(() => {
    const { identity } = data.getState()
    if (unreadKey && identity) void load(identity)
  })

  /** Takes the lists made signed out into the account, or leaves them where they are for good. */
  async function answerOffer(yes: boolean): Promise<void> {
    const { identity } = data.getState()
    if (!identity || identity === ANON) return
    change({ offer: null })
    try {
      const { declined } = shelfKeys(identity)
      const [anonText = null, declinedText] = await queue.read([shelfKeys(ANON).lists, declined])
      const { rosters, identity: now } = data.getState()
      if (now !== identity) return
      const anon = readSavedShelf(anonText)
      const answer = answerAnon(
        yes,
        anon.rosters,
        declinedIds(declinedText),
        new Set(rosters.map(({ id }) => id)),
      )
      queue.put(declined, storeDeclined(answer.declined))
      if (!yes) return
      // All of this is stored together: at no time are the lists in neither place.
      change({ rosters: [...rosters, ...answer.add] })
      for (const [key, text] of leftWithAnon(anon, anonText, answer.stay)) queue.put(key, text)
    } catch (error) {
      console.warn('Failed to answer the pre-sign-in rosters offer', error)
    }
  }

  // ---- The cloud ----

  const runner = createSyncRunner<PulledRow[], PendingDelete[]>({
    pull: cloud.pullRosters,
    merge(_, rows) {
      const { rosters, pending } = data.getState()
      const plan = pendingToFlush(rows, pending, rosters)
      const merged = rosterSync.mergeRosters(rosters, rows, pending)
      const kept = new Set(merged)
      for (const roster of rosters) if (!kept.has(roster)) undo.forget(roster.id)
      seen = new Map(rows.map((row) => [row.id, rosterSync.versionOf(row)]))
      change({ rosters: merged, pending: dropPending(pending, [...plan.won, ...plan.gone]) })
      return plan.tombstone
    },
    async push(userId, tombstones, current) {
      await pushChanges(userId)
      for (const entry of tombstones) {
        if (!current()) return
        if (await cloud.softDeleteRoster(userId, entry, seen.get(entry.id))) dropDeletion(userId, entry.id)
      }
    },
    pushChanges,
  })

  async function pushChanges(userId: string): Promise<void> {
    const known = seen
    const { rosters } = data.getState()
    const changed = unsent(rosters, known)
    if (!changed.length) return
    const accepted = rosters.find((roster) => known.get(roster.id) === roster.updatedAt)
    const landed = new Set(await cloud.pushRosters(userId, changed, accepted))
    for (const { id, updatedAt } of changed) if (landed.has(id)) known.set(id, updatedAt)
  }

  function dropDeletion(userId: string, id: string) {
    const { identity, pending } = data.getState()
    if (identity === userId) change({ pending: afterTombstone(pending, id, true, runner.isSynced(userId)) })
  }

  async function sendDeletion(userId: string, entry: PendingDelete) {
    if (await cloud.softDeleteRoster(userId, entry)) dropDeletion(userId, entry.id)
    // The cloud may hold a version that this device has not seen: reading it tells which of the two counts.
    else if (runner.isSynced(userId)) syncAnew()
  }

  const userToSync = () => {
    const { identity, loaded } = data.getState()
    return loaded && identity === wanted && identity === user ? user : null
  }

  function syncAnew() {
    runner.setUser(null)
    runner.setUser(userToSync())
  }

  return {
    data,
    get,
    change,
    replace,
    edit,
    step,
    lock,
    remove,
    undo,
    answerOffer,
    /** Takes up the lists of a user; `userId` is set while that user is signed in to the cloud. */
    follow(identity: string | null, userId: string | null): void {
      user = userId
      if (identity && identity !== wanted) {
        wanted = identity
        const { identity: owner, rosters } = data.getState()
        if (!owner) {
          unreadKey = lateKey(identity, genId())
          if (rosters.length) queue.put(unreadKey, savedText(rosters))
          data.setState({ identity })
        }
        data.setState({ loaded: false })
        void load(identity)
      }
      runner.setUser(userToSync())
    },
    /** Resolves when all changes so far are on the device. */
    saved: queue.flush,
    stop: runner.stop,
  }
}
