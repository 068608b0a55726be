import { type ReactNode, useEffect, useRef, useState } from 'react'
import { Keyboard, ScrollView } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from './AccentButton'
import { Dialog } from './Dialog'
import { DialogButtons } from './DialogButtons'
import type { IconName } from './Icon'
import { SheetHeader } from './SheetHeader'
import { FieldsToSaveContext, TypingContext, useFieldsToSave } from './typedText'
import { useSheetHead } from './useSheetHead'

interface CrusadeSheetProps {
  visible: boolean
  /** The sheet never closes by itself: the owner has to set `visible`. */
  onClose: () => void
  /** Called by the Cancel button instead of `onClose`, for a player who discards what they have entered. */
  onCancel?: () => void
  eyebrow: string
  icon?: IconName
  title: string
  caption?: string
  chip?: string
  children?: ReactNode
  /** Key of the list that the sheet currently shows. When the key changes, the sheet scrolls back to the top. */
  page?: string
  /** The button that saves. Without it, the sheet only has a Close button. */
  primary?: { title: string; disabled?: boolean; onPress: () => void }
  /** Between the content, which scrolls, and the buttons. */
  footer?: ReactNode
  testID?: string
}

/**
 * The dialog for a form or a list of choices, in any game. Once the player has entered a text or number to be saved, a
 * press beside the dialog no longer closes it.
 */
export function CrusadeSheet(props: CrusadeSheetProps) {
  const {
    visible,
    onClose,
    onCancel = onClose,
    eyebrow,
    icon = 'crusade',
    title,
    caption,
    chip,
    primary,
    footer,
  } = props
  const { fields, afterFields } = useFieldsToSave()
  const action = useRef<() => void>(undefined)
  action.current = primary?.disabled ? undefined : primary?.onPress
  const typed = useRef(false)
  const [onTyping] = useState(() => () => {
    typed.current = true
  })
  useEffect(() => {
    if (!visible) typed.current = false
  }, [visible])
  const pressBeside = () => {
    if (Keyboard.isVisible()) Keyboard.dismiss()
    else if (!primary || !typed.current) onClose()
  }
  const { above, within } = useSheetHead(
    <SheetHeader eyebrow={eyebrow} icon={icon} title={title} caption={caption} chip={chip} />,
  )
  return (
    <Dialog visible={visible} onClose={onClose} onPressBeside={pressBeside} testID={props.testID}>
      {above}
      <FieldsToSaveContext value={fields}>
        <ScrollView
          key={props.page}
          keyboardShouldPersistTaps="handled"
          style={styles.body}
          contentContainerStyle={styles.content}
        >
          {within}
          <TypingContext value={onTyping}>{props.children}</TypingContext>
        </ScrollView>
        {footer}
      </FieldsToSaveContext>
      {primary ? (
        <DialogButtons
          quietCancel
          title={primary.title}
          disabled={primary.disabled}
          onPress={afterFields(() => action.current?.())}
          onCancel={onCancel}
        />
      ) : (
        <AccentButton fullWidth variant="ghost" title={tr('Close')} onPress={onClose} />
      )}
    </Dialog>
  )
}

const styles = themedSheet(() => ({
  body: { flexShrink: 1, flexGrow: 0 },
  content: { gap: Spacing.two },
}))
