/*
 * Changes the state of an event through switches and buttons, most of which pass a service call to
 * the `run` that the tab is given. An event goes from setup to active to complete, and can be
 * cancelled as long as `isNotOver` holds. Steps that can't be undone, and a new code, are
 * confirmed first. Deletion has a sheet of its own, which bypasses `run` and keeps its own error
 * and sending state, because success leaves the page.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { useLeaveDeletedPage } from '@/community/useLeaveDeletedPage'
import { isNotOver } from '@/events/entryRules'
import type { EventStatus } from '@/events/kinds'
import { deleteEvent, resetEventCode, updateEvent } from '@/events/service/organizing'
import { tr } from '@/i18n/tr'
import { Palette } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { CrusadeSheet } from '@/ui/CrusadeSheet'
import { confirm } from '@/ui/confirm'
import { Notice } from '@/ui/Notice'
import type { SheetProps } from '@/ui/PickerSheet'
import { rowStyles } from '@/ui/rowStyles'
import { SwitchRow } from '@/ui/SwitchRow'
import { SheetHost, useSheetController } from '@/ui/sheetController'
import { TextField } from '@/ui/TextField'
import { type EventActionRunner, useEvent } from '../EventProvider'
import { EditButton } from './EditButton'

/** Controls for the event as a whole: registration, locked lists, start and end, its code, editing and deletion. */
export function EventTab({ busy, run }: EventActionRunner) {
  const { event, userId } = useEvent()
  const { id, status, registrationOpen, league, organizerId } = event
  // Sends the status without asking. Starting the event calls this directly, while finishing and
  // cancelling go through `ask`.
  const set = (next: EventStatus) => void run(() => updateEvent(id, { status: next }))
  // The title is also the label of the button that confirms, so it has to read as an action.
  // Nothing is sent until that button is pressed.
  const ask = (title: string, message: string, next: EventStatus) =>
    confirm({
      title,
      message,
      buttons: [
        { text: tr('Back'), style: 'cancel' },
        { text: title, style: 'destructive', onPress: () => set(next) },
      ],
    })
  // The code is replaced only once this is confirmed, since links already handed out depend on it.
  const askForCode = () =>
    confirm({
      title: tr('Give the Event a New Code?'),
      message: tr(
        'Links and QR codes with the old code stop working. Players who have joined keep their place.',
      ),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('New Code'), onPress: () => void run(() => resetEventCode(id)) },
      ],
    })
  return (
    <>
      {isNotOver(event) && (
        <>
          <SwitchRow
            icon="community"
            title={tr('Registration open')}
            caption={tr('Players can join with the code.')}
            value={registrationOpen}
            onChange={(open) => void run(() => updateEvent(id, { registrationOpen: open }))}
          />
          <SwitchRow
            icon="lock"
            title={tr('Lock lists')}
            caption={tr('A list that was handed in can’t be changed until the event is over.')}
            value={league?.lockLists === true}
            onChange={(lock) =>
              void run(() => {
                // The league settings are sent as one object, so the others have to be copied
                // along with the lock. Unlocking leaves the key out instead of storing false: `{
                // seasonEnd, lockLists: true }` becomes `{ seasonEnd }`. An event without league
                // settings starts from an empty object.
                const { lockLists: _, ...settings } = league ?? {}
                return updateEvent(id, { league: lock ? { ...settings, lockLists: true } : settings })
              })
            }
          />
        </>
      )}
      <EditButton busy={busy} />
      {status === 'setup' && (
        <AccentButton fullWidth title={tr('Start the Event')} disabled={busy} onPress={() => set('active')} />
      )}
      {status === 'active' && (
        <AccentButton
          fullWidth
          title={tr('Finish the Event')}
          disabled={busy}
          onPress={() =>
            ask(
              tr('Finish the Event'),
              tr('No more results can be reported, and lists are unlocked. This cannot be undone.'),
              'complete',
            )
          }
        />
      )}
      {isNotOver(event) && (
        <AccentButton
          fullWidth
          variant="ghost"
          title={tr('Cancel the Event')}
          disabled={busy}
          onPress={() =>
            ask(
              tr('Cancel the Event'),
              tr('Players see that it’s cancelled. Its page and its games stay. This cannot be undone.'),
              'cancelled',
            )
          }
        />
      )}
      <View style={rowStyles.buttons}>
        <AccentButton
          variant="outline"
          title={tr('New Code')}
          disabled={busy}
          onPress={askForCode}
          style={rowStyles.half}
        />
        {organizerId === userId && <DeleteButton busy={busy} />}
      </View>
    </>
  )
}

/**
 * The tab renders this for the event's organizer alone; co-organizers don't get the button.
 */
function DeleteButton({ busy }: { busy: boolean }) {
  const sheet = useSheetController<'delete'>()
  return (
    <>
      <AccentButton
        variant="ghost"
        accentColor={Palette.danger}
        title={tr('Delete Event')}
        disabled={busy}
        {...sheet.way('delete')}
        style={rowStyles.half}
      />
      <SheetHost of={sheet}>
        {(_, isOpen) => <DeleteSheet visible={isOpen} onClose={sheet.close} />}
      </SheetHost>
    </>
  )
}

/** Asks for the event's code before deleting it, since nothing of the event is left afterwards. */
function DeleteSheet({ visible, onClose }: SheetProps) {
  const { event, players, pairings, reload } = useEvent()
  // Gets `reload` and the list's path, and is called once the event is gone, as this page then has
  // nothing to show.
  const leave = useLeaveDeletedPage('/events', reload)
  const [code, setCode] = useState('')
  // Separate from the tab's own problem, so that a refused code is reported inside the sheet, next
  // to the field.
  const [problem, setProblem] = useState<string>()
  // Disables the button while the request is under way, so that a second press doesn't send
  // another deletion.
  const [sending, setSending] = useState(false)
  // The code isn't compared here: it goes to `deleteEvent` as typed, and the sheet merely requires
  // that it isn't blank. After an error the sheet stays open with the text still in the field, so
  // that a typing mistake can be corrected.
  const remove = async () => {
    setSending(true)
    const { error } = await deleteEvent(event.id, code)
    setSending(false)
    if (error === null) leave()
    else setProblem(error)
  }
  return (
    <CrusadeSheet
      visible={visible}
      onClose={onClose}
      icon="laurel"
      eyebrow={tr('EVENT')}
      title={tr('Delete {name}?', { name: event.name })}
      caption={tr(
        'This also deletes its entries ({players}) and games ({games}), for everybody. Type its code, {code}, to delete it.',
        { players: players.length, games: pairings.length, code: event.code },
      )}
      primary={{ title: tr('Delete'), disabled: sending || !code.trim(), onPress: () => void remove() }}
    >
      <TextField
        accessibilityLabel={tr('Event code')}
        placeholder={tr('Event code')}
        autoCapitalize="characters"
        autoCorrect={false}
        maxLength={10}
        value={code}
        onChangeText={setCode}
      />
      <Notice tone="danger" text={problem} />
    </CrusadeSheet>
  )
}
