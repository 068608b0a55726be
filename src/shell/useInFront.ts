import { useIsFocused } from 'expo-router'
import { useLayoutEffect } from 'react'
import { pageChanged } from '@/platform/doubleTap'

/** Whether the page around the caller is in front. A second tap that follows its coming at once isn't meant for it. */
export function useInFront(): boolean {
  const inFront = useIsFocused()
  useLayoutEffect(() => {
    if (inFront) pageChanged()
  }, [inFront])
  return inFront
}
