import type { ReactNode } from 'react'
import { KeyboardAvoidingView, View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Modal } from '@/ui/Modal'

interface PromptCardProps {
  visible: boolean
  /** The system's back action. */
  onRequestClose: () => void
  children: ReactNode
}

/** A dialog that opens by itself: a card in the middle, which takes its turn with the others. */
export function PromptCard({ visible, onRequestClose, children }: PromptCardProps) {
  useThemeRepaint()
  return (
    <Modal
      visible={visible}
      transparent
      animationType="fade"
      statusBarTranslucent
      onRequestClose={onRequestClose}
    >
      <KeyboardAvoidingView behavior="padding" style={styles.veil}>
        <View style={styles.card}>{children}</View>
      </KeyboardAvoidingView>
    </Modal>
  )
}

const styles = themedSheet(() => ({
  veil: {
    flex: 1,
    justifyContent: 'center',
    alignItems: 'center',
    padding: Spacing.four,
    backgroundColor: Palette.veil,
  },
  card: {
    width: '100%',
    maxWidth: 420,
    gap: Spacing.three,
    padding: Spacing.four,
    borderWidth: 1,
    borderColor: Palette.lineStrong,
    borderRadius: Radius.lg,
    backgroundColor: Palette.surface,
  },
}))
