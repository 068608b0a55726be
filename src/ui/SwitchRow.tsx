/*
 * Lays out a setting as an icon, a title over its caption, and a switch, all driven by the value
 * passed in. The row stores nothing: the switch hands the wanted value straight to `onChange` and
 * has the title as its accessibility label.
 */
import { View } from 'react-native'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from './Icon'
import { Switch } from './Switch'
import { Text } from './Text'

export interface SwitchRowProps {
  icon: IconName
  title: string
  /** Explains what the switch does, or shows its state. */
  caption: string
  value: boolean
  onChange: (value: boolean) => void
  accent?: string
}

/** A setting with its switch at the right. */
export function SwitchRow({ icon, title, caption, value, onChange, ...look }: SwitchRowProps) {
  const { faction } = useFactionTheme()
  // Settled here so that icon and switch share one colour. The icon is muted while the value is
  // false.
  const { accent = faction.accent } = look
  return (
    <View style={styles.row}>
      <Icon name={icon} size={17} color={value ? accent : Palette.textMuted} />
      <View style={styles.texts}>
        <Text variant="bodySm">{title}</Text>
        <Text variant="caption" tone="muted">
          {caption}
        </Text>
      </View>
      <Switch accent={accent} accessibilityLabel={title} value={value} onValueChange={onChange} />
    </View>
  )
}

const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two + 2,
    paddingHorizontal: Spacing.twoAndHalf,
  },
  texts: { flex: 1, minWidth: 0 },
}))
