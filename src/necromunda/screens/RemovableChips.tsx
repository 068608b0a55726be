import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'

interface RemovableChipsProps {
  items: readonly string[]
  onRemove: (at: number, item: string) => void
}

/** Short texts that are removed when pressed. The same text may occur twice. */
export function RemovableChips({ items, onRemove }: RemovableChipsProps) {
  useThemeRepaint()
  if (!items.length) return null
  return (
    <View style={rowStyles.pills}>
      {items.map((item, at) => (
        <Pressable
          key={at}
          accessibilityRole="button"
          accessibilityLabel={tr('Remove {name}', { name: item })}
          hitSlop={4}
          // Ignore the second tap of a double tap: it would remove the next text.
          onPress={singleTap(() => onRemove(at, item))}
          style={({ pressed }) => [styles.chip, pressed && styles.pressed]}
        >
          <Text variant="bodySm" style={styles.text}>
            {item}
          </Text>
          <Icon name="close" size={12} color={Palette.textMuted} />
        </Pressable>
      ))}
    </View>
  )
}

const styles = themedSheet(() => ({
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two,
    maxWidth: '100%',
    minHeight: 36,
    paddingHorizontal: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.xl,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surfaceElevated,
  },
  pressed: { opacity: 0.7 },
  text: { flexShrink: 1 },
}))
