import { pref } from '@/prefs/pref'
import { isNotOff } from '@/prefs/readers'

/** Whether a new list becomes the one in use. */
export const newListsBecomeActive = pref({
  key: 'newListsActive',
  first: true,
  read: isNotOff,
  synced: true,
})

/** Whether a new list becomes the active one. It always does if there is none. */
export const takesTheSeat = (activeId: string | null | undefined, exists: (id: string) => boolean): boolean =>
  newListsBecomeActive.get() || !activeId || !exists(activeId)
