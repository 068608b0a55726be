import { View } from 'react-native'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Radius, themedSheet } from '@/theme/tokens'
import { Icon } from './Icon'

interface TickProps {
  on: boolean
  /** Round if only one of several can be on. */
  round?: boolean
  /** Replaces the accent. */
  colour?: string
  /** Colour of the frame while off. */
  offColour?: string
  /** For an option that can't be chosen. */
  dashed?: boolean
}

/** The tick of a row that can be chosen. It shows the state; the row itself is what is pressed. */
export function Tick({ on, round = false, colour, offColour, dashed = false }: TickProps) {
  const { accent } = useFactionTheme().faction
  const tint = colour ?? accent
  return (
    <View
      style={[
        styles.box,
        round && styles.round,
        dashed && !on && styles.dashed,
        { borderColor: tint },
        on ? { backgroundColor: tint } : offColour !== undefined && { borderColor: offColour },
      ]}
    >
      {on && <Icon name="check" size={12} color={inkOn(tint)} />}
    </View>
  )
}

const styles = themedSheet(() => ({
  box: {
    width: 18,
    height: 18,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderRadius: Radius.xs,
  },
  round: { borderRadius: 9 },
  dashed: { borderStyle: 'dashed' },
}))
