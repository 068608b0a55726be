import type { ReactNode } from 'react'
import { KeyboardAvoidingView, View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, SheetMaxWidth, Spacing, themedSheet } from '@/theme/tokens'
import { Modal } from './Modal'
import { SheetBackdrop } from './SwipeSheet'

interface DialogProps {
  visible: boolean
  /** Runs on a press beside the dialog and on the system's back action. */
  onClose: () => void
  /** Called for a press outside the dialog, instead of `onClose`. */
  onPressBeside?: () => void
  /** Runs once the dialog has gone. */
  onDismiss?: () => void
  children?: ReactNode
  testID?: string
}

/** A window with a card in the middle of the darkened page. */
export function Dialog({ visible, onClose, onDismiss, ...card }: DialogProps) {
  return (
    <Modal
      visible={visible}
      transparent
      animationType="fade"
      statusBarTranslucent
      onRequestClose={onClose}
      onDismiss={onDismiss}
    >
      <Card {...card} onPressBeside={card.onPressBeside ?? onClose} />
    </Modal>
  )
}

/** Drawn only while the dialog is open. */
function Card(props: Pick<DialogProps, 'children' | 'testID'> & { onPressBeside: () => void }) {
  const { onPressBeside, children, testID } = props
  useThemeRepaint()
  const { top, bottom } = useSafeAreaInsets()
  return (
    <KeyboardAvoidingView
      behavior="padding"
      style={[styles.page, { paddingTop: top + Spacing.three, paddingBottom: bottom + Spacing.three }]}
    >
      <SheetBackdrop onPress={onPressBeside} />
      <View style={styles.card} testID={testID}>
        {children}
      </View>
    </KeyboardAvoidingView>
  )
}

const styles = themedSheet(() => ({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', paddingHorizontal: Spacing.three },
  card: {
    width: '100%',
    maxWidth: SheetMaxWidth,
    maxHeight: '86%',
    gap: Spacing.three,
    padding: Spacing.four,
    borderWidth: 1,
    borderColor: Palette.lineStrong,
    borderRadius: Radius.lg,
    backgroundColor: Palette.surfaceElevated,
  },
}))
