import { View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, themedSheet } from '@/theme/tokens'

interface ProportionBarProps {
  /** How much of the bar is filled, from 0 to 1. */
  share: number
  colour: string
  height?: number
}

export function ProportionBar({ share, colour, height = 4 }: ProportionBarProps) {
  useThemeRepaint()
  const width = `${Math.round(Math.max(0, Math.min(1, share)) * 1000) / 10}%` as const
  return (
    <View style={[styles.track, { height }]} aria-hidden>
      <View style={[styles.fill, { width, backgroundColor: colour }]} />
    </View>
  )
}

const styles = themedSheet(() => ({
  track: { overflow: 'hidden', borderRadius: Radius.pill, backgroundColor: Palette.lineStrong },
  fill: { height: '100%', borderRadius: Radius.pill },
}))
