import { useIsFocused } from 'expo-router'
import { useLayoutEffect } from 'react'
import { notePageChange } from '@/platform/doubleTap'

/**
 * Whether the surrounding page is in front. The hook also makes the app ignore the second tap of a double tap that
 * brings the page to the front.
 */
export function useIsPageInFront(): boolean {
  const inFront = useIsFocused()
  useLayoutEffect(() => {
    if (inFront) notePageChange()
  }, [inFront])
  return inFront
}
