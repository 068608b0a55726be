import { useIsFocused } from 'expo-router'
import { useLayoutEffect } from 'react'
import { pageChanged } from '@/platform/doubleTap'

/** Whether the surrounding page is in front. A second tap right after it comes to the front is ignored. */
export function useInFront(): boolean {
  const inFront = useIsFocused()
  useLayoutEffect(() => {
    if (inFront) pageChanged()
  }, [inFront])
  return inFront
}
