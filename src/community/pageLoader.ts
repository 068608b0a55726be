import { createStore, type StoreApi } from 'zustand/vanilla'
import type { CommunityResult, LookupResult } from './service/answers'

/** The state of a page about a club or venue. */
export interface PageLoaderState<T> {
  /** The data as last loaded; null if there is none, undefined until that is known. */
  page?: T | null
  /** Why the data could not be loaded; cleared once it can. */
  problem?: string
  /** Message about the last action. */
  message?: string
  /** An action is running, or the page is being reloaded after one. */
  busy: boolean
}

type Action<R> = () => Promise<CommunityResult<R>>

export interface PageLoader<T> {
  store: StoreApi<PageLoaderState<T>>
  /** Loads the page. If two loads overlap, the later one wins; a failed one keeps the page as it was. */
  load: () => Promise<void>
  /** Runs an action and then reloads the page. While one is running, any other is ignored and returns undefined. */
  act: <R>(action: Action<R>) => Promise<CommunityResult<R> | undefined>
  /** Runs an action, reloads the page, and shows the error text if the action has failed. Returns whether it worked. */
  run: (action: Action<unknown>) => Promise<boolean>
  tell: (message: string | undefined) => void
}

export function createPageLoader<T>(
  read: (before: T | null | undefined) => Promise<LookupResult<T>>,
): PageLoader<T> {
  const store = createStore<PageLoaderState<T>>(() => ({ busy: false }))
  const tell = (message: string | undefined) => store.setState({ message })

  let latest = 0
  const load = async () => {
    const reading = ++latest
    const result = await read(store.getState().page)
    if (reading !== latest) return
    if (result.error === null || result.missing) store.setState({ page: result.data, problem: undefined })
    else store.setState({ problem: result.error })
  }

  const act: PageLoader<T>['act'] = async (action) => {
    if (store.getState().busy) return undefined
    store.setState({ busy: true })
    try {
      const result = await action()
      await load()
      return result
    } finally {
      store.setState({ busy: false })
    }
  }
  const run: PageLoader<T>['run'] = async (action) => {
    if (store.getState().busy) return false
    tell(undefined)
    const result = await act(action)
    if (result?.error) tell(result.error)
    return result?.error === null
  }
  return { store, load, act, run, tell }
}
