/*
 * Lets the player edit a list's name in a dialog. `RenameForm` holds the draft, and both the Save
 * button and the keyboard's done key end in `save`, which reports a changed name and then closes
 * the dialog.
 */
import { useState } from 'react'
import { tg } from '@/i18n/content'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { Dialog } from '@/ui/Dialog'
import { DialogButtons } from '@/ui/DialogButtons'
import { SheetHeader } from '@/ui/SheetHeader'
import { TextField } from '@/ui/TextField'
import { LIST_NAME_MAX } from './listNames'

interface RenameProps {
  name: string
  /** Label of the name's field, for screen readers. */
  label: string
  onClose: () => void
  onRename: (name: string) => void
}

interface RenameDialogProps extends RenameProps {
  visible: boolean
  eyebrow: string
  title: string
}

export function RenameDialog({ visible, eyebrow, title, ...props }: RenameDialogProps) {
  return (
    <Dialog visible={visible} onClose={props.onClose}>
      <SheetHeader eyebrow={eyebrow} title={title} icon="edit" />
      <RenameForm {...props} />
    </Dialog>
  )
}

/** Mounted each time the dialog opens, so that it starts from the present name. */
function RenameForm({ name, label, onClose, onRename }: RenameProps) {
  const [draft, setDraft] = useState(name)
  const save = (text: string) => {
    // The done key passes the field's own text, not the draft, so it is cut here too. Trimming
    // comes last, since the cut may leave a space at the end.
    const next = cutText(text, LIST_NAME_MAX).trim()
    // Blank or unchanged text closes the dialog without a rename. Save is disabled for a blank
    // draft, but the done key isn't.
    if (next && next !== name) onRename(next)
    onClose()
  }
  return (
    <>
      <TextField
        accessibilityLabel={label}
        autoFocus
        onChangeText={(text) => setDraft(cutText(text, LIST_NAME_MAX))}
        onSubmitEditing={({ nativeEvent }) => save(nativeEvent.text)}
        placeholder={tg(name)}
        returnKeyType="done"
        selectTextOnFocus
        value={draft}
      />
      <DialogButtons
        title={tr('Save')}
        disabled={!draft.trim()}
        onPress={() => save(draft)}
        onCancel={onClose}
      />
    </>
  )
}
