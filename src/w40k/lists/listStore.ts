import { createStore } from 'zustand/vanilla'
import { createTextQueue } from '@/platform/textQueue'
import type { TextStore } from '@/platform/textStore'
import { onOtherWindow, tellOtherWindows } from '@/platform/windows'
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
  undeclined,
  unsent,
} from '@/sync/cloudSync'
import { createSyncRunner } from '@/sync/syncRunner'
import { editRefused, isLocked, isSubmitted, refusalReason, refuseHeld } from './editGuard'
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
  /** What the device's store refuses: to give the lists, or to take them. */
  trouble: 'unread' | 'unsaved' | null
}

interface WindowMessage {
  identity: string | null
  changed: Roster[]
  deleted: PendingDelete[]
}

const deletionOf = ({ id, updatedAt }: Roster): PendingDelete => ({
  id,
  at: stampAfter(updatedAt),
  from: updatedAt,
})

/** A list's next version; `time` is later than that of the present one. */
export type ListChange = (roster: Roster, time: string) => Roster

export type ListStore = ReturnType<typeof createListStore>

/** Owns the lists of the present user, and is their only writer: in memory, on the device and in the cloud. */
export function createListStore(storage: TextStore, cloud: ListCloud = rosterSync) {
  const data = createStore<ListData>(() => ({ ...EMPTY_SHELF, identity: null, loaded: false, trouble: null }))
  const queue = createTextQueue(storage, (stored) => {
    const { trouble } = data.getState()
    if (trouble !== 'unread' && stored === (trouble !== null))
      data.setState({ trouble: stored ? null : 'unsaved' })
  })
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
  /** The newest push; it never fails. */
  let pushing: Promise<string[]> = Promise.resolve([])

  const get = (id: string) => data.getState().rosters.find((roster) => roster.id === id)

  // ---- Every change, and what follows from it ----

  function change(next: Partial<ListData>, heard = false): void {
    const before = data.getState()
    data.setState(next)
    const now = data.getState()
    if (now.rosters !== before.rosters) {
      cloud.keepRefused(now.rosters)
      runner.changed()
      if (!heard) tell(before, now)
    }
    save(before, now)
  }

  function save(before: ListData, { identity, rosters, pending, active }: ListData) {
    if (!identity) return
    const keys = shelfKeys(identity)
    if (rosters !== before.rosters) queue.put(unreadKey ?? keys.lists, () => savedText(rosters))
    if (unreadKey) {
      readAgain()
      return
    }
    if (pending !== before.pending && identity !== ANON) queue.put(keys.deleted, pendingText(pending))
    for (const edition of EDITIONS) {
      if (active[edition] !== before.active[edition]) queue.put(keys.active[edition], active[edition])
    }
  }

  /** Puts another version in the list's place, whoever holds the list. */
  function replace(id: string, next: ListChange): void {
    const before = get(id)
    const after = before && next(before, stampAfter(before.updatedAt))
    if (!after || after === before) return
    change({ rosters: data.getState().rosters.map((roster) => (roster === before ? after : roster)) })
  }

  function refuse(roster: Roster, reason: 'submitted' | 'locked' | 'patrol') {
    const { id, name } = roster
    if (reason === 'submitted') refuseHeld(roster)
    else if (reason === 'patrol') editRefused({ name, kind: 'roster', reason })
    else editRefused({ name, kind: 'roster', reason, unlock: () => lock(id, false) })
  }

  function lock(id: string, locked: boolean): void {
    const roster = get(id)
    if (roster && !locked && isSubmitted(roster)) refuseHeld(roster)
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
    if (isSubmitted(before) || isLocked(before)) {
      refuse(before, isSubmitted(before) ? 'submitted' : 'locked')
      return false
    }
    const after = undo[way](before, stampAfter(before.updatedAt))
    if (after) replace(id, () => after)
    return after !== undefined
  }

  function remove(roster: Roster): void {
    const { identity, rosters, active, pending } = data.getState()
    const { id } = roster
    const entry = deletionOf(roster)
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

  // ---- Other windows ----

  /** Each window writes all lists, so each has to know what the others do: they are to it as other devices. */
  function tell(before: ListData, { identity, rosters, pending }: ListData) {
    const old = new Set(before.rosters)
    const changed = rosters.filter((roster) => !old.has(roster))
    const ids = new Set(rosters.map(({ id }) => id))
    // Of an account's lists only what the user deletes here: what a sync takes away, each window's own sync does.
    const deleted =
      identity === ANON
        ? before.rosters.filter(({ id }) => !ids.has(id)).map(deletionOf)
        : pending.filter((entry) => !before.pending.includes(entry))
    const message: WindowMessage = { identity, changed, deleted }
    tellOtherWindows(message)
    // Again once it is stored: a window that opens in between has neither heard nor read it.
    setTimeout(() => void queue.flush().then(() => tellOtherWindows(message)))
  }

  const endWindows = onOtherWindow((message) => {
    const { identity, changed, deleted } = message as WindowMessage
    const { identity: own, pending } = data.getState()
    if (identity !== own) {
      // The lists that are being read may not have it yet.
      if (identity && identity === wanted) void load(identity)
      return
    }
    const rosters = merged(rosterSync.changeRows(changed, deleted))
    change({ rosters, pending: own === ANON ? pending : deleted.reduce(addPending, pending) }, true)
  })

  // ---- The device ----

  async function load(identity: string): Promise<void> {
    const own = ++loads
    const before = data.getState()
    const same = before.identity === identity
    try {
      const { pending, active } = same ? before : EMPTY_SHELF
      const meanwhile = unreadKey ? { key: unreadKey, pending, active } : undefined
      const { changes, ...shelf } = await openShelf(identity, storage, queue, meanwhile)
      if (own !== loads) return
      // The former user's lists may have been read for adoption just before a last edit of them.
      if (!same && data.getState().rosters !== before.rosters) return load(identity)
      unreadKey = null
      for (const [key, text] of changes) queue.put(key, text)
      data.setState({
        ...shelf,
        adopted: shelf.adopted || (same ? before.adopted : 0),
        identity,
        loaded: true,
        trouble: null,
      })
    } catch (error) {
      console.warn('Failed to load rosters', error)
      if (own !== loads || (same && before.loaded)) return
      if (!same) {
        unreadKey = lateKey(identity, genId())
        data.setState({ ...EMPTY_SHELF, identity })
      }
      data.setState({ loaded: true, trouble: 'unread' })
    }
    cloud.keepRefused(data.getState().rosters)
    syncAnew()
  }

  function readAgain() {
    const { identity } = data.getState()
    // Another user's lists may be on their way; they come first.
    if (unreadKey && identity && identity === wanted) void load(identity)
  }
  const endForeground = onForeground(readAgain)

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
      // The account may hold one of them already: then the newer version counts.
      const taken = rosterSync.changeRows(undeclined(anon.rosters, answer.declined), [])
      // All of this is stored together: at no time are the lists in neither place.
      change({ rosters: merged(taken) })
      for (const [key, text] of leftWithAnon(anon, anonText, answer.stay)) queue.put(key, text)
    } catch (error) {
      console.warn('Failed to answer the pre-sign-in rosters offer', error)
    }
  }

  // ---- The cloud ----

  /** The lists with what has been done elsewhere. */
  function merged(rows: readonly PulledRow[]): Roster[] {
    const { rosters, pending } = data.getState()
    const result = rosterSync.mergeRosters(rosters, rows, pending)
    const kept = new Set(result)
    for (const roster of rosters) if (!kept.has(roster)) undo.forget(roster.id)
    return result
  }

  const runner = createSyncRunner<PulledRow[], { entry: PendingDelete; upTo?: string }[]>({
    pull: cloud.pullRosters,
    merge(_, rows) {
      const { rosters, pending } = data.getState()
      const plan = pendingToFlush(rows, pending, rosters)
      seen = new Map(rows.map((row) => [row.id, rosterSync.versionOf(row)]))
      change({ rosters: merged(rows), pending: dropPending(pending, [...plan.won, ...plan.gone]) })
      return plan.tombstone.map((entry) => ({
        entry,
        upTo: rows.find((row) => row.id === entry.id)?.updated_at,
      }))
    },
    async push(userId, deletions, current) {
      await pushChanges(userId)
      for (const { entry, upTo } of deletions) {
        if (!current()) return
        if (await cloud.softDeleteRoster(userId, entry, upTo)) dropDeletion(userId, entry.id)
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
    pushing = cloud.pushRosters(userId, changed, accepted)
    const landed = new Set(await pushing)
    for (const { id, updatedAt } of changed) if (landed.has(id)) known.set(id, updatedAt)
    // A refused list may have gone meanwhile, or its user.
    cloud.keepRefused(data.getState().rosters)
  }

  function dropDeletion(userId: string, id: string) {
    const { identity, pending } = data.getState()
    if (identity === userId) change({ pending: afterTombstone(pending, id, true, runner.isSynced(userId)) })
  }

  async function sendDeletion(userId: string, entry: PendingDelete) {
    // Ahead of a new list's own push the deletion would find no row, and the list would come back.
    await pushing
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
    stop(): void {
      runner.stop()
      endForeground()
      endWindows()
    },
  }
}
