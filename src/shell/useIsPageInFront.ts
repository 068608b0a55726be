import { useIsFocused } from 'expo-router'
import { useLayoutEffect } from 'react'
import { notePageChange } from '@/platform/doubleTap'

/** Whether the surrounding page is in front. A second tap right after it comes to the front is ignored. */
export function useIsPageInFront(): boolean {
  const inFront = useIsFocused()
  useLayoutEffect(() => {
    if (inFront) notePageChange()
  }, [inFront])
  return inFront
}
