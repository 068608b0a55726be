import { pref } from '@/prefs/pref'
import { isNotOff } from '@/prefs/readers'

/** Whether a new list becomes the one in use. */
export const newListsBecomeActive = pref({
  key: 'newListsActive',
  first: true,
  read: isNotOff,
  synced: true,
})

/** Whether a new list takes the place of the active one; an empty place it always takes. */
export const takesTheSeat = (activeId: string | null | undefined, exists: (id: string) => boolean): boolean =>
  newListsBecomeActive.get() || !activeId || !exists(activeId)
