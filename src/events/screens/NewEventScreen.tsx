/*
 * Takes a signed-in user from a form to a stored event and then to its join code, all on one
 * screen. The form hands the stored event up through onCreated, and keeping it in the screen's
 * state is what swaps the form for the code and the buttons. What the user has entered lives in a
 * draft together with the event code, so a failed attempt can be repeated with the same code. A
 * successful attempt forgets the draft before it hands the event over.
 */
import { useRouter } from 'expo-router'
import { useState } from 'react'
import { useAuth, useSignedIn } from '@/account/AuthProvider'
import { DraftNotice } from '@/account/DraftNotice'
import { useDraft } from '@/account/useDraft'
import { eventJoinUrl, genEventCode, PRIVATE_CODE_LENGTH } from '@/events/codes'
import type { Event } from '@/events/records'
import { createEvent } from '@/events/service/organizing'
import { joinWithColon, tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { FormPanel } from '@/ui/FormPanel'
import { Notice } from '@/ui/Notice'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { shareMessage } from '@/ui/shareMessage'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { EventFields } from './EventFields'
import { type EventForm, formProblem, NEW_EVENT_FORM, newEventOf } from './eventForm'
import { JoinCode } from './JoinCode'

/** Creates an event, and shows how players find it. */
export function NewEventScreen() {
  const { user } = useAuth()
  // A person can be signed in while there is no user yet. They see the text about renewing and no
  // sign-in button.
  const signedIn = useSignedIn()
  const wayTo = useWayToPage()
  const [event, setEvent] = useState<Event>()
  return (
    <Screen>
      <ScreenHeader title={event?.name ?? tr('New Event')} />
      {event ? (
        <Created event={event} />
      ) : user ? (
        <Form userId={user.id} onCreated={setEvent} />
      ) : (
        <FormPanel>
          <Text tone="secondary">
            {signedIn
              ? tr('Renewing your sign-in. This needs a connection.')
              : tr('Sign in to create an event.')}
          </Text>
          {!signedIn && <AccentButton fullWidth title={tr('Sign In')} {...wayTo('/account')} />}
        </FormPanel>
      )}
    </Screen>
  )
}

/**
 * Opening the event replaces this screen, so going back doesn't lead to it again. A failed or
 * cancelled share is ignored, because the code stays on screen.
 */
function Created({ event: { code, name, private: hidden } }: { event: Event }) {
  const router = useRouter()
  return (
    <FormPanel accent title={tr('Your event is ready')}>
      <Text tone="secondary">
        {hidden
          ? tr('Only players with this code can find the event. Show it or send the link.')
          : tr('Players join with this code, the QR code or the link.')}
      </Text>
      <JoinCode code={code} />
      <AccentButton
        fullWidth
        title={tr('Open the Event')}
        onPress={() => router.replace({ pathname: '/events/[code]', params: { code } })}
      />
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Share Event')}
        onPress={() => void shareMessage(joinWithColon(name, eventJoinUrl(code))).catch(() => {})}
      />
    </FormPanel>
  )
}

// ---- The form ----

interface NewForm extends EventForm {
  /**
   * The new event's code. It stays the same until the form changes: if the service's answer was lost, trying again
   * finds the event instead of creating a second one.
   */
  code: string
}

function Form({ userId, onCreated }: { userId: string; onCreated: (event: Event) => void }) {
  const draft = useDraft<NewForm>('event', { ...NEW_EVENT_FORM, code: '' })
  const { form } = draft
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string>()
  // A changed form describes a different event, so each edit blanks the code and the next attempt
  // generates one.
  const change = (patch: Partial<EventForm>) => {
    draft.change({ ...patch, code: '' })
    setProblem(undefined)
  }
  const create = async () => {
    const missing = formProblem(form)
    setProblem(missing)
    if (missing) return
    setBusy(true)
    // A blank code is falsy, so only the first attempt after an edit generates one. A retry reuses
    // the code in the draft.
    const code = form.code || genEventCode(form.isPrivate ? PRIVATE_CODE_LENGTH : undefined)
    // Store the code before sending: if the answer gets lost, the draft must already hold it for
    // the retry.
    draft.change({ code })
    // The form is still the one from this render, whose code may be blank, so the code is spread
    // in last.
    const { data, error } = await createEvent(userId, { ...newEventOf(form), code })
    setBusy(false)
    // On an error the draft stays as it is, including its code.
    if (error !== null) return setProblem(error)
    draft.forget()
    onCreated(data)
  }
  return (
    <>
      <DraftNotice of={draft} />
      <EventFields form={form} change={change} userId={userId} />
      <Notice tone="danger" text={problem} />
      <AccentButton
        fullWidth
        title={busy ? tr('Creating…') : tr('Create Event')}
        disabled={busy}
        onPress={() => void create()}
      />
    </>
  )
}
