import { useState } from 'react'
import { changesOf, isEmpty } from '@/community/changes'
import type { Club } from '@/community/records'
import { updateClub } from '@/community/service/clubs'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Notice } from '@/ui/Notice'
import { TextField } from '@/ui/TextField'
import { DescriptionField, JoinPolicyField } from './ClubFields'
import { useClub } from './useClub'

const formOf = ({ description = '', website = '', discord = '', joinPolicy }: Club) => ({
  description,
  website,
  discord,
  joinPolicy,
})
type Form = ReturnType<typeof formOf>

/** What the club says about itself, and who may join. */
export function EditButton() {
  const { club, invitesPlayers, page } = useClub()
  const [form, setForm] = useState<Form>()
  const [before, setBefore] = useState<Form>()
  const [problem, setProblem] = useState<string>()
  const shown = form ?? formOf(club)
  const change = (patch: Partial<Form>) => setForm({ ...shown, ...patch })
  const close = () => setForm(undefined)
  const save = async () => {
    setProblem(undefined)
    const changes = changesOf(shown, before ?? shown)
    if (isEmpty(changes)) return close()
    const result = await page.act(() => updateClub(club.id, changes))
    if (result?.error) setProblem(result.error)
    else if (result) close()
  }
  const link = (label: string, field: 'website' | 'discord') => (
    <TextField
      accessibilityLabel={label}
      placeholder={label}
      autoCapitalize="none"
      autoCorrect={false}
      keyboardType="url"
      maxLength={200}
      value={shown[field]}
      onChangeText={(text) => change({ [field]: text })}
    />
  )
  return (
    <>
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Edit the Club')}
        onPress={() => {
          setProblem(undefined)
          setBefore(formOf(club))
          setForm(formOf(club))
        }}
      />
      <CrusadeSheet
        visible={form !== undefined}
        onClose={close}
        icon="community"
        eyebrow={tr('CLUB')}
        title={tr('Edit the Club')}
        primary={{
          title: page.busy ? tr('Saving…') : tr('Save'),
          disabled: page.busy,
          onPress: () => void save(),
        }}
      >
        <DescriptionField value={shown.description} onChange={(description) => change({ description })} />
        {link(tr('Website (https://)'), 'website')}
        {link(tr('Discord (https://)'), 'discord')}
        <JoinPolicyField
          value={shown.joinPolicy}
          onChange={(joinPolicy) => change({ joinPolicy })}
          invitesPlayers={invitesPlayers}
        />
        <Notice tone="danger" text={problem} />
      </CrusadeSheet>
    </>
  )
}
