import type { StoreApi } from 'zustand'

/** Resolves once a store has read its items for the first time, or has failed to. */
export const whenLoaded = (
  store: Pick<StoreApi<{ loaded: boolean }>, 'getState' | 'subscribe'>,
): Promise<void> =>
  new Promise((resolve) => {
    if (store.getState().loaded) return resolve()
    const stop = store.subscribe(({ loaded }) => {
      if (!loaded) return
      stop()
      resolve()
    })
  })
