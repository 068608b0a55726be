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

/** A dialog that opens by itself: a card in the middle, which takes its turn with the others. */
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

/** Drawn only while the dialog is open, as most never are. */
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
