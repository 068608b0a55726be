import { startTransition, useEffect, useState, useSyncExternalStore } from 'react'
import type { Pref } from './pref'

/** The preference and its setter, as of `useState`; the caller is redrawn when this one changes. */
export const usePref = <T>({ get, set, on }: Pref<T>): [value: T, set: Pref<T>['set']] => [
  useSyncExternalStore(on, get, get),
  set,
]

/** For a long list whose order is chosen above it: the choice answers the tap, and the list follows. */
export function useLatePref<T>({ get, on }: Pref<T>): T {
  const [value, setValue] = useState(get)
  useEffect(() => {
    const follow = () => startTransition(() => setValue(get))
    follow()
    return on(follow)
  }, [get, on])
  return value
}
