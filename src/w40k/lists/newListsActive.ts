import { kvSet } from '@/platform/kv'
import { createSignal } from '@/platform/signal'
import { touchPrefs } from '@/prefs/prefsSync'

export const NEW_LISTS_ACTIVE_KEY = 'quorvel.prefs.newListsActive'

const changed = createSignal()
let active = true

/** Whether a new list becomes the one in use. */
export const newListsBecomeActive = (): boolean => active
export const subscribeNewListsActive = changed.on
export const readNewListsActive = (text: string | null | undefined): boolean => text !== '0'

export function setNewListsBecomeActive(next: boolean): void {
  if (next === active) return
  active = next
  changed.emit()
}

/** Whether a new list takes the place of the active one; an empty place it always takes. */
export const takesTheSeat = (activeId: string | null | undefined, exists: (id: string) => boolean): boolean =>
  active || !activeId || !exists(activeId)

/** For the preferences store, which keeps it on the device and in the account. */
export const HELD_NEW_LISTS_ACTIVE = {
  key: NEW_LISTS_ACTIVE_KEY,
  read: (text: string | null) => setNewListsBecomeActive(readNewListsActive(text)),
}

/** Sets the switch and keeps it, on the device and for the account. */
export function setNewListsActivePref(next: boolean): void {
  setNewListsBecomeActive(next)
  touchPrefs()
  void kvSet(NEW_LISTS_ACTIVE_KEY, next ? '1' : '0')
}
