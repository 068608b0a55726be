import { useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { Tick } from '@/ui/Tick'
import { SecondaryScoring } from '../missions/SecondaryScoring'

interface FixedMissionRowProps {
  name: string
  chosen: boolean
  /** Whether the side already has as many missions as it can play. */
  full: boolean
  /** Whether the battle has begun, so that nothing can be changed. */
  locked: boolean
  tint: string
  onToggle: () => void
}

/** A Fixed mission with a checkbox. Tapping its name shows how it scores. */
export function FixedMissionRow({ name, chosen, full, locked, tint, onToggle }: FixedMissionRowProps) {
  useThemeRepaint()
  const [open, setOpen] = useState(false)
  const action = chosen ? tr('Deselect') : tr('Select')
  return (
    <View style={styles.frame}>
      <View style={styles.head}>
        <Pressable
          accessibilityRole="checkbox"
          accessibilityState={{ checked: chosen, disabled: locked }}
          accessibilityLabel={`${action} ${tg(name)}`}
          disabled={locked}
          hitSlop={13}
          onPress={onToggle}
          style={!chosen && (full || locked) && styles.dim}
        >
          <Tick on={chosen} colour={tint} />
        </Pressable>
        <Pressable
          accessibilityRole="button"
          accessibilityState={{ expanded: open }}
          onPress={() => setOpen(!open)}
          style={styles.name}
        >
          <Text numberOfLines={1} style={styles.text}>
            {tg(name)}
          </Text>
          <Icon name={open ? 'chevron-down' : 'chevron-right'} size={16} color={Palette.textMuted} />
        </Pressable>
      </View>
      {open && <SecondaryScoring name={name} mode="fixed" />}
    </View>
  )
}

const styles = themedSheet(() => ({
  frame: {
    gap: Spacing.two,
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.one,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
  },
  head: { flexDirection: 'row', alignItems: 'center', gap: Spacing.three },
  dim: { opacity: 0.4 },
  name: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: Spacing.two, minHeight: 44 },
  text: { flex: 1 },
}))
