import { useCallback, useRef } from 'react'
import type { LayoutChangeEvent, Text } from 'react-native'

/**
 * Returns props that make an element report its height to `tell`: before it is first painted, and whenever its layout
 * changes.
 */
export function useHeightProps(tell: (height: number) => void) {
  const latest = useRef(tell)
  latest.current = tell
  return {
    ref: useCallback((element: Text | null) => {
      if (element) latest.current(element.getBoundingClientRect().height)
    }, []),
    onLayout: ({ nativeEvent }: LayoutChangeEvent) => tell(nativeEvent.layout.height),
  }
}
