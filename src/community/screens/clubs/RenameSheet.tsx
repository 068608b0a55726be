/*
 * A button opens a sheet that renames the club. Saving is possible from the button and from the
 * keyboard, and both go through the same test for a real change. The sheet closes on success and
 * stays open with the message on an error.
 */
import { useState } from 'react'
import { CLUB_NAME_MAX, updateClub } from '@/community/service/clubs'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Notice } from '@/ui/Notice'
import type { SheetProps } from '@/ui/PickerSheet'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { TextField } from '@/ui/TextField'
import { useClub } from './useClub'

/**
 * Applies to the name without its outer spaces.
 */
const SHORTEST_NAME = 2

export function RenameButton() {
  const sheet = useSheetController<'name'>()
  return (
    <>
      <AccentButton fullWidth variant="outline" title={tr('Rename the Club')} {...sheet.way('name')} />
      <SheetHost of={sheet}>
        {(_, isOpen) => <RenameSheet visible={isOpen} onClose={sheet.close} />}
      </SheetHost>
    </>
  )
}

function RenameSheet({ visible, onClose }: SheetProps) {
  const { club, page } = useClub()
  // Starts from the present name. Typed text is plain state and not a draft, so nothing here
  // stores it for later.
  const [name, setName] = useState(club.name)
  const [problem, setProblem] = useState<string>()
  // Both tests ignore outer spaces. For a club named "Dice", typing " Dice " is no change, and " D
  // " is too short.
  const changed = name.trim().length >= SHORTEST_NAME && name.trim() !== club.name
  const save = async () => {
    // The disabled button doesn't stop the keyboard's done key, which calls save directly, so the
    // test is needed here too.
    if (!changed) return
    setProblem(undefined)
    const result = await page.act(() => updateClub(club.id, { name }))
    // No result counts neither as an error nor as success, so the sheet stays open with the typed
    // name.
    if (result?.error) setProblem(result.error)
    else if (result) onClose()
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      icon="community"
      eyebrow={tr('CLUB')}
      title={tr('Rename the Club')}
      caption={tr('Renaming keeps the club’s link and join QR.')}
      primary={{ title: tr('Save'), disabled: !changed, onPress: () => void save() }}
    >
      <TextField
        autoFocus
        selectTextOnFocus
        accessibilityLabel={tr('Club name')}
        placeholder={club.name}
        returnKeyType="done"
        maxLength={CLUB_NAME_MAX}
        value={name}
        onChangeText={setName}
        onSubmitEditing={() => void save()}
      />
      <Notice tone="danger" text={problem} />
    </CrusadeSheet>
  )
}
