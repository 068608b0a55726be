import { startTransition, useEffect, useState, useSyncExternalStore } from 'react'
import type { Pref } from './pref'

/** The preference and its setter, like `useState`. Re-renders the caller when the preference changes. */
export const usePref = <T>({ get, set, on }: Pref<T>): [value: T, set: Pref<T>['set']] => [
  useSyncExternalStore(on, get, get),
  set,
]

/**
 * The preference, for a long list whose order is chosen above it: the tapped button responds first, and the list
 * re-renders afterwards.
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
