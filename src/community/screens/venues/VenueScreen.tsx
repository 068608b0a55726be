/*
 * Shows the page of one venue and the actions a visitor may take on it. The route gives the
 * venue's id and the sign-in state gives the account; both go into one loader, and a placeholder
 * stands in until it has data. From then on the panels draw from that loaded record, and they work
 * out from it which buttons to offer. The panels share the loader's `page` object: actions run or
 * report through it, its `busy` flag disables buttons, and its message appears in the main panel.
 */
import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { webLink } from '@/basics/webLink'
import { readVenuePage, type VenuePage } from '@/community/clubPage'
import { CLUB_KIND_LABEL, VENUE_KIND_LABEL } from '@/community/labels'
import { mayDeleteVenue, mayEditVenue, mayReleaseVenue } from '@/community/permissions'
import { venueLine, venueMapUrl } from '@/community/places'
import type { Club } from '@/community/records'
import { locateForMapPin } from '@/community/service/location'
import { deleteVenue, releaseVenue, updateVenue } from '@/community/service/venues'
import { useLeaveDeletedPage } from '@/community/useLeaveDeletedPage'
import { type LoadedPage, useLoadedPage } from '@/community/useLoadedPage'
import { tr } from '@/i18n/tr'
import { openLink } from '@/platform/openLink'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { confirm } from '@/ui/confirm'
import { FormPanel } from '@/ui/FormPanel'
import { LinkButton } from '@/ui/LinkButton'
import { Notice } from '@/ui/Notice'
import { PageRow } from '@/ui/PageRow'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { HostedEvents } from '../clubs/HostedEvents'
import { SuggestChange, SuggestedChanges } from '../clubs/Suggestions'
import { notLocatedText } from '../communityTexts'
import { HomeButton } from '../HomeButton'
import { PagePlaceholder } from '../PagePlaceholder'
import { VenueEditor } from './VenueEditor'

/** The page of a place where players meet, remounted for each account so that it never shows another's data. */
export function VenueScreen() {
  const { id = '' } = useLocalSearchParams<{ id?: string }>()
  const { user, loading } = useAuth()
  // The id is part of the key too, so going from venue v1 to v2 as user u1 changes "u1|v1" to
  // "u1|v2". That mounts a new page with the editor closed, instead of carrying state over from
  // the last venue.
  return <Venue key={`${user?.id}|${id}`} id={id} userId={user?.id} waits={loading} />
}

interface VenueProps {
  id: string
  userId: string | undefined
  /** True until the app knows whether a user is signed in, and who it is. */
  waits: boolean
}

function Venue({ id, userId, waits }: VenueProps) {
  // The id is held back until the account is known, because the page is read for a certain user.
  // Without this, a signed-in player could first get the page as a signed-out visitor sees it.
  const page = useLoadedPage<VenuePage>(waits ? undefined : id, (before) => readVenuePage(id, userId, before))
  const { page: shown, problem } = page
  // Loaded data wins over a problem. If both are there, the page stays on screen and MainPanel
  // shows the problem as a notice.
  if (shown) return <Page shown={shown} page={page} userId={userId} />
  // Null means that the venue doesn't exist, while undefined means that there is no answer yet.
  // For undefined, `none` is false and the placeholder has no such text to show.
  return (
    <PagePlaceholder
      title={tr('Venue')}
      none={shown === null && tr('No such venue.')}
      problem={problem}
      onRetry={() => void page.load()}
    />
  )
}

/**
 * `shown` is the page that `page` has loaded, already checked to be present, so the panels needn't
 * handle a missing one.
 */
interface PageProps {
  shown: VenuePage
  page: LoadedPage<VenuePage>
  userId: string | undefined
}

