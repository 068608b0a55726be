/*
 * Lets the player choose the folder of one list in a dialog. The sheet holds no folder data of its
 * own: the caller passes the existing folders and the current one, and gets the choice back
 * through `onPick`. Tapping a row and creating a new folder both end in `pick`, which reports the
 * choice and then closes the sheet. The only state is the name being typed.
 */
import { useState } from 'react'
import { ScrollView, View } from 'react-native'
import { norm } from '@/basics/names'
import { cutText } from '@/i18n/cutText'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { ChoiceCheck, ChoiceRow, choiceListStyle } from '@/ui/ChoiceRow'
import { Dialog } from '@/ui/Dialog'
import { Icon } from '@/ui/Icon'
import { Labelled } from '@/ui/Labelled'
import { SheetHeader } from '@/ui/SheetHeader'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { FOLDER_NAME_MAX, folderName } from '@/w40k/lists/folders'

interface FolderChoiceProps {
  /** Name of the list, as shown. */
  listName: string
  /** The list's folder. */
  current: string | undefined
  folders: readonly string[]
  /**
   * Gets the folder's name, or undefined to take the list out of its folder. A new folder is
   * reported in the same way as an existing one.
   */
  onPick: (folder: string | undefined) => void
  onClose: () => void
}

/** Moves a list into a folder, into a new one or out of its folder. */
export function ListFolderSheet({ visible, ...choice }: FolderChoiceProps & { visible: boolean }) {
  return (
    <Dialog visible={visible} onClose={choice.onClose} testID="folder-sheet">
      <FolderChoice {...choice} />
    </Dialog>
  )
}

function FolderChoice({ listName, current, folders, onPick, onClose }: FolderChoiceProps) {
  const { accent } = useFactionTheme().faction
  const [typed, setTyped] = useState('')
  // The typed name as it would be stored. While it is empty, the Create button is disabled and
  // `create` does nothing.
  const created = folderName(typed)

  const pick = (folder: string | undefined) => {
    onPick(folder)
    onClose()
  }
  // The keyboard's Done key calls this too, and it isn't covered by the button's disabled state,
  // so the name has to be checked here as well.
  const create = () => {
    if (created) pick(created)
  }
  // Compares normalised names, so that a folder is still marked when its spelling differs from the
  // list's own in ways that `norm` ignores. A list without a folder compares as an empty name.
  const isCurrent = (folder: string) => norm(folder) === norm(current ?? '')

  return (
    <>
      <SheetHeader eyebrow={tr('LIST')} icon="folder" title={tr('Move to Folder')} caption={listName} />
      <ScrollView
        style={styles.scroll}
        contentContainerStyle={choiceListStyle}
        keyboardShouldPersistTaps="handled"
      >
        <ChoiceRow selected={!current} onPress={() => pick(undefined)}>
          <Text style={styles.name}>{tr('No Folder')}</Text>
          {!current && <ChoiceCheck on />}
        </ChoiceRow>
        {folders.map((folder) => (
          <ChoiceRow key={folder} selected={isCurrent(folder)} onPress={() => pick(folder)}>
            <Icon name="folder" size={16} color={isCurrent(folder) ? accent : Palette.textSecondary} />
            <Text numberOfLines={1} style={styles.name}>
              {folder}
            </Text>
            {isCurrent(folder) && <ChoiceCheck on />}
          </ChoiceRow>
        ))}
      </ScrollView>
      <Labelled label={tr('New Folder')}>
        <View style={styles.row}>
          <View style={styles.name}>
            <TextField
              accessibilityLabel={tr('New folder name')}
              placeholder={tr('Folder name')}
              value={typed}
              onChangeText={(text) => setTyped(cutText(text, FOLDER_NAME_MAX))}
              returnKeyType="done"
              onSubmitEditing={create}
            />
          </View>
          <AccentButton
            size="sm"
            title={tr('Create')}
            disabled={!created}
            onPress={create}
            style={styles.button}
          />
        </View>
      </Labelled>
      <AccentButton fullWidth variant="ghost" title={tr('Cancel')} onPress={onClose} />
    </>
  )
}

/**
 * `scroll` is as tall as its rows but may shrink, so a long list of folders scrolls and leaves the
 * field and buttons below in view. `minWidth: 0` in `name` lets a long folder name be cut off
 * instead of pushing the check mark out of the row.
 */
const styles = themedSheet(() => ({
  scroll: { flexShrink: 1, flexGrow: 0 },
  name: { flex: 1, minWidth: 0 },
  row: { flexDirection: 'row', alignItems: 'stretch', gap: Spacing.two },
  button: { paddingHorizontal: Spacing.three },
}))
