/*
 * Shows a sheet with one text field to change a list's name. The typed text lives in a draft
 * inside the form, and the caller hears of it only on saving. The button and the keyboard's submit
 * key share one save step, which closes the sheet whether or not the name changed.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { tg } from '@/i18n/content'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { CentredSheet } from '@/ui/CentredSheet'
import { SheetHeader } from '@/ui/SheetHeader'
import { TextField } from '@/ui/TextField'

/**
 * Applied both while typing and on saving, through the same cut.
 */
const LONGEST_NAME = 60

interface RenameProps {
  name: string
  onClose: () => void
  onRename: (name: string) => void
}

/**
 * Takes "visible" for the sheet alone; the form gets the other props.
 */
export function RenameSheet({ visible, ...props }: RenameProps & { visible: boolean }) {
  return (
    <CentredSheet visible={visible} onClose={props.onClose}>
      <SheetHeader eyebrow={tr('LIST')} title={tr('Rename List')} icon="edit" />
      <RenameForm {...props} />
    </CentredSheet>
  )
}

/** Made anew each time the sheet opens, so that it starts from the present name. */
function RenameForm({ name, onClose, onRename }: RenameProps) {
  // The given name is only the starting value: a later change of the prop doesn't touch the draft.
  const [draft, setDraft] = useState(name)
  const save = (text: string) => {
    // Trimmed after the cut, so that a space left at the cut's end goes too.
    const next = cutText(text, LONGEST_NAME).trim()
    // A blank or unchanged name is not reported. The blank check is needed here too, since the
    // submit key gets past the disabled Save button.
    if (next && next !== name) onRename(next)
    onClose()
  }
  return (
    <>
      <TextField
        accessibilityLabel={tr('List name')}
        autoFocus
        onChangeText={(text) => setDraft(cutText(text, LONGEST_NAME))}
        onSubmitEditing={({ nativeEvent }) => save(nativeEvent.text)}
        placeholder={tg(name)}
        returnKeyType="done"
        selectTextOnFocus
        value={draft}
      />
      <View style={styles.buttons}>
        <AccentButton variant="outline" title={tr('Cancel')} onPress={onClose} style={styles.button} />
        <AccentButton
          title={tr('Save')}
          disabled={!draft.trim()}
          onPress={() => save(draft)}
          style={styles.button}
        />
      </View>
    </>
  )
}

const styles = themedSheet(() => ({
  buttons: { flexDirection: 'row', gap: Spacing.two },
  button: { flex: 1, paddingHorizontal: Spacing.two },
}))
