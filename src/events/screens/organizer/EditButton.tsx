/*
 * Lets an organizer change the event's details in a sheet. The event and its venue make up the
 * stored form, the draft's changes are laid over it, and the result is checked and sent as a patch
 * of what differs. A draft is forgotten after saving or cancelling.
 */
import { useState } from 'react'
import { DraftNotice } from '@/account/DraftNotice'
import { useDraft } from '@/account/useDraft'
import { changedFields } from '@/community/changes'
import type { Venue } from '@/community/records'
import { getVenue } from '@/community/service/venues'
import { useQuery } from '@/community/useQuery'
import { updateEvent } from '@/events/service/organizing'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { Notice } from '@/ui/Notice'
import type { SheetProps } from '@/ui/PickerSheet'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { EventFields } from '../EventFields'
import { useEvent, useEventAction } from '../EventProvider'
import { type EventForm, eventFormOf, eventPatchOf, formProblem } from '../eventForm'

/** Edits what was entered when the event was created. */
export function EditButton({ busy }: { busy: boolean }) {
  const { venueId } = useEvent().event
  // The stored form needs the venue, so the button waits until it has loaded or failed to load. An
  // event without a venue doesn't wait.
  const venue = useQuery(venueId, () => getVenue(venueId!))
  const sheet = useSheetController<'event'>()
  return (
    <>
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Edit the Event')}
        disabled={busy || (venueId !== undefined && !venue.data && !venue.error)}
        {...sheet.way('event')}
      />
      <SheetHost of={sheet}>
        {(_, isOpen) => <EditSheet venue={venue.data} visible={isOpen} onClose={sheet.close} />}
      </SheetHost>
    </>
  )
}

function EditSheet({ venue, visible, onClose }: SheetProps & { venue: Venue | null | undefined }) {
  const { event, pairings, matches, userId } = useEvent()
  const { busy, problem, run } = useEventAction()
  // Built anew on each render, so that fields this organizer hasn't touched follow a reload of the
  // event.
  const stored = eventFormOf(event, venue ?? undefined)
  /** Holds only the fields that this organizer has changed, so that saving doesn't undo another organizer's changes. */
  const draft = useDraft<Partial<EventForm>>(`event ${event.id}`, {}, stored)
  const [missing, setMissing] = useState<string>()
  const hasRounds = pairings.length > 0 || matches.length > 0
  const form = { ...stored, ...draft.form }
  // Once there are rounds, the form no longer shows the game size, so don't save one chosen before.
  if (hasRounds) form.pointsLimit = stored.pointsLimit
  const change = (patch: Partial<EventForm>) => {
    // Compared with the stored form each time, so the draft is kept as differences and not as a
    // full copy.
    draft.change((before) => changedFields({ ...before, ...patch }, stored))
    setMissing(undefined)
  }
  const save = async () => {
    // Checks the merged form, since a changed field may not fit a stored one.
    const wrong = formProblem(form)
    setMissing(wrong)
    if (wrong) return
    const changes = eventPatchOf(event, stored, form)
    // Without changes the sheet closes and nothing is sent. If the update fails, sheet and draft
    // stay, so that it can be tried again.
    if (!Object.keys(changes).length || (await run(() => updateEvent(event.id, changes)))) close()
  }
  // For saving and cancelling. The sheet's own `onClose` skips this and so leaves the draft in
  // place.
  const close = () => {
    draft.forget()
    onClose()
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      onCancel={close}
      icon="laurel"
      eyebrow={tr('EVENT')}
      title={tr('Edit the Event')}
      primary={{ title: busy ? tr('Saving…') : tr('Save'), disabled: busy, onPress: () => void save() }}
      footer={<Notice tone="danger" text={missing ?? problem} />}
    >
      <DraftNotice of={draft} />
      <EventFields form={form} change={change} userId={userId!} stored={{ hasRounds }} />
    </CrusadeSheet>
  )
}
