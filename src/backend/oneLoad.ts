import { useCallback, useEffect, useState } from 'react'
import { downloadProblem } from './errors'
import type { OnProgress } from './timeLimits'

/** A data set that is loaded when it is first needed, and then stays for the run of the app. */
export interface OneLoad {
  isReady: () => boolean
  /** Whoever asks while it loads waits for the same load; after a failure the next one tries anew. */
  ensure: (onProgress?: OnProgress) => Promise<void>
}

export function oneLoad(isReady: () => boolean, load: (onProgress?: OnProgress) => Promise<void>): OneLoad {
  let loading: Promise<void> | undefined
  return {
    isReady,
    ensure: async (onProgress) => {
      if (isReady()) return
      loading ??= load(onProgress).finally(() => {
        loading = undefined
      })
      return loading
    },
  }
}

export interface LoadState {
  loading: boolean
  /** The text to show after a failed load. */
  error: string | null
  retry: () => void
}

/** Starts a load for a screen. `failed` tells of a failure that has no words of its own. */
export function useLoad({ isReady, ensure }: OneLoad, ready: boolean, failed: () => string): LoadState {
  const [state, setState] = useState<{ loading: boolean; error: string | null }>({
    loading: !ready,
    error: null,
  })
  const retry = useCallback(() => {
    if (isReady()) return
    setState({ loading: true, error: null })
    ensure().then(
      () => setState({ loading: false, error: null }),
      (error) => setState({ loading: false, error: downloadProblem(error, failed()) }),
    )
  }, [isReady, ensure, failed])
  useEffect(retry, [retry])
  return { loading: state.loading && !ready, error: state.error, retry }
}
