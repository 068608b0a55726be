import { View } from 'react-native'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { ChoiceBox } from './ChoiceBox'
import { Icon, type IconName } from './Icon'
import { Text } from './Text'

interface ToggleBoxProps {
  icon: IconName
  label: string
  on?: boolean
  disabled?: boolean
  /** Colour while the switch is on, instead of the accent. */
  colour?: string
  onPress: () => void
}

/** A framed switch; its label says what is on, what a press would do, or why it can't be changed. */
export function ToggleBox({ icon, label, on = false, disabled = false, colour, onPress }: ToggleBoxProps) {
  const { accent } = useFactionTheme().faction
  const tint = colour ?? accent
  return (
    <ChoiceBox
      role="switch"
      on={on}
      accessibilityLabel={label}
      colour={tint}
      disabled={disabled}
      dim={disabled}
      onPress={onPress}
    >
      <View style={styles.row}>
        <Icon name={icon} size={16} color={on ? tint : Palette.textSecondary} />
        <Text variant="bodySm" color={on ? tint : undefined} numberOfLines={3} style={styles.text}>
          {label}
        </Text>
        {on && <Icon name="check" size={14} color={tint} />}
      </View>
    </ChoiceBox>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  text: { flex: 1 },
}))
