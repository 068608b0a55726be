import { LinearGradient, type LinearGradientProps } from 'expo-linear-gradient'
import { View, type ViewStyle } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import type { ThemedGradientProps } from './ThemedGradient'

/**
 * Draws horizontal and vertical gradients in plain CSS. Slanted ones need `LinearGradient`, which measures their size.
 */
export function ThemedGradient(props: ThemedGradientProps) {
  useThemeRepaint()
  const { colors, locations, start, end, style, ...settings } = props
  const [fromX, fromY] = pointOf(start, [0, 0])
  const [toX, toY] = pointOf(end, [0, 1])
  if (fromX !== toX && fromY !== toY)
    return <LinearGradient {...props} colors={colors as LinearGradientProps['colors']} />
  const across = fromY === toY
  const [from, to] = across ? [fromX, toX] : [fromY, toY]
  const stops = colors.map((colour, at) => {
    const place = locations?.[at] ?? at / (colors.length - 1)
    return `${String(colour)} ${(from + (to - from) * place) * 100}%`
  })
  const backgroundImage = `linear-gradient(${across ? 'to right' : 'to bottom'}, ${(from > to ? stops.reverse() : stops).join(', ')})`
  return <View {...settings} style={[style, { backgroundImage } as ViewStyle]} />
}

function pointOf(point: ThemedGradientProps['start'], fallback: [number, number]): readonly [number, number] {
  if (!point) return fallback
  return 'x' in point ? [point.x, point.y] : point
}
