import { LinearGradient, type LinearGradientProps } from 'expo-linear-gradient'
import type { ColorValue } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'

export interface ThemedGradientProps extends Omit<LinearGradientProps, 'colors'> {
  colors: readonly ColorValue[]
}

export function ThemedGradient({ colors, ...settings }: ThemedGradientProps) {
  useThemeRepaint()
  // Mount a new gradient if the colours change: the platform's view keeps the old ones when it is updated.
  return (
    <LinearGradient key={colors.join('|')} {...settings} colors={colors as LinearGradientProps['colors']} />
  )
}
