import { useSyncExternalStore } from 'react'
import type { Pref } from './pref'

/** The preference and its setter, as of `useState`; the caller is redrawn when this one changes. */
export const usePref = <T>({ get, set, on }: Pref<T>): [value: T, set: Pref<T>['set']] => [
  useSyncExternalStore(on, get, get),
  set,
]
