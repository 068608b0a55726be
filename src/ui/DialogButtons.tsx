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

/** The buttons at the end of a dialog: Cancel, and the one that carries out the choice. */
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
