import { StyleSheet, View } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { hexToRgba } from '@/theme/colour'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from '../Icon'
import { Text } from '../Text'
import type { PressHandlers } from '../wayTo'

interface QuickActionProps extends PressHandlers {
  title: string
  sub: string
  icon: IconName
  accent: string
  width: number
  disabled?: boolean
}

/** Shrinks a title of one long word instead of breaking it before its last letter. */
const ONE_WORD = { numberOfLines: 1, adjustsFontSizeToFit: true, minimumFontScale: 0.7 }

/** A tile that leads to one feature. */
export function QuickAction({ title, sub, icon, accent, width, disabled, ...press }: QuickActionProps) {
  useThemeRepaint()
  return (
    <Pressable
      accessibilityRole="button"
      disabled={disabled}
      {...press}
      style={({ pressed }) => [
        styles.tile,
        { width },
        pressed && { borderColor: hexToRgba(accent, 0.6), backgroundColor: Palette.surfaceElevated },
      ]}
    >
      <Icon name={icon} size={26} color={accent} />
      <View>
        <Text variant="subheading" {...(/\s/.test(title) ? {} : ONE_WORD)}>
          {title}
        </Text>
        <Text variant="caption" tone="muted">
          {sub}
        </Text>
      </View>
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  tile: {
    minHeight: 104,
    justifyContent: 'space-between',
    gap: Spacing.two,
    padding: Spacing.three,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: Radius.md,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
}))
