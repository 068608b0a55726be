/*
 * Edits an existing venue and offers to delete it where the caller allows that. The fields live in
 * a draft that starts from the venue's values, while a new pin is held apart until the player
 * saves. Saving sends only what differs from the starting values, plus the new pin. The editor
 * closes after a success or if there was nothing to send, and stays open with a message after an
 * error.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { DraftNotice } from '@/account/DraftNotice'
import { useDraft } from '@/account/useDraft'
import { changedFields, isEmptyPatch } from '@/community/changes'
import type { VenuePage } from '@/community/clubPage'
import type { Coordinates } from '@/community/places'
import type { Venue } from '@/community/records'
import { locateForMapPin } from '@/community/service/location'
import { updateVenue } from '@/community/service/venues'
import type { LoadedPage } from '@/community/useLoadedPage'
import { tr } from '@/i18n/tr'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { FormPanel } from '@/ui/FormPanel'
import { Notice } from '@/ui/Notice'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { notLocatedText } from '../communityTexts'
import { VenueFields } from './VenueFields'

interface VenueEditorProps {
  venue: Venue
  page: LoadedPage<VenuePage>
  /** Missing if the venue can't be deleted. */
  onDelete?: () => void
  /** Why the venue can't be deleted. */
  deleteBlocked: string
  onClose: () => void
}

const SHORTEST_NAME = 2

export function VenueEditor({ venue, page, onDelete, deleteBlocked, onClose }: VenueEditorProps) {
  // Missing parts become empty strings, so the form fields always start with a text and can be
  // compared with what is typed.
  const { name, kind, address = '', city = '', country = '' } = venue
  // Fixed at the first render. It is both the start of the draft and the base for finding changes,
  // so a reload of `venue` during editing doesn't shift the comparison.
  const [before] = useState({ name, kind, address, city, country, website: venue.website ?? '' })
  const draft = useDraft(`venue ${venue.id}`, before, before)
  const { form, change } = draft
  // Not part of the draft: leaving the editor without saving loses the new pin.
  const [moved, setMoved] = useState<Coordinates>()
  const [locating, setLocating] = useState(false)
  const [problem, setProblem] = useState<string>()
  const close = () => {
    draft.forget()
    onClose()
  }

  // Only remembers the position; nothing is sent before `save`. If locating fails, a pin found
  // earlier is kept.
  const move = async () => {
    setProblem(undefined)
    setLocating(true)
    const place = await locateForMapPin()
    setLocating(false)
    // Copies the two coordinates alone, since `moved` is spread into the request and other fields
    // of `place` would go along.
    if (place) setMoved({ lat: place.lat, lng: place.lng })
    else setProblem(notLocatedText())
  }
  const save = async () => {
    // Checked on the press, with a message, so the Save button stays enabled for a name that is
    // too short.
    if (form.name.trim().length < SHORTEST_NAME) {
      setProblem(tr('Give the venue a name.'))
      return
    }
    setProblem(undefined)
    // Spreading `moved` adds nothing while it is undefined. If just the city was edited and the
    // pin moved, the request holds `city`, `lat` and `lng`.
    const changes = { ...changedFields(form, before), ...moved }
    // With nothing changed there is no request, and the editor closes as it does after a
    // successful save.
    if (isEmptyPatch(changes)) return close()
    const result = await page.act(() => updateVenue(venue.id, changes))
    if (result?.error) setProblem(result.error)
    else if (result) close()
  }
  // Locating comes first, so a second attempt shows its progress even though a pin has already
  // been moved.
  const moveTitle = () => {
    if (locating) return tr('Locating…')
    return moved ? tr('Pin moved. Save to keep it.') : tr('◉ Move the pin to my current location')
  }
  return (
    <FormPanel accent title={tr('Edit the Venue')}>
      <DraftNotice of={draft} />
      <VenueFields form={form} change={change} offersHome={venue.visibility === 'private'} />
      <TextField
        accessibilityLabel={tr('Website (https://)')}
        placeholder={tr('Website (https://)')}
        autoCapitalize="none"
        autoCorrect={false}
        keyboardType="url"
        maxLength={200}
        value={form.website}
        onChangeText={(website) => change({ website })}
      />
      {venue.lat !== undefined && (
        <AccentButton
          fullWidth
          variant="outline"
          title={moveTitle()}
          disabled={locating}
          onPress={() => void move()}
        />
      )}
      <Notice variant="bodySm" tone="warning" text={problem} />
      <View style={rowStyles.buttons}>
        <AccentButton variant="ghost" title={tr('Cancel')} onPress={close} style={rowStyles.half} />
        <AccentButton
          title={page.busy ? tr('Saving…') : tr('Save')}
          disabled={page.busy}
          onPress={() => void save()}
          style={rowStyles.half}
        />
      </View>
      {onDelete ? (
        <AccentButton
          fullWidth
          variant="ghost"
          accentColor={Palette.danger}
          title={tr('Delete the Venue')}
          onPress={onDelete}
        />
      ) : (
        <Text variant="caption" tone="muted">
          {deleteBlocked}
        </Text>
      )}
    </FormPanel>
  )
}
