import { type ReactNode, useEffect, useState } from 'react'
import { Animated, type ViewStyle } from 'react-native'

export interface FadingViewProps {
  visible: boolean
  fadeMs: number
  style: ViewStyle
  children: ReactNode
}

/** Fades in as it appears, and out once it is no longer visible. */
export function FadingView({ visible, fadeMs, style, children }: FadingViewProps) {
  const [opacity] = useState(() => new Animated.Value(0))
  useEffect(() => {
    Animated.timing(opacity, {
      toValue: visible ? 1 : 0,
      duration: fadeMs,
      useNativeDriver: true,
    }).start()
  }, [opacity, visible, fadeMs])
  return (
    <Animated.View style={[style, { opacity, pointerEvents: visible ? 'auto' : 'none' }]}>
      {children}
    </Animated.View>
  )
}
