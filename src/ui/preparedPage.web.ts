import { router, useFocusEffect } from 'expo-router'
import { useCallback } from 'react'
import { whenIdle } from '@/platform/idle'

/** Builds the page that comes next in all likelihood, so that a tap only has to show it. */
export function usePreparedPage(address: string): void {
  useFocusEffect(
    useCallback(() => {
      let inFront = true
      whenIdle(() => {
        if (inFront) router.prefetch(address)
      })
      return () => {
        inFront = false
      }
    }, [address]),
  )
}
