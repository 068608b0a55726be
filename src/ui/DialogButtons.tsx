import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from './AccentButton'

interface DialogButtonsProps {
  title: string
  disabled?: boolean
  onPress: () => void
  onCancel: () => void
  /** Draws Cancel without a frame. */
  quietCancel?: boolean
}

/** The foot of a dialog: leaves everything as it was, or carries out what was chosen. */
export function DialogButtons({ title, disabled, onPress, onCancel, quietCancel }: DialogButtonsProps) {
  return (
    <View style={styles.buttons}>
      <AccentButton
        variant={quietCancel ? 'ghost' : 'outline'}
        title={tr('Cancel')}
        onPress={onCancel}
        style={styles.button}
      />
      <AccentButton title={title} disabled={disabled} onPress={onPress} style={styles.button} />
    </View>
  )
}

const styles = themedSheet(() => ({
  buttons: { flexDirection: 'row', gap: Spacing.two },
  button: { flex: 1, paddingHorizontal: Spacing.two },
}))
