import { useCallback, useRef } from 'react'
import type { LayoutChangeEvent, Text } from 'react-native'

/** Tells the height of the element that takes these props: before it is painted, and when its room has changed. */
export function useHeight(tell: (height: number) => void) {
  const latest = useRef(tell)
  latest.current = tell
  return {
    ref: useCallback((element: Text | null) => {
      if (element) latest.current(element.getBoundingClientRect().height)
    }, []),
    onLayout: ({ nativeEvent }: LayoutChangeEvent) => tell(nativeEvent.layout.height),
  }
}