function Page({ shown, page, userId }: PageProps) {
  const leave = useLeaveDeletedPage('/community', page.load)
  const [editing, setEditing] = useState(false)
  const { venue, clubs, events, requests, administers, clubsIRun } = shown
  const { id, name } = venue
  // Worked out anew on each render. If a reload takes the right away, an open editor disappears,
  // although `editing` is still true.
  const mayEdit = mayEditVenue(venue, userId, clubsIRun)
  const listedBy = clubs.map((club) => club.id)
  // True if the user runs the club that has claimed the venue. It affects just the wording of
  // `blocked` below, not the right to delete.
  const keeps = venue.claimedByClub !== undefined && clubsIRun.includes(venue.claimedByClub)

  // A successful delete leaves the page, as its venue is gone. After a failure the user stays and
  // reads the error in the main panel.
  const remove = async () => {
    const { error } = await deleteVenue(id)
    if (error === null) leave()
    else page.tell(error)
  }
  const askToRemove = () =>
    confirm({
      eyebrow: tr('VENUE'),
      title: tr('Delete {name}?', { name }),
      message: tr(
        'It leaves every player’s home bases. Events held there keep their own details. This cannot be undone.',
      ),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Delete the Venue'), style: 'destructive', onPress: () => void remove() },
      ],
    })
  // Depends on the clubs that list the venue as well as on the user, so a user who may edit can
  // still be refused here. The editor then gets no `onDelete`, but a text with the reason.
  const mayDelete = mayDeleteVenue(venue, userId, listedBy, clubsIRun)
  const blocked = keeps
    ? tr('Another club lists this venue too, so it can’t be deleted.')
    : tr('A venue a club lists or keeps can’t be deleted.')
  // Suggestions need `administers` besides the right to edit. The edit button goes away while the
  // editor is open, since `onEdit` is then undefined.
  return (
    <Screen>
      <ScreenHeader title={name} overline={tr(VENUE_KIND_LABEL[venue.kind])} />
      <MainPanel
        shown={shown}
        page={page}
        userId={userId}
        mayEdit={mayEdit}
        onEdit={editing ? undefined : () => setEditing(true)}
      />
      {editing && mayEdit && (
        <VenueEditor
          venue={venue}
          page={page}
          onDelete={mayDelete ? askToRemove : undefined}
          deleteBlocked={blocked}
          onClose={() => setEditing(false)}
        />
      )}
      {mayEdit && administers && <SuggestedChanges requests={requests} page={page} />}
      <ClubsHere clubs={clubs} />
      <HostedEvents
        title={tr('Events Held Here')}
        events={events}
        empty={tr('No events yet. An organizer picks this venue when creating one.')}
      />
    </Screen>
  )
}

interface MainPanelProps extends PageProps {
  mayEdit: boolean
  /** Opens the editor; missing while it is open. */
  onEdit?: () => void
}

/**
 * Draws each button on its own condition, so a signed-out visitor still gets the address, the
 * links and the notice, but no home button and no way to suggest a change.
 */
function MainPanel({ shown, page, userId, mayEdit, onEdit }: MainPanelProps) {
  const wayTo = useWayToPage()
  const { venue, keeper, isHome, administers, clubsIRun, requests, incomplete } = shown
  const { id, visibility, lat } = venue
  const map = venueMapUrl(venue)
  const website = webLink(venue.website)
  // The button needs `keeper` as well, since releasing names the club that gives the venue up.
  const mayRelease = administers && mayReleaseVenue(venue, userId, clubsIRun)
  // One text at a time: the message of an action comes before a loading problem, and that before
  // the note on incomplete data. If pinning fails on a page that is also incomplete, the user
  // reads about the pinning.
  const message = page.message ?? page.problem ?? incomplete
  return (
    <FormPanel accent testID="venue-card">
      <Text tone="secondary">{venueLine(venue) || tr('No address given')}</Text>
      {keeper && (
        <LinkButton
          align="flex-start"
          label={tr('KEPT BY {name}', { name: keeper.name.toUpperCase() })}
          {...wayTo('community/club/[handle]', { handle: keeper.handle })}
        />
      )}
      {visibility === 'private' && (
        <Text variant="bodySm" tone="muted">
          {tr('Private: only you see this venue')}
        </Text>
      )}
      <View style={styles.buttons}>
        {map && (
          <AccentButton
            size="sm"
            variant="outline"
            title={tr('Open in Maps')}
            onPress={() => void openLink(map)}
          />
        )}
        {website && (
          <AccentButton
            size="sm"
            variant="outline"
            title={tr('Website')}
            onPress={() => void openLink(website)}
          />
        )}
      </View>
      {mayEdit && lat === undefined && <PinButton shown={shown} page={page} />}
      {mayEdit && onEdit && (
        <AccentButton fullWidth variant="outline" title={tr('Edit the Venue')} onPress={onEdit} />
      )}
      {mayRelease && keeper && <ReleaseButton shown={shown} keeper={keeper} page={page} />}
      <Notice variant="bodySm" tone="warning" text={message} />
      {userId && <HomeButton home={{ venueId: id }} isHome={isHome} userId={userId} page={page} />}
      {userId && !mayEdit && administers && (
        <SuggestChange
          target={{ venueId: id }}
          mine={requests.find(({ authorId }) => authorId === userId)}
          page={page}
          eyebrow={tr('VENUE')}
          caption={tr(
            'Whoever added the venue, and the admins of the club that keeps it, see it and can update the page. Say what is wrong or missing: a new address, new opening hours, a closed store.',
          )}
          waiting={tr('You suggested a change. Whoever runs the venue has it.')}
        />
      )}
    </FormPanel>
  )
}

