import { use, useCallback, useRef, useSyncExternalStore } from 'react'
import type { StoreApi } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { PageCoveredContext } from './pageCovered'

/** Selects from a store. On a covered page the value is frozen until the page is visible again. */
export function useStoreWhileVisible<State, S>(
  store: Pick<StoreApi<State>, 'getState' | 'subscribe'>,
  select: (state: State) => S,
): S {
  const cover = use(PageCoveredContext)
  const seen = useRef<{ selected: S }>(undefined)
  const subscribe = useCallback(
    (tell: () => void) => {
      const ends = [store.subscribe(tell), cover.subscribe(tell)]
      return () => {
        for (const end of ends) end()
      }
    },
    [store, cover],
  )
  const selectSame = useShallow(select)
  const look = () =>
    cover.getState().covered && seen.current ? seen.current.selected : selectSame(store.getState())
  const selected = useSyncExternalStore(subscribe, look, look)
  seen.current = { selected }
  return selected
}
