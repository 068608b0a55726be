import { useState } from 'react'
import { tg } from '@/i18n/content'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { LIST_NAME_MAX } from '@/lists/listNames'
import { Dialog } from '@/ui/Dialog'
import { DialogButtons } from '@/ui/DialogButtons'
import { SheetHeader } from '@/ui/SheetHeader'
import { TextField } from '@/ui/TextField'

interface RenameProps {
  name: string
  onClose: () => void
  onRename: (name: string) => void
}

export function RenameDialog({ visible, ...props }: RenameProps & { visible: boolean }) {
  return (
    <Dialog visible={visible} onClose={props.onClose}>
      <SheetHeader eyebrow={tr('LIST')} title={tr('Rename List')} icon="edit" />
      <RenameForm {...props} />
    </Dialog>
  )
}

/** Made anew each time the dialog opens, so that it starts from the present name. */
function RenameForm({ name, onClose, onRename }: RenameProps) {
  const [draft, setDraft] = useState(name)
  const save = (text: string) => {
    const next = cutText(text, LIST_NAME_MAX).trim()
    if (next && next !== name) onRename(next)
    onClose()
  }
  return (
    <>
      <TextField
        accessibilityLabel={tr('List name')}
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
