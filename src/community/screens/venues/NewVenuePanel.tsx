/*
 * Form for adding a venue. The fields are kept in a draft, while the pin choice, the busy flag and
 * the error are plain state of the panel. Adding sends the fields, with coordinates if the pin is
 * on, and hands the created venue to `onDone`; a failure keeps the form and its draft.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { DraftNotice } from '@/account/DraftNotice'
import { useDraft } from '@/account/useDraft'
import type { GeoLocation } from '@/community/places'
import type { Venue } from '@/community/records'
import { createVenue } from '@/community/service/venues'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { CheckboxRow } from '@/ui/CheckboxRow'
import { FormPanel } from '@/ui/FormPanel'
import { Notice } from '@/ui/Notice'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { VenueFields, type VenueForm } from './VenueFields'

interface NewVenuePanelProps {
  userId: string
  /** The player's position, if the search is centred on it. */
  here: GeoLocation | undefined
  onDone: (venue: Venue) => void
  onCancel: () => void
}

/**
 * Counted after trimming, so two spaces don't pass as a name.
 */
const SHORTEST_NAME = 2

export function NewVenuePanel({ userId, here, onDone, onCancel }: NewVenuePanelProps) {
  // The city is filled in from the player's position if that is known, and stays editable.
  const draft = useDraft<VenueForm>('venue', {
    name: '',
    kind: 'store',
    address: '',
    city: here?.city ?? '',
    country: '',
  })
  const { form, change, forget } = draft
  // Read on the first render only: if `here` arrives later, the checkbox appears unticked.
  const [pinned, setPinned] = useState(here !== undefined)
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string>()

  const add = async () => {
    setBusy(true)
    setProblem(undefined)
    // `here` is checked again because it can go missing while `pinned` is still true. Without a
    // pin the request has no `lat` or `lng` at all.
    const pin = pinned && here ? { lat: here.lat, lng: here.lng } : {}
    const { data, error } = await createVenue(userId, { ...form, ...pin })
    setBusy(false)
    // Any error but `null` counts as a failure, so an empty text also ends here and gets the
    // general message.
    if (error !== null) return setProblem(error || tr('Could not add the venue. Try again.'))
    forget()
    onDone(data)
  }
  // Cancelling drops the draft too, so the next new venue starts from the defaults.
  const cancel = () => {
    forget()
    onCancel()
  }
  return (
    <FormPanel accent title={tr('New Venue')}>
      <DraftNotice of={draft} />
      <VenueFields offersHome form={form} change={change} />
      {here && (
        <CheckboxRow
          label={tr('Pin it at my current location{v}', { v: here.city ? ` (${here.city})` : '' })}
          on={pinned}
          onToggle={() => setPinned(!pinned)}
        />
      )}
      <Text variant="bodySm" tone="muted">
        {form.kind === 'home'
          ? tr('A home venue is private: only you see it, on your own games.')
          : tr('A public venue is picked by anyone logging a game there, and a club can claim it.')}
      </Text>
      <Notice variant="bodySm" tone="warning" text={problem} />
      <View style={rowStyles.buttons}>
        <AccentButton variant="ghost" title={tr('Cancel')} onPress={cancel} style={rowStyles.half} />
        <AccentButton
          title={busy ? tr('Adding…') : tr('Add the Venue')}
          disabled={busy || form.name.trim().length < SHORTEST_NAME}
          onPress={() => void add()}
          style={rowStyles.half}
        />
      </View>
    </FormPanel>
  )
}
