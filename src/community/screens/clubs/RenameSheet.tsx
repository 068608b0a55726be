import { useState } from 'react'
import { CLUB_NAME_MAX, updateClub } from '@/community/service/clubs'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Notice } from '@/ui/Notice'
import { TextField } from '@/ui/TextField'
import { useClub } from './useClub'

const SHORTEST_NAME = 2

export function RenameButton() {
  const { club, page } = useClub()
  const [name, setName] = useState<string>()
  const [problem, setProblem] = useState<string>()
  const close = () => setName(undefined)
  const typed = name ?? ''
  const changed = typed.trim().length >= SHORTEST_NAME && typed.trim() !== club.name
  const save = async () => {
    if (!changed) return
    setProblem(undefined)
    const result = await page.act(() => updateClub(club.id, { name: typed }))
    if (result?.error) setProblem(result.error)
    else if (result) close()
  }
  return (
    <>
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Rename the Club')}
        onPress={() => {
          setProblem(undefined)
          setName(club.name)
        }}
      />
      <CrusadeSheet
        visible={name !== undefined}
        onClose={close}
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
          value={typed}
          onChangeText={setName}
          onSubmitEditing={() => void save()}
        />
        <Notice tone="danger" text={problem} />
      </CrusadeSheet>
    </>
  )
}
