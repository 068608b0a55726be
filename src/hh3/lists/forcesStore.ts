import { copyName } from '@/lists/listNames'
import { isLocked, withLock, withoutLock } from '@/lists/locks'
import { takesTheSeat } from '@/lists/newListsActive'
import { editRefused } from '@/lists/refusals'
import { stampEdit, withNonEditChangeTime } from '@/lists/stamps'
import type { TextStore } from '@/platform/textStore'
import { recordDataLocation } from '@/sync/dataOnDevice'
import { createDeviceStore } from '@/sync/deviceStore'
import { ANON } from '@/sync/signedOut'
import { editTimeLaterThan } from '@/sync/times'
import { newForceId } from './force'
import type { HH3Roster } from './records'
import { FORCE_ITEM_KIND } from './savedForces'

export type ForcesStore = ReturnType<typeof createForcesStore>

/** Stores the device's forces, and which of them is active. Nothing else writes them. */
export function createForcesStore(storage: TextStore) {
  const device = createDeviceStore(storage, FORCE_ITEM_KIND)
  const { data, get } = device
  data.subscribe(({ items }) => recordDataLocation(FORCE_ITEM_KIND.name, items.length ? 'device' : null))
  // Load the device's forces, which belong to no account.
  device.follow(ANON)

  let toPresent = (force: HH3Roster) => force
  /**
   * Replaces outdated names of models and options in all forces, even in locked ones: this doesn't count as the
   * player's edit.
   */
  function bringToPresent() {
    const { items } = data.getState()
    const now = items.map((force) => {
      const after = toPresent(force)
      return after === force ? force : withNonEditChangeTime(after, editTimeLaterThan(force.updatedAt))
    })
    if (now.some((force, at) => force !== items[at])) device.change({ items: now })
  }
  device.on(({ type }) => type === 'opened' && bringToPresent())

  /** The change that makes a new or changed force the active one; empty if another force stays active. */
  function seat(id: string) {
    const { items, extras } = data.getState()
    const exists = (other: string) => items.some((force) => force.id === other)
    return takesTheSeat(extras.active, exists) ? { extras: { active: id } } : {}
  }

  const add = (force: HH3Roster) =>
    device.change({ items: [force, ...data.getState().items], ...seat(force.id) })

  const setLocked = (id: string, locked: boolean) =>
    device.replace(id, (force, time) =>
      isLocked(force) === locked ? force : withNonEditChangeTime(withLock(force, locked), time),
    )

  /**
   * Changes the latest version of a force. Returns false if it is gone or locked; if it is locked, the player gets a
   * message.
   */
  function edit(id: string, change: (force: HH3Roster) => HH3Roster): boolean {
    const before = get(id)
    const after = before && change(before)
    if (!after) return false
    if (after === before) return true
    if (isLocked(before)) {
      editRefused({ name: before.name, kind: 'force', unlock: () => setLocked(id, false) })
      return false
    }
    const stamped = stampEdit(after, editTimeLaterThan(before.updatedAt))
    const items = data.getState().items.map((force) => (force === before ? stamped : force))
    device.change({ items, ...seat(id) })
    return true
  }

  return {
    data,
    get,
    edit,
    setLocked,
    saved: device.saved,
    stop: device.stop,
    setActive: (id: string | null) => device.change({ extras: { active: id || null } }),
    /** Adds a new force, or replaces an existing one. Returns false if that one is locked. */
    saveRoster(force: HH3Roster): boolean {
      if (get(force.id)) return edit(force.id, () => force)
      add(force)
      return true
    },
    /**
     * Replaces outdated names of models and options in all forces, now and whenever more forces are loaded from the
     * device.
     */
    renameAll(rename: (force: HH3Roster) => HH3Roster): void {
      toPresent = rename
      bringToPresent()
    },
    /** Adapts a force to the current data, which doesn't count as the player's edit. A locked one stays as it is. */
    upkeep: (id: string, change: (force: HH3Roster) => HH3Roster) =>
      device.replace(id, (force, time) => {
        const after = isLocked(force) ? force : change(force)
        return after === force ? force : withNonEditChangeTime(after, time)
      }),
    duplicateRoster(id: string): void {
      const source = get(id)
      if (!source) return
      const names = data.getState().items.map(({ name }) => name)
      const now = new Date().toISOString()
      const { editedAt: _, ...copy } = withoutLock(source)
      add({ ...copy, id: newForceId(), name: copyName(source.name, names), createdAt: now, updatedAt: now })
    },
    /** Removes a force. Returns false if it is locked. */
    removeRoster(id: string): boolean {
      const force = get(id)
      if (!force || isLocked(force)) return false
      device.remove(force, data.getState().extras.active === id ? { extras: { active: null } } : {})
      return true
    },
  }
}
