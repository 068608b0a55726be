import { View } from 'react-native'
import { useMotion } from './browser/motion'
import type { FadingViewProps } from './FadingView'

export function FadingView({ visible, fadeMs, style, children }: FadingViewProps) {
  const id = useMotion({ visible, motion: 'fade', duration: fadeMs })
  return (
    <View nativeID={id} style={[style, { pointerEvents: visible ? 'auto' : 'none' }]}>
      {children}
    </View>
  )
}
