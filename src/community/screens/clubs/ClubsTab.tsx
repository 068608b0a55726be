/*
 * Builds the tab for a player's clubs: joining by code or scan, answering invitations, founding a
 * club, adding a venue, and searching by text or by place. ClubsTab holds the list of the player's
 * clubs and hands its reload to the panels, so that joining, accepting and founding refresh it.
 * FindPanel keeps the search text, the open form and the venues just added, and places the
 * invitations and own clubs it gets as children between its buttons and the search. Queries report
 * failures through onProblem, while the join and invitation panels show their own results.
 */
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { useAuth, useSignedIn } from '@/account/AuthProvider'
import { CenterChooser } from '@/community/CenterChooser'
import { parseCommunityScan } from '@/community/handles'
import { CLUB_KIND_LABEL, CLUB_ROLE_LABEL, VENUE_KIND_LABEL } from '@/community/labels'
import { LocateButton, SearchAreaControls } from '@/community/PlaceControls'
import { distanceLabel, nearbyClubHandle } from '@/community/places'
import type { MyClub, MyClubInvite, NearbyPlace, Venue } from '@/community/records'
import { listMyClubs, searchClubs } from '@/community/service/clubs'
import { fetchNearby } from '@/community/service/feed'
import { answerClubInvite, joinClub } from '@/community/service/members'
import { getVenue, searchVenues } from '@/community/service/venues'
import type { PlaceSearch } from '@/community/usePlaceSearch'
import { useQuery } from '@/community/useQuery'
import { getEventById } from '@/events/service/reads'
import { joinWithColon, tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { inkOn, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { FormPanel } from '@/ui/FormPanel'
import { Icon } from '@/ui/Icon'
import { Labelled } from '@/ui/Labelled'
import { Notice } from '@/ui/Notice'
import { PageRow } from '@/ui/PageRow'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { TextField } from '@/ui/TextField'
import { useOnReturn } from '@/ui/useOnReturn'
import { useWayToPage } from '@/ui/wayTo'
import { clubJoinResultText, notLocatedText, type TellProblem } from '../communityTexts'
import { useBusy } from '../useBusy'
import type { ClubInvites } from '../useClubInvites'
import { NewVenuePanel } from '../venues/NewVenuePanel'
import { NewClubPanel } from './NewClubPanel'

interface ClubsTabProps {
  search: PlaceSearch
  invites: ClubInvites
  onProblem: TellProblem
  onScan: () => void
}

/**
 * A shared default keeps the same reference from render to render while there is no data, which a
 * literal [] would not.
 */
const NO_CLUBS: MyClub[] = []

/** The player's clubs, and how to find, join and found others. */
export function ClubsTab({ search, invites, onProblem, onScan }: ClubsTabProps) {
  const userId = useAuth().user?.id
  // The assertion relies on useQuery not running the read while its key, userId, is undefined.
  const { data: mine = NO_CLUBS, reload } = useQuery(userId, () => listMyClubs(userId!), onProblem)
  // Membership can change on a club's own page, so the list is read again when the player comes
  // back.
  useOnReturn(reload)
  return (
    <>
      <JoinPanel
        userId={userId}
        onScan={onScan}
        onJoined={() => {
          // Joining by code may also settle an open invitation from the same club, so both lists
          // are read again.
          reload()
          invites.reload()
        }}
      />
      <FindPanel
        userId={userId}
        search={search}
        invitesPlayers={invites.available}
        onProblem={onProblem}
        onFounded={reload}
      >
        <InvitesPanel invites={invites} onJoined={reload} />
        <OwnClubs clubs={mine} />
      </FindPanel>
    </>
  )
}

/**
 * Hooks can't be called inside a map callback or an event handler, so this one returns a plain
 * function for use there. Its result is spread onto rows as props, and handlers call its onPress
 * directly to navigate.
 */
function useWayToClub() {
  const wayTo = useWayToPage()
  return (handle: string) => wayTo('community/club/[handle]', { handle })
}

// ---- Invitations ----

function InvitesPanel({ invites, onJoined }: { invites: ClubInvites; onJoined: () => void }) {
  const wayToClub = useWayToClub()
  const [message, setMessage] = useState<string>()
  const { isBusy, run } = useBusy()
  const open = invites.invites
  // A message keeps the panel open after the last invitation has gone. Otherwise "You are in."
  // would disappear together with the row it answers.
  if (!open.length && !message) return null
  // The buttons of all invitations share the name 'answer', so while one answer is under way the
  // others are disabled too.
  const answer = ({ club }: MyClubInvite, accept: boolean) =>
    void run('answer', async () => {
      setMessage(undefined)
      const { error } = await answerClubInvite(club.id, accept)
      // An error comes first, whichever button was pressed. A successful decline leaves no
      // message, so the panel closes if that was the last invitation.
      setMessage(error ?? (accept ? tr('You are in.') : undefined))
      // Runs after a failed answer too, since the invitation may have changed or been withdrawn in
      // the meantime.
      invites.reload()
      if (accept) onJoined()
    })
  return (
    <FormPanel title={tr('Club Invites')}>
      {open.map((invite) => {
        const { club, invitedByName } = invite
        const inviter = invitedByName && tr('Invited by {name}', { name: invitedByName })
        return (
          <View key={club.id} style={rowStyles.row}>
            <Pressable
              accessibilityRole="button"
              {...wayToClub(club.handle)}
              style={({ pressed }) => [rowStyles.name, pressed && styles.pressed]}
            >
              <Text variant="subheading" numberOfLines={2}>
                {club.name}
              </Text>
              <Text variant="caption" tone="muted">
                {[`@${club.handle}`, inviter].filter(Boolean).join(' · ')}
              </Text>
            </Pressable>
            <AccentButton
              size="sm"
              title={tr('Join')}
              accessibilityLabel={joinWithColon(tr('Join'), club.name)}
              disabled={isBusy('answer')}
              onPress={() => answer(invite, true)}
            />
            <AccentButton
              size="sm"
              variant="ghost"
              title={tr('Decline')}
              accessibilityLabel={joinWithColon(tr('Decline'), club.name)}
              disabled={isBusy('answer')}
              onPress={() => answer(invite, false)}
            />
          </View>
        )
      })}
      <Notice variant="bodySm" tone="secondary" text={message} />
    </FormPanel>
  )
}

// ---- Joining ----

interface JoinPanelProps {
  userId: string | undefined
  onScan: () => void
  onJoined: () => void
}

function JoinPanel({ userId, onScan, onJoined }: JoinPanelProps) {
  const { accent } = useFactionTheme().faction
  const [code, setCode] = useState('')
  const [message, setMessage] = useState<string>()
  const { isBusy, run } = useBusy()
  // The prompt to sign in depends on this rather than on userId, so a player whose sign-in is
  // being renewed isn't asked to sign in again. The field and the Join button still wait for
  // userId.
  const signedIn = useSignedIn()
  const join = () =>
    void run('join', async () => {
      // Parsed again because submitting from the keyboard bypasses the button's disabled state.
      // The button also accepts a code of another kind, as long as it can be parsed, so the kind
      // has to be checked here.
      const scan = parseCommunityScan(code)
      if (scan?.kind !== 'club') {
        setMessage(tr('That is not a club code.'))
        return
      }
      setMessage(undefined)
      const result = await joinClub(scan.code)
      setMessage(clubJoinResultText(result))
      // After a failure the code stays in the field for another try. Success empties the field and
      // refreshes the lists.
      if (result.error !== null) return
      setCode('')
      onJoined()
    })
  return (
    <FormPanel title={tr('Join a Club')}>
      <AccentButton
        fullWidth
        title={tr('Scan Club QR Code')}
        left={<Icon name="qr" size={18} color={inkOn(accent)} />}
        onPress={onScan}
      />
      <View style={rowStyles.row}>
        <View style={rowStyles.name}>
          <TextField
            accessibilityLabel={tr('Club code')}
            placeholder={tr('Club code, e.g. K7KJPD')}
            autoCapitalize="characters"
            autoCorrect={false}
            editable={userId !== undefined}
            maxLength={10}
            returnKeyType="join"
            value={code}
            onChangeText={setCode}
            onSubmitEditing={join}
          />
        </View>
        <AccentButton
          variant="outline"
          title={tr('Join')}
          disabled={!userId || isBusy('join') || !parseCommunityScan(code)}
          onPress={join}
        />
      </View>
      {!signedIn && (
        <Text variant="bodySm" tone="muted">
          {tr('Sign in to join a club.')}
        </Text>
      )}
      <Notice variant="bodySm" tone="secondary" text={message} />
    </FormPanel>
  )
}

/**
 * Pending requests appear here as well. Such an entry has a role too, so its status is checked
 * first and the label reads REQUESTED in place of the role.
 */
function OwnClubs({ clubs }: { clubs: readonly MyClub[] }) {
  const wayToClub = useWayToClub()
  if (!clubs.length) return null
  return (
    <FormPanel>
      <Labelled tone="muted" label={tr('YOUR CLUBS')}>
        {clubs.map(({ club, role, status }) => (
          <PageRow
            key={club.id}
            bar="accent"
            lines={2}
            title={club.name}
            caption={`@${club.handle}`}
            {...wayToClub(club.handle)}
          >
            <Text variant="label" tone={status === 'pending' ? 'warning' : 'accent'}>
              {status === 'pending' ? tr('REQUESTED') : tr(CLUB_ROLE_LABEL[role]).toUpperCase()}
            </Text>
          </PageRow>
        ))}
      </Labelled>
    </FormPanel>
  )
}

// ---- Finding and founding ----

interface FindPanelProps {
  userId: string | undefined
  search: PlaceSearch
  invitesPlayers: boolean
  onProblem: TellProblem
  /** Called when the player has founded a club. */
  onFounded: () => void
  /** Shown below the buttons, so that the buttons don't move when this content appears late. */
  children: ReactNode
}

function FindPanel(props: FindPanelProps) {
  const { userId, search, invitesPlayers, onProblem, onFounded, children } = props
  const wayTo = useWayToPage()
  const wayToClub = useWayToClub()
  const [text, setText] = useState('')
  // One value for both forms, so that at most one is open. Undefined means neither.
  const [form, setForm] = useState<'club' | 'venue'>()
  // Can be true while userId is still undefined. The two buttons are then shown, but opening a
  // form gives the notice about renewing the sign-in, because both panels need a userId.
  const signedIn = useSignedIn()
  // Venues the player has just added, kept apart from the search results so that they show even
  // when the current search doesn't return them.
  const [added, setAdded] = useState<Venue[]>([])
  // The text is the key of both queries, so a change in the field leads to a new search for clubs
  // and for venues.
  const clubs = useQuery(text, () => searchClubs(text), onProblem)
  const venues = useQuery(text, () => searchVenues(text), onProblem)
  // Reload on return: clubs and venues may have been added, changed or deleted on other pages.
  useOnReturn(() => {
    clubs.reload()
    venues.reload()
    // Reloading the search doesn't refresh the added venues, so each is fetched by its id. With A
    // and B added, if A was deleted and fetching B failed, A is removed and B stays as it was.
    // Replies can arrive in any order, so each one updates the latest list and touches just the
    // entry with its own id.
    for (const { id } of added)
      void getVenue(id).then(({ data, missing }) =>
        setAdded((all) =>
          all.flatMap((venue) => (venue.id !== id ? venue : (data ?? (missing ? [] : venue)))),
        ),
      )
  })
  // If a request failed, don't say that there are no clubs or venues.
  const foundClubs = clubs.error === undefined ? clubs.latest : undefined
  const foundVenues = venues.error === undefined ? venues.latest : undefined
  const isNew = new Set(added.map(({ id }) => id))
  // A reloaded search may return a venue that was also just added. With A added and B, A found,
  // this gives A, B: one row per venue, and no duplicate React keys. NewClubPanel gets the same
  // list, so a new venue is available there at once.
  const shownVenues = [...added, ...(foundVenues ?? []).filter(({ id }) => !isNew.has(id))]
  // Picks the wording for an empty result. Text made up of spaces counts as no search.
  const searched = text.trim() !== ''
  // Pressing the button of the open form closes it, and pressing the other one switches over.
  const openForm = (next: 'club' | 'venue') => setForm(form === next ? undefined : next)
  // Leave the other form open if the player has switched to it in the meantime.
  const close = (done: 'club' | 'venue') => setForm((open) => (open === done ? undefined : open))
  return (
    <>
      {signedIn ? (
        <View style={rowStyles.buttons}>
          <AccentButton
            variant="outline"
            title={tr('Add a Venue')}
            onPress={() => openForm('venue')}
            style={rowStyles.half}
          />
          <AccentButton title={tr('Create a Club')} onPress={() => openForm('club')} style={rowStyles.half} />
        </View>
      ) : (
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Sign in to create a club or add a venue')}
          {...wayTo('/account')}
        />
      )}
      {!userId && signedIn && form && (
        <FormPanel>
          <Text tone="secondary">{tr('Renewing your sign-in. This needs a connection.')}</Text>
        </FormPanel>
      )}
      {userId && form === 'club' && (
        <NewClubPanel
          userId={userId}
          invitesPlayers={invitesPlayers}
          venues={shownVenues}
          onCancel={() => close('club')}
          onDone={(handle) => {
            close('club')
            // Asks for the list again before leaving for the new club's page, so that the club
            // isn't missing from it afterwards.
            onFounded()
            wayToClub(handle).onPress()
          }}
        />
      )}
      {userId && form === 'venue' && (
        <NewVenuePanel
          userId={userId}
          here={search.here}
          onCancel={() => close('venue')}
          onDone={(venue) => {
            close('venue')
            // Goes in front, so the newest venue heads the list.
            setAdded([venue, ...added])
          }}
        />
      )}
      {children}
      <FormPanel title={tr('Find a Club or Venue')}>
        <TextField
          accessibilityLabel={tr('Search by name, handle or city')}
          placeholder={tr('Search by name, handle or city')}
          autoCorrect={false}
          value={text}
          onChangeText={(typed) => {
            setText(typed)
            // Once the text changes, the added venues may have nothing to do with the search, and
            // they would otherwise stay above its results.
            setAdded([])
          }}
        />
        <NearbySearch search={search} onProblem={onProblem} />
        <Labelled tone="muted" label={tr('CLUBS')}>
          {foundClubs?.map(({ id, name, handle, kind }) => (
            <PageRow
              key={id}
              bar="accent"
              lines={2}
              title={name}
              caption={`@${handle} · ${tr(CLUB_KIND_LABEL[kind])}`}
              {...wayToClub(handle)}
            />
          ))}
          {foundClubs?.length === 0 && (
            <None text={searched ? tr('No club matches.') : tr('No clubs yet. Yours could be the first.')} />
          )}
        </Labelled>
        <Labelled tone="muted" label={tr('VENUES')}>
          {shownVenues.map(({ id, name, kind, city, country }) => (
            <PageRow
              key={id}
              bar="pale"
              lines={2}
              title={name}
              caption={[tr(VENUE_KIND_LABEL[kind]), city, country].filter(Boolean).join(' · ')}
              {...wayTo('community/venue/[id]', { id })}
            />
          ))}
          {foundVenues && !shownVenues.length && (
            <None text={searched ? tr('No venue matches.') : tr('No venues yet. Add the place you play.')} />
          )}
        </Labelled>
      </FormPanel>
    </>
  )
}

const None = ({ text }: { text: string }) => (
  <Text variant="bodySm" tone="muted">
    {text}
  </Text>
)

/** Clubs, venues and events near a place. */
function NearbySearch({ search, onProblem }: { search: PlaceSearch; onProblem: TellProblem }) {
  const { center, radiusKm, notFound, setCenter, unit } = search
  // Text compares by value, so a new center object with the same coordinates doesn't count as a
  // new search. Latitude 52.5, longitude 13.4 and radius 25 give "[52.5,13.4,25]", and a different
  // radius gives a different key. Without a center there is no key.
  const key = center && JSON.stringify([center.lat, center.lng, radiusKm])
  // The center is asserted because a key exists just when a center does. Missing data counts as an
  // empty list, which leaves out the whole section.
  const near = useQuery(key, () => fetchNearby(center!, radiusKm), onProblem).data ?? []
  const openPlace = useOpenPlace()
  return (
    <>
      {center ? (
        <SearchAreaControls place={search} clearLabel={tr('Clear the location')} />
      ) : (
        <>
          <LocateButton place={search} title={tr('Near Me')} />
          <CenterChooser onPick={setCenter} />
        </>
      )}
      <Notice variant="bodySm" tone="warning" text={notFound ? notLocatedText() : undefined} />
      {near.length > 0 && (
        <Labelled tone="muted" label={tr('NEAR YOU')}>
          {near.map((place) => (
            <PageRow
              key={`${place.kind} ${place.id}`}
              lines={2}
              title={place.name}
              caption={[placeKind(place), place.sub].filter(Boolean).join(' · ')}
              onPress={() => void openPlace(place)}
            >
              <Text variant="label" tone="muted">
                {distanceLabel(place.km, unit)}
              </Text>
            </PageRow>
          ))}
        </Labelled>
      )}
    </>
  )
}

/**
 * Whatever is neither a venue nor a club counts as an event, here and in useOpenPlace. A further
 * kind of place would have to be added in both.
 */
function placeKind({ kind }: NearbyPlace): string {
  if (kind === 'venue') return tr('VENUE')
  return kind === 'club' ? tr('CLUB') : tr('EVENT')
}

function useOpenPlace() {
  const wayTo = useWayToPage()
  const wayToClub = useWayToClub()
  return async (place: NearbyPlace) => {
    const { kind, id } = place
    if (kind === 'venue') wayTo('community/venue/[id]', { id }).onPress()
    else if (kind === 'club') {
      // The club's page is addressed by handle, not by id. Without a handle the press does
      // nothing.
      const handle = nearbyClubHandle(place)
      if (handle) wayToClub(handle).onPress()
    } else {
      // The event's page is addressed by its code, so the event is first looked up by id, which is
      // why opening a place is asynchronous. If the lookup yields no event, the player stays on
      // this page.
      const event = (await getEventById(id)).data
      if (event) wayTo('events/[code]', { code: event.code }).onPress()
    }
  }
}

const styles = themedSheet(() => ({ pressed: { opacity: 0.7 } }))
