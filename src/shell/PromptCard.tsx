import type { ReactNode } from 'react'
import { KeyboardAvoidingView, ScrollView, View } from 'react-native'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Modal } from '@/ui/Modal'

interface PromptCardProps {
  visible: boolean
  /** Called on the system's back action. */
  onRequestClose: () => void
  children: ReactNode
}

/**
 * A dialog that opens by itself, as a card in the middle of the screen. If several want to open, they do so one after
 * the other.
 */
export function PromptCard({ visible, onRequestClose, children }: PromptCardProps) {
  return (
    <Modal
      visible={visible}
      transparent
      animationType="fade"
      statusBarTranslucent
      onRequestClose={onRequestClose}
    >
      <Card>{children}</Card>
    </Modal>
  )
}

/** A component of its own, so that it only renders while the dialog is open. Most never open. */
function Card({ children }: { children: ReactNode }) {
  useThemeRepaint()
  return (
    <KeyboardAvoidingView behavior="padding" style={styles.veil}>
      <View style={styles.card}>
        <ScrollView
          style={styles.scroll}
          contentContainerStyle={styles.content}
          keyboardShouldPersistTaps="handled"
        >
          {children}
        </ScrollView>
      </View>
    </KeyboardAvoidingView>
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
    maxHeight: '100%',
    borderWidth: 1,
    borderColor: Palette.lineStrong,
    borderRadius: Radius.lg,
    backgroundColor: Palette.surface,
  },
  scroll: { flexGrow: 0 },
  content: { gap: Spacing.three, padding: Spacing.four },
}))
