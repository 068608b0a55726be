import { startTransition, useEffect, useState, useSyncExternalStore } from 'react'
import type { Pref } from './pref'

/** The preference and its setter, like `useState`. Re-renders the caller when the preference changes. */
export const usePref = <T>({ get, set, on }: Pref<T>): [value: T, set: Pref<T>['set']] => [
  useSyncExternalStore(on, get, get),
  set,
]

/**
 * Returns a preference's value, but updates it with low priority: a long list that it sorts re-renders only after the
 * tapped button has responded.
 */
export function useDeferredPref<T>({ get, on }: Pref<T>): T {
  const [value, setValue] = useState(get)
  useEffect(() => {
    const follow = () => startTransition(() => setValue(get))
    follow()
    return on(follow)
  }, [get, on])
  return value
}
