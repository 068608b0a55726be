import { useCallback, useEffect, useState } from 'react'
import { useMarkNetworkBusy } from '@/platform/networkIdle'
import { createSignal } from '@/platform/signal'
import { downloadProblem } from './errors'
import type { DownloadProgress, OnProgress } from './timeLimits'

/** A data set that is loaded when it is first needed, and then kept until the app ends. */
export interface OnceLoader {
  isReady: () => boolean
  /**
   * Loads the data unless it is ready. Calls during a load share it, and are told its progress if it is a download.
   * After a failure, the next call tries again.
   */
  ensure: (onProgress?: OnProgress) => Promise<void>
}

export function createOnceLoader(
  isReady: () => boolean,
  load: (onProgress?: OnProgress) => Promise<void>,
): OnceLoader {
  let loading: Promise<void> | undefined
  let last: DownloadProgress | undefined
  const progress = createSignal<DownloadProgress>()
  const tell = (now: DownloadProgress) => {
    last = now
    progress.emit(now)
  }
  return {
    isReady,
    ensure: async (onProgress) => {
      if (isReady()) return
      if (last) onProgress?.(last)
      const stop = onProgress && progress.on(onProgress)
      loading ??= load(tell).finally(() => {
        loading = undefined
        last = undefined
      })
      return loading.finally(stop)
    },
  }
}

export interface LoadState {
  loading: boolean
  /** Set while the data is being downloaded, because the device doesn't have it. */
  downloading: boolean
  /** The text to show after a failed load. */
  error: string | null
  retry: () => void
}

/** Starts a load for a screen. `failed` returns the message for an error that has none of its own. */
export function useOnceLoader(
  { isReady, ensure }: OnceLoader,
  ready: boolean,
  failed: () => string,
): LoadState {
  const [state, setState] = useState<Omit<LoadState, 'retry'>>({
    loading: !ready,
    downloading: false,
    error: null,
  })
  const retry = useCallback(() => {
    if (isReady()) return
    const show = (error: string | null, loading = false) => setState({ loading, downloading: false, error })
    show(null, true)
    const onProgress = () =>
      setState((before) => (before.downloading ? before : { ...before, downloading: true }))
    ensure(onProgress).then(
      () => show(null),
      (error) => show(downloadProblem(error, failed())),
    )
  }, [isReady, ensure, failed])
  useEffect(retry, [retry])
  const loading = state.loading && !ready
  useMarkNetworkBusy(loading)
  return { ...state, loading, retry }
}
