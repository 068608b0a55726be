import { kvSet } from '@/platform/kv'
import { touchPrefs } from '@/prefs/prefsSync'

export const SHARE_NEW_LISTS_KEY = 'quorvel.prefs.shareNewLists'

let on = false
const listeners = new Set<() => void>()

/** Whether new lists are shared with friends at once. */
export const shareNewLists = (): boolean => on

export function subscribeShareNewLists(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

export function setShareNewLists(next: boolean): void {
  if (next === on) return
  on = next
  for (const listener of [...listeners]) listener()
}

export const readShareNewLists = (text: string | null | undefined): boolean => text === '1'

/** Sets the switch and keeps it, on the device and for the account. */
export function setShareNewListsPref(next: boolean): void {
  setShareNewLists(next)
  touchPrefs()
  void kvSet(SHARE_NEW_LISTS_KEY, next ? '1' : '0')
}
