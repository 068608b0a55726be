import { View } from 'react-native'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from './Icon'
import { Text } from './Text'
import type { PressHandlers } from './wayTo'

interface HeaderActionProps extends PressHandlers {
  icon?: IconName
  /** Drawn beside the icon. */
  title?: string
  accessibilityLabel: string
  disabled?: boolean
  /** For a switch: whether it is on. */
  checked?: boolean
}

/** A small action at the head of a panel. */
export function HeaderAction(props: HeaderActionProps) {
  const { icon, title, accessibilityLabel, disabled = false, checked, onPressIn, onPress } = props
  const { accent } = useFactionTheme().faction
  const colour = disabled ? Palette.textMuted : accent
  const isSwitch = checked !== undefined
  return (
    <Pressable
      accessibilityRole={isSwitch ? 'switch' : 'button'}
      accessibilityLabel={accessibilityLabel}
      accessibilityState={isSwitch ? { checked, disabled } : { disabled }}
      disabled={disabled}
      hitSlop={8}
      onPressIn={onPressIn}
      onPress={onPress}
      style={({ pressed }) => [styles.action, disabled && styles.disabled, pressed && styles.pressed]}
    >
      {icon && <Icon name={icon} size={18} color={colour} />}
      {title !== undefined && (
        <View>
          <Text variant="label" color={colour}>
            {title}
          </Text>
        </View>
      )}
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  action: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.one + 2,
    minWidth: 28,
    minHeight: 28,
  },
  disabled: { opacity: 0.4 },
  pressed: { opacity: 0.6 },
}))