/**
 * Offered while the venue has no latitude. `locating` covers the wait for the position and
 * `page.busy` the write after it, so the button stays disabled through both.
 */
function PinButton({ shown: { venue }, page }: Pick<PageProps, 'shown' | 'page'>) {
  const [locating, setLocating] = useState(false)
  const pin = async () => {
    // Clears the text of an earlier try, which would otherwise stay on screen while the new one is
    // locating.
    page.tell(undefined)
    setLocating(true)
    const place = await locateForMapPin()
    // Reset before the result is checked, so that the button can be pressed again if no position
    // was found.
    setLocating(false)
    if (!place) {
      page.tell(notLocatedText())
      return
    }
    const { lat, lng, city } = place
    // The city is filled in just where the venue has none. A venue in Graz pinned from a place
    // reported as Vienna sends `lat` and `lng` alone; one without a city sends Vienna too.
    await page.run(() => updateVenue(venue.id, { lat, lng, ...(!venue.city && city && { city }) }))
  }
  return (
    <AccentButton
      fullWidth
      variant="outline"
      title={locating ? tr('Locating…') : tr('◉ Pin it at my current location')}
      disabled={locating || page.busy}
      onPress={() => void pin()}
    />
  )
}

/**
 * Asks before releasing, and runs the release through `page`, so the button is disabled while any
 * action of the page is busy.
 */
function ReleaseButton({ shown, keeper, page }: Pick<PageProps, 'shown' | 'page'> & { keeper: Club }) {
  const { id, name } = shown.venue
  const ask = () =>
    confirm({
      title: tr('Release {name}?', { name }),
      message: tr('{club} still plays there, but its admins no longer edit it. Another club can claim it.', {
        club: keeper.name,
      }),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        {
          text: tr('Release It'),
          style: 'destructive',
          onPress: () => void page.run(() => releaseVenue(id, keeper.id)),
        },
      ],
    })
  return (
    <AccentButton
      fullWidth
      variant="ghost"
      title={tr('Release the Venue')}
      disabled={page.busy}
      onPress={ask}
    />
  )
}

/**
 * Lists the clubs in the order in which they were loaded, or says that there are none.
 */
function ClubsHere({ clubs }: { clubs: readonly Club[] }) {
  const wayTo = useWayToPage()
  return (
    <FormPanel title={tr('Clubs That Play Here')}>
      {!clubs.length && (
        <Text variant="bodySm" tone="muted">
          {tr('No club lists this venue yet.')}
        </Text>
      )}
      {clubs.map(({ id, name, handle, kind }) => (
        <PageRow
          key={id}
          lines={2}
          title={name}
          caption={`@${handle} · ${tr(CLUB_KIND_LABEL[kind])}`}
          {...wayTo('community/club/[handle]', { handle })}
        />
      ))}
    </FormPanel>
  )
}

const styles = themedSheet(() => ({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
}))
