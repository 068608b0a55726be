import { View } from 'react-native'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Radius, themedSheet } from '@/theme/tokens'
import { Icon } from '@/ui/Icon'

interface TickProps {
  on: boolean
  /** Where only one of several can be on. */
  round?: boolean
  colour?: string
}

/** The box that shows whether something is taken. */
export function Tick({ on, round = false, colour }: TickProps) {
  const { accent } = useFactionTheme().faction
  const tint = colour ?? accent
  return (
    <View style={[styles.box, round && styles.round, { borderColor: tint }, on && { backgroundColor: tint }]}>
      {on && <Icon name="check" size={12} color={inkOn(tint)} />}
    </View>
  )
}

const styles = themedSheet(() => ({
  box: {
    width: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderRadius: Radius.xs,
  },
  round: { borderRadius: 10 },
}))
