/*
 * A button opens a sheet in which the club's description, links and join policy are edited as a
 * draft. The form's starting values are kept beside the draft, and saving sends just the fields
 * that differ from them. A save that succeeds, or has nothing to send, forgets the draft and
 * closes the sheet, while an error is shown in the sheet and leaves the draft in place.
 */
import { useState } from 'react'
import { DraftNotice } from '@/account/DraftNotice'
import { useDraft } from '@/account/useDraft'
import { changedFields, isEmptyPatch } from '@/community/changes'
import type { Club } from '@/community/records'
import { updateClub } from '@/community/service/clubs'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Notice } from '@/ui/Notice'
import type { SheetProps } from '@/ui/PickerSheet'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { TextField } from '@/ui/TextField'
import { DescriptionField, JoinPolicyField } from './ClubFields'
import { useClub } from './useClub'

/**
 * Picks out the fields that this sheet edits. A text that is undefined becomes an empty string, so
 * the text fields start with a string.
 */
const formOf = ({ description = '', website = '', discord = '', joinPolicy }: Club) => ({
  description,
  website,
  discord,
  joinPolicy,
})

export function EditButton() {
  const sheet = useSheetController<'club'>()
  return (
    <>
      <AccentButton fullWidth variant="outline" title={tr('Edit the Club')} {...sheet.way('club')} />
      <SheetHost of={sheet}>{(_, isOpen) => <EditSheet visible={isOpen} onClose={sheet.close} />}</SheetHost>
    </>
  )
}

/** Edits the club's description and links, and who may join. */
function EditSheet({ visible, onClose }: SheetProps) {
  const { club, invitesPlayers, page } = useClub()
  // The initializer runs on the first render only, so the baseline stays put even if the club is
  // reloaded while the sheet is in use.
  const [before] = useState(() => formOf(club))
  // The key contains the club's id, so drafts for two clubs are stored under different keys.
  const draft = useDraft(`club ${club.id}`, before, before)
  const { form, change } = draft
  const [problem, setProblem] = useState<string>()
  // Runs on Cancel and after a save. The sheet's own onClose skips it, so closing that way doesn't
  // forget the draft here.
  const close = () => {
    draft.forget()
    onClose()
  }
  const save = async () => {
    setProblem(undefined)
    const changes = changedFields(form, before)
    // With nothing changed there is no request, and the sheet closes as it would after a save.
    if (isEmptyPatch(changes)) return close()
    const result = await page.act(() => updateClub(club.id, changes))
    // No result means neither success nor a refusal to show, so the sheet stays open with the
    // draft untouched.
    if (result?.error) setProblem(result.error)
    else if (result) close()
  }
  // Builds both link fields. The computed key patches the named field alone, so typing a website
  // leaves the Discord link as it is.
  const link = (label: string, field: 'website' | 'discord') => (
    <TextField
      accessibilityLabel={label}
      placeholder={label}
      autoCapitalize="none"
      autoCorrect={false}
      keyboardType="url"
      maxLength={200}
      value={form[field]}
      onChangeText={(text) => change({ [field]: text })}
    />
  )
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      onCancel={close}
      icon="community"
      eyebrow={tr('CLUB')}
      title={tr('Edit the Club')}
      primary={{
        title: page.busy ? tr('Saving…') : tr('Save'),
        disabled: page.busy,
        onPress: () => void save(),
      }}
    >
      <DraftNotice of={draft} />
      <DescriptionField value={form.description} onChange={(description) => change({ description })} />
      {link(tr('Website (https://)'), 'website')}
      {link(tr('Discord (https://)'), 'discord')}
      <JoinPolicyField
        value={form.joinPolicy}
        onChange={(joinPolicy) => change({ joinPolicy })}
        invitesPlayers={invitesPlayers}
      />
      <Notice tone="danger" text={problem} />
    </CrusadeSheet>
  )
}
