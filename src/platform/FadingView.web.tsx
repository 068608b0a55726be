import { View } from 'react-native'
import { useEnterExitAnimation } from './browser/motion'
import type { FadingViewProps } from './FadingView'

export function FadingView({ visible, fadeMs, style, children }: FadingViewProps) {
  const id = useEnterExitAnimation({ visible, motion: 'fade', duration: fadeMs })
  return (
    <View nativeID={id} style={[style, { pointerEvents: visible ? 'auto' : 'none' }]}>
      {children}
    </View>
  )
}
