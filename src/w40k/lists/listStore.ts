import { isLocked } from '@/lists/locks'
import { editRefused } from '@/lists/refusals'
import { stampEdit } from '@/lists/stamps'
import type { TextStore } from '@/platform/textStore'
import type { StoreData } from '@/sync/deviceStore'
import { createSyncedStore, type ItemCloud } from '@/sync/syncedStore'
import { editTimeLaterThan } from '@/sync/times'
import type { EditionId } from '@/w40k/data/records'
import { rosterEdition } from '@/w40k/data/registry'
import { editRefusalReason, refuseHeld } from './editGuard'
import type { Roster } from './records'
import { rosterCloud } from './rosterSync'
import { LIST_ITEM_KIND } from './savedLists'
import { isSubmitted } from './submittedLists'
import { setLockedTx } from './transactions'
import { ListUndo } from './undo'

/**
 * State of the list store: the user's lists, and whether they have loaded. `extras` holds the id of each edition's
 * active list.
 */
export type ListData = StoreData<Roster, EditionId>

/** Returns the list's next version; `time` is later than the time of the current one. */
export type ListChange = (roster: Roster, time: string) => Roster

export type ListStore = ReturnType<typeof createListStore>

/** The current user's lists, with undo. */
export function createListStore(storage: TextStore, cloud: ItemCloud<Roster> = rosterCloud) {
  const store = createSyncedStore(storage, LIST_ITEM_KIND, cloud)
  const { data, get, replace } = store
  const undo = new ListUndo()
  store.on((event) => {
    if (event.type === 'overtaken') for (const { id } of event.items) undo.forget(id)
  })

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

  /** Edits the list's content. Returns false, without changing anything, if the edit isn't allowed. */
  function edit(id: string, next: ListChange): boolean {
    const before = get(id)
    if (!before) return true
    const time = editTimeLaterThan(before.updatedAt)
    const after = stampEdit(next(before, time), time)
    const reason = editRefusalReason(before, after)
    if (reason) {
      refuse(before, reason)
      return false
    }
    undo.record(before, after)
    replace(id, () => after)
    return true
  }

  /** Undoes or redoes one step of the list's history. */
  function step(id: string, way: 'undo' | 'redo'): boolean {
    const before = get(id)
    if (!before) return false
    if (isSubmitted(before) || isLocked(before)) {
      refuse(before, isSubmitted(before) ? 'submitted' : 'locked')
      return false
    }
    const after = undo[way](before, editTimeLaterThan(before.updatedAt))
    if (after) replace(id, () => after)
    return after !== undefined
  }

  function remove(roster: Roster): void {
    const { extras: active } = data.getState()
    const seat = rosterEdition(roster)
    undo.forget(roster.id)
    store.remove(roster, active[seat] === roster.id ? { extras: { ...active, [seat]: null } } : {})
  }

  return { ...store, edit, step, lock, remove, undo }
}
