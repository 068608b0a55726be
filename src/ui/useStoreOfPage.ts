import { use, useRef } from 'react'
import { type StoreApi, useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { PageCovered } from './pageCovered'

/** What the caller selects of a store. On a covered page it stands still until that is seen again. */
export function useStoreOfPage<State, S>(
  store: Pick<StoreApi<State>, 'getState' | 'getInitialState' | 'subscribe'>,
  select: (state: State) => S,
): S {
  const covered = use(PageCovered)
  const seen = useRef<{ selected: S }>(undefined)
  const selected = useStore(
    store,
    useShallow((state) => (covered && seen.current ? seen.current.selected : select(state))),
  )
  seen.current = { selected }
  return selected
}
