import { useReducer, useRef, useState } from 'react'
import { usePageEffect } from '@/ui/pageOpening'
import type { CommunityResult } from './service/answers'

export interface QueryState<T> {
  /** The service's answer for the current key. A later failure doesn't clear it. */
  data?: T
  /** The last answer for any key, which a page can show until the next one arrives. */
  latest?: T
  /** Why the last request for the present key failed. */
  error?: string
  /** Sends the request again. */
  reload: () => void
}

interface Known<T> {
  key?: string
  data?: T
  failure?: { key: string; error: string }
}

/**
 * Loads data from the service for a key, which stands for everything that the request depends on. Without a key nothing
 * is requested. An answer is dropped if the key has changed or a newer request has been sent.
 */
export function useQuery<T>(
  key: string | undefined,
  ask: () => Promise<CommunityResult<T>>,
  onProblem?: (error: string, retry: () => void) => void,
): QueryState<T> {
  const [known, setKnown] = useState<Known<T>>({})
  const [round, reload] = useReducer((rounds: number) => rounds + 1, 0)
  const present = useRef({ ask, onProblem })
  present.current = { ask, onProblem }
  // biome-ignore lint/correctness/useExhaustiveDependencies: each reload asks again
  usePageEffect(() => {
    if (key === undefined) return
    let gone = false
    void present.current.ask().then(({ data, error }) => {
      if (gone) return
      setKnown((before) => (error === null ? { key, data } : { ...before, failure: { key, error } }))
      if (error !== null) present.current.onProblem?.(error, reload)
    })
    return () => {
      gone = true
    }
  }, [key, round])
  const { data, failure } = known
  return {
    data: key !== undefined && known.key === key ? data : undefined,
    latest: data,
    error: failure?.key === key ? failure?.error : undefined,
    reload,
  }
}
