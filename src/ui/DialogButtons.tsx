import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { AccentButton } from './AccentButton'
import { rowStyles } from './rowStyles'

interface DialogButtonsProps {
  title: string
  disabled?: boolean
  onPress: () => void
  onCancel: () => void
  /** Draws Cancel without a frame. */
  quietCancel?: boolean
}

/** The foot of a dialog: Cancel, and the button that carries out what was chosen. */
export function DialogButtons({ title, disabled, onPress, onCancel, quietCancel }: DialogButtonsProps) {
  return (
    <View style={rowStyles.buttons}>
      <AccentButton
        variant={quietCancel ? 'ghost' : 'outline'}
        title={tr('Cancel')}
        onPress={onCancel}
        style={rowStyles.half}
      />
      <AccentButton title={title} disabled={disabled} onPress={onPress} style={rowStyles.half} />
    </View>
  )
}
