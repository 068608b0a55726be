import { View } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from './Icon'
import { Text } from './Text'

interface CheckboxRowProps {
  on: boolean
  onToggle: () => void
  label: string
  accent?: string
}

export function CheckboxRow({ on, onToggle, label, accent }: CheckboxRowProps) {
  const { faction } = useFactionTheme()
  const colour = accent ?? faction.accent
  return (
    <Pressable
      accessibilityRole="checkbox"
      accessibilityState={{ checked: on }}
      accessibilityLabel={label}
      hitSlop={HIT_SLOP}
      onPress={onToggle}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <View style={[styles.box, on && { borderColor: colour, backgroundColor: colour }]}>
        {on && <Icon name="check" size={12} color={inkOn(colour)} />}
      </View>
      <Text variant="bodySm" tone="secondary" style={styles.label}>
        {label}
      </Text>
    </Pressable>
  )
}

const HIT_SLOP = { top: 12, bottom: 12, left: 6, right: 6 }

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, maxWidth: '100%' },
  pressed: { opacity: 0.7 },
  box: {
    width: 18,
    height: 18,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderRadius: Radius.xs,
    borderColor: Palette.lineStrong,
  },
  label: { flexShrink: 1 },
}))
