/*
 * Brings the player to an event by scan, typed code, guest code or search, and lists the events
 * they are already part of. Scanned, typed and claimed codes all end in the same navigation to the
 * event's page. The ways in are passed as children to the component that loads the player's
 * events, so they are usable before that answer arrives and stay above the lists. The same
 * component passes the player's registrations on to the store of their own lists.
 */
import { useRouter } from 'expo-router'
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { useAuth, useSignedIn } from '@/account/AuthProvider'
import { isBackendMissing } from '@/backend/errors'
import { useQuery } from '@/community/useQuery'
import {
  EVENT_CREATE_URL,
  GUEST_CODE_LENGTH,
  normalizeGuestCode,
  parseEventCode,
  parseEventScan,
} from '@/events/codes'
import { listMyRegistrations } from '@/events/registrations'
import { claimGuestEntry } from '@/events/service/entries'
import { guestClaimsAvailable, listMyEvents } from '@/events/service/reads'
import { tr } from '@/i18n/tr'
import { openLink } from '@/platform/openLink'
import { isWebApp } from '@/platform/webApp'
import { webHost } from '@/platform/webHost'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { FormPanel } from '@/ui/FormPanel'
import { Icon } from '@/ui/Icon'
import { Notice } from '@/ui/Notice'
import { usePageEffect } from '@/ui/pageOpening'
import { QrScanner } from '@/ui/QrScanner'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { useOnReturn } from '@/ui/useOnReturn'
import { useWayToPage } from '@/ui/wayTo'
import { EventList } from './EventRows'
import { eventErrorText } from './eventTexts'
import { FindEventsPanel } from './FindEventsPanel'
import { useEventGameAdapter, useOwnLists } from './game'

/**
 * Pushes the page instead of replacing this one, so that going back returns here.
 */
function useOpenEvent() {
  const router = useRouter()
  return (code: string) => router.push({ pathname: '/events/[code]', params: { code } })
}

/** The start page for events: joining one, finding public ones, and the player's own. */
export function EventsScreen() {
  const { user } = useAuth()
  const signedIn = useSignedIn()
  const [scanning, setScanning] = useState(false)
  const open = useOpenEvent()
  const { OwnTournaments } = useEventGameAdapter()
  // Tells the scanner whether the text held an event code. Any other QR code gives null: nothing
  // opens and the result is false.
  const scan = (text: string): boolean => {
    const code = parseEventScan(text)
    if (code) open(code)
    return code !== null
  }
  // `scan` doesn't hide the scanner. `scanning` becomes false only through `onClose`.
  const scanner = (
    <QrScanner
      visible={scanning}
      onClose={() => setScanning(false)}
      onCode={scan}
      hint={tr('Point at the organizer’s event QR code')}
      reason={tr('Camera access is needed to scan the organizer’s event QR code.')}
    />
  )
  return (
    <Screen overlays={scanner}>
      <ScreenHeader title={tr('Events')} />
      <Text variant="bodySm" tone="secondary">
        {tr(
          'Tournaments, leagues and crusades. Get a code or QR from your organizer to join; your pairings and the live bracket show up right here.',
        )}
      </Text>
      <MyEvents userId={user?.id}>
        <JoinPanel onScan={() => setScanning(true)} />
        <FindEventsPanel />
        <OwnTournaments />
        <CreateButton />
        {user && <GuestPanel />}
        {!signedIn && <SignedOut />}
      </MyEvents>
    </Screen>
  )
}

// ---- Joining ----

function JoinPanel({ onScan }: { onScan: () => void }) {
  const { faction } = useFactionTheme()
  const open = useOpenEvent()
  const [typed, setTyped] = useState('')
  // Derived from the text on each render instead of being stored, so the button and `enter` can't
  // disagree about whether the code is valid.
  const code = parseEventCode(typed)
  // The check is needed although the button is disabled without a code, because the keyboard's go
  // key calls this too.
  const enter = () => {
    if (code) open(code)
  }
  return (
    <FormPanel title={tr('Join an Event')}>
      <AccentButton
        fullWidth
        left={<Icon name="qr" size={16} color={inkOn(faction.accent)} />}
        title={tr('Scan Event QR Code')}
        onPress={onScan}
      />
      <View style={styles.entry}>
        <View style={styles.field}>
          <TextField
            accessibilityLabel={tr('Event code')}
            placeholder={tr('or type the event code')}
            autoCapitalize="characters"
            autoCorrect={false}
            value={typed}
            onChangeText={setTyped}
            returnKeyType="go"
            onSubmitEditing={enter}
          />
        </View>
        <AccentButton variant="outline" title={tr('Open')} disabled={!code} onPress={enter} />
      </View>
    </FormPanel>
  )
}

/**
 * Limits the text as typed, whereas `GUEST_CODE_LENGTH` is compared with the normalized code. The
 * two needn't be equal, but this one must not be the smaller, or no code could be completed.
 */
const GUEST_CODE_MAX = 8

