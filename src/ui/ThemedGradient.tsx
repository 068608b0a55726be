import { LinearGradient, type LinearGradientProps } from 'expo-linear-gradient'
import type { ColorValue } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'

export interface ThemedGradientProps extends Omit<LinearGradientProps, 'colors'> {
  colors: readonly ColorValue[]
}

export function ThemedGradient({ colors, ...settings }: ThemedGradientProps) {
  useThemeRepaint()
  // A changed gradient is made anew: the platform's view keeps old colours when it is updated.
  return (
    <LinearGradient key={colors.join('|')} {...settings} colors={colors as LinearGradientProps['colors']} />
  )
}
