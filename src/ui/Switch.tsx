/*
 * Draws an on/off switch as a track with a knob. It holds no state: a press calls `onValueChange`
 * with the opposite of the current value, and the knob moves only when the caller passes the new
 * value back. While on, the knob sits at the far end of the track and takes the accent.
 */
import { View } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Radius, themedSheet } from '@/theme/tokens'

interface SwitchProps {
  value: boolean
  onValueChange: (value: boolean) => void
  accessibilityLabel: string
  accent?: string
}

/** An on/off switch that looks the same on every device. */
export function Switch({ value, onValueChange, accessibilityLabel, accent }: SwitchProps) {
  const { faction } = useFactionTheme()
  // A given accent wins over the faction's. Either shows only while the switch is on.
  const colour = accent ?? faction.accent
  return (
    <Pressable
      accessibilityRole="switch"
      accessibilityState={{ checked: value }}
      accessibilityLabel={accessibilityLabel}
      hitSlop={10}
      onPress={() => onValueChange(!value)}
      style={[styles.track, value && { borderColor: colour, backgroundColor: hexToRgba(colour, 0.55) }]}
    >
      <View style={[styles.knob, value && [styles.on, { backgroundColor: colour }]]} />
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  track: {
    width: 42,
    height: 24,
    justifyContent: 'center',
    paddingHorizontal: 2,
    borderWidth: 1,
    borderRadius: Radius.pill,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.well,
  },
  knob: { width: 18, height: 18, borderRadius: Radius.pill, backgroundColor: Palette.textMuted },
  on: { alignSelf: 'flex-end' },
}))