function GuestPanel() {
  const open = useOpenEvent()
  // The key is constant, so typing and claiming don't ask the service again. The panel stays
  // hidden until the answer is yes.
  const available = useQuery('', async () => ({ data: await guestClaimsAvailable(), error: null })).data
  const [typed, setTyped] = useState('')
  const [claiming, setClaiming] = useState(false)
  const [problem, setProblem] = useState<string>()
  // Clears the old error, sends the code and then takes one of two ways. On failure the typed text
  // stays, so that it can be corrected. On success the field is emptied and the event named in the
  // answer opens, since the player knows only the guest code. The button is disabled meanwhile,
  // which prevents a second claim.
  const claim = async () => {
    setClaiming(true)
    setProblem(undefined)
    const { data, error } = await claimGuestEntry(typed)
    setClaiming(false)
    if (error !== null) return setProblem(error)
    setTyped('')
    open(data.eventCode)
  }
  // Must stay below the hooks, which have to run whether or not the panel is shown.
  if (!available) return null
  return (
    <FormPanel title={tr('Guest Games')}>
      <Text variant="bodySm" tone="muted">
        {tr('Played as a guest? Enter the code the organizer gave you.')}
      </Text>
      <View style={styles.entry}>
        <View style={styles.field}>
          <TextField
            accessibilityLabel={tr('Guest code')}
            placeholder={tr('Guest code')}
            autoCapitalize="characters"
            autoCorrect={false}
            maxLength={GUEST_CODE_MAX}
            value={typed}
            onChangeText={(text) => {
              // An error belongs to the code that was sent, so it goes as soon as the text is
              // edited.
              setTyped(text)
              setProblem(undefined)
            }}
          />
        </View>
        <AccentButton
          variant="outline"
          title={claiming ? tr('Claiming…') : tr('Claim')}
          disabled={claiming || normalizeGuestCode(typed).length !== GUEST_CODE_LENGTH}
          onPress={() => void claim()}
        />
      </View>
      <Notice tone="danger" text={problem} />
    </FormPanel>
  )
}

// ---- The player's events ----

interface MyEventsProps {
  userId: string | undefined
  /** Shown above the lists, which appear only once the service has answered. */
  children: ReactNode
}

function MyEvents({ userId, children }: MyEventsProps) {
  // Keyed by the user, so another account gets its own lists. The `!` relies on the loader not
  // running while `userId` is undefined.
  const { data, error, reload } = useQuery(userId, () => listMyEvents(userId!))
  // Loaded only for the sync below; nothing on the page displays it. An error here is therefore
  // not shown.
  const { data: registrations, reload: reloadHeld } = useQuery(userId, () => listMyRegistrations(userId!))
  // Reload on return: the player may have joined an event on its page, or an event may have ended.
  useOnReturn(() => {
    reload()
    reloadHeld()
  })
  const { loaded, syncSubmissions } = useOwnLists((state) => ({
    loaded: state.loaded,
    syncSubmissions: state.syncSubmissions,
  }))
  // Waits for both sides. Missing registrations must not be passed on as an empty list, which
  // would say that the player has entered nothing. The event page names its one event in a second
  // argument; here there is none, since the registrations aren't limited to one event.
  usePageEffect(() => {
    if (loaded && registrations) syncSubmissions(registrations)
  }, [loaded, registrations, syncSubmissions])
  // Error and data are checked separately, so lists that are present stay below an error.
  // Invitations appear only if there are some, so their `empty` text is never used. The other two
  // lists show a hint when empty. "Try again" repeats only the events query, not the
  // registrations.
  return (
    <>
      {children}
      {data && data.invited.length > 0 && <EventList title={tr('Invited')} events={data.invited} empty="" />}
      {error !== undefined && (
        <FormPanel>
          <Text tone="warning" accessibilityLiveRegion="polite">
            {isBackendMissing(error)
              ? eventErrorText(error)
              : tr('Couldn’t load your events: {error}', { error })}
          </Text>
          <AccentButton variant="outline" title={tr('Try again')} onPress={reload} />
        </FormPanel>
      )}
      {data && (
        <>
          <EventList
            title={tr('Playing In')}
            events={data.playing}
            empty={tr('Scan or enter a code above. Events you enter appear here.')}
          />
          <EventList
            title={tr('Organizing')}
            events={data.organizing}
            empty={
              isWebApp
                ? tr('Events that you create or help to run appear here.')
                : tr('Organize events from the web app at {host}.', { host: webHost })
            }
          />
        </>
      )}
    </>
  )
}

function SignedOut() {
  const wayTo = useWayToPage()
  return (
    <FormPanel>
      <Text tone="secondary">
        {tr(
          'A Quorvel account is required to play in events. Sign in from the Account screen, then join with the organizer’s code.',
        )}
      </Text>
      <AccentButton fullWidth variant="outline" title={tr('Go to Account')} {...wayTo('/account')} />
    </FormPanel>
  )
}

/**
 * Within the web app the button leads to the form's route. Elsewhere it opens the web address, as
 * the changed title says. Either way the handlers are spread onto the button.
 */
function CreateButton() {
  const wayTo = useWayToPage()
  const { faction } = useFactionTheme()
  return (
    <AccentButton
      fullWidth
      variant="outline"
      left={<Icon name="plus" size={16} color={faction.accentBright} />}
      title={isWebApp ? tr('Create an Event') : tr('Create an Event on the Web')}
      {...(isWebApp ? wayTo('/events/new') : { onPress: () => void openLink(EVENT_CREATE_URL) })}
    />
  )
}

const styles = themedSheet(() => ({
  entry: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  field: { flex: 1 },
}))
