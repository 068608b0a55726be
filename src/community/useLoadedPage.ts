import { useRef, useState } from 'react'
import { useStore } from 'zustand'
import { usePageEffect } from '@/ui/pageOpening'
import { useOnReturn } from '@/ui/useOnReturn'
import { createPageLoader, type PageLoader, type PageLoaderState } from './pageLoader'
import type { LookupResult } from './service/answers'

export type LoadedPage<T> = PageLoaderState<T> & Omit<PageLoader<T>, 'store'>

/**
 * Loads a page from the service, and again whenever the player returns to it or `key` changes. `key` must cover
 * everything that `read` depends on.
 */
export function useLoadedPage<T>(
  key: string | undefined,
  read: (before: T | null | undefined) => Promise<LookupResult<T>>,
): LoadedPage<T> {
  const latest = useRef(read)
  latest.current = read
  const [{ store, ...actions }] = useState(() => createPageLoader<T>((before) => latest.current(before)))
  const { load } = actions
  usePageEffect(() => {
    if (key !== undefined) void load()
  }, [key, load])
  useOnReturn(() => {
    if (key !== undefined) void load()
  })
  return { ...useStore(store), ...actions }
}
