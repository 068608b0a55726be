import { View } from 'react-native'
import { rollD6 } from '@/basics/dice'
import { joinWithColon, tr } from '@/i18n/tr'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from './Chip'
import { IconButton } from './IconButton'

interface D6PickerProps {
  value?: number
  /** Also called when the chosen face is pressed again. */
  onChange: (face: number) => void
  /** Name of the roll, for screen readers. */
  label?: string
}

const FACES = [1, 2, 3, 4, 5, 6]

/** Asks for the result of one die. The player rolls it on the table, or lets the app roll. */
export function D6Picker({ value, onChange, label }: D6PickerProps) {
  useThemeRepaint()
  return (
    <View style={styles.row}>
      {FACES.map((face) => (
        <Chip
          key={face}
          small
          variant="stat"
          label={String(face)}
          accessibilityLabel={label === undefined ? String(face) : joinWithColon(label, face)}
          on={face === value}
          onPress={() => onChange(face)}
          style={styles.face}
        />
      ))}
      <IconButton icon="dice" label={tr('Roll for me')} onPress={() => onChange(rollD6())} />
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one + 2 },
  face: { flex: 1, minWidth: 0, paddingHorizontal: 0 },
}))
