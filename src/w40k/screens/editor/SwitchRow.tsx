import { View } from 'react-native'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from '@/ui/Icon'
import { Text } from '@/ui/Text'
import { ChoiceBox } from './ChoiceBox'

interface SwitchRowProps {
  icon: IconName
  text: string
  on?: boolean
  disabled?: boolean
  /** In place of the accent, while on. */
  colour?: string
  onPress: () => void
}

/** A mark that a unit bears or not; the text says which, and why it can't be changed. */
export function SwitchRow({ icon, text, on = false, disabled = false, colour, onPress }: SwitchRowProps) {
  const { accent } = useFactionTheme().faction
  const tint = colour ?? accent
  return (
    <ChoiceBox
      role="switch"
      label={text}
      chosen={on}
      colour={tint}
      disabled={disabled}
      dim={disabled}
      onPress={onPress}
    >
      <View style={styles.row}>
        <Icon name={icon} size={16} color={on ? tint : Palette.textSecondary} />
        <Text variant="bodySm" color={on ? tint : undefined} numberOfLines={3} style={styles.text}>
          {text}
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
