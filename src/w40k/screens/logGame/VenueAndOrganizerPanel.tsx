/*
 * Asks where a game was played and, if a user is signed in, who organised it. Both answers live in
 * the form's `place` object, so the fields copy the old value and replace just their own keys. A
 * name being typed is kept apart in `typedPlace` until it is confirmed or another place is chosen.
 * Home venues, friends and clubs come from queries, and until these have data the fields work with
 * empty lists.
 */
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { playerLabel } from '@/community/labels'
import { listMyClubs } from '@/community/service/clubs'
import { listFriends } from '@/community/service/friends'
import { SHORTEST_SEARCH } from '@/community/service/lookups'
import { listHomes } from '@/community/service/profiles'
import { useQuery } from '@/community/useQuery'
import { VenueFinder } from '@/community/VenueFinder'
import { tr } from '@/i18n/tr'
import { singleTap } from '@/platform/doubleTap'
import { Palette } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { FormPanel } from '@/ui/FormPanel'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import type { PlayedAt } from '@/w40k/battle/log/gameForm'
import { useGameForm } from './useGameForm'

const LONGEST_PLACE = 80

export function VenueAndOrganizerPanel() {
  const { form, change } = useGameForm()
  const userId = useAuth().user?.id
  // Choosing or clearing a place also empties the typed text, so that it doesn't come back into
  // the field later. A change of organiser leaves the text alone, since the player may still be in
  // the middle of typing a name.
  const choose = (place: PlayedAt) => change({ place, typedPlace: '' })
  return (
    <FormPanel title={tr('Played At')}>
      <PlaceField
        userId={userId}
        value={form.place}
        onChange={choose}
        typed={form.typedPlace}
        onType={(typedPlace) => change({ typedPlace })}
      />
      {userId && (
        <OrganizerField userId={userId} value={form.place} onChange={(place) => change({ place })} />
      )}
    </FormPanel>
  )
}

interface FieldProps {
  /**
   * Undefined if no user is signed in.
   */
  userId: string | undefined
  value: PlayedAt
  onChange: (value: PlayedAt) => void
}

interface PlaceFieldProps extends FieldProps {
  /**
   * The name of the place as typed so far. Kept in the form, since the player can save the form without confirming the
   * name.
   */
  typed: string
  onType: (typed: string) => void
}

/** Where a game was played: a venue of the community, or any name. */
function PlaceField({ userId, value, onChange, typed, onType }: PlaceFieldProps) {
  // The `!` relies on `useQuery` not calling the function while there is no user id.
  const homes = useQuery(userId, () => listHomes(userId!)).data ?? []
  // Spaces around the name don't count: " Club " gives "Club", and spaces alone choose nothing
  // when Done is pressed.
  const place = typed.trim()
  // All buttons share one `singleTap`, since "Clear" appears where the others were.
  const choose = singleTap((venueName?: string, venueId?: string) =>
    onChange({ ...value, venueId, venueName }),
  )

  // A chosen place replaces the search with its name and a chip to clear it. A typed name comes
  // without an id, and `choose` then sets `venueId` to undefined, so no id of an earlier venue
  // stays behind.
  if (value.venueName !== undefined)
    return (
      <View style={rowStyles.pills}>
        <Chip small on label={value.venueName.toUpperCase()} onPress={() => {}} />
        <Chip small on={false} label={tr('CLEAR')} onPress={() => choose()} />
      </View>
    )
  // Homes that lack an id or a name get no chip. Without a user the finder is `off`, and its
  // placeholder asks for a name instead of offering a search.
  return (
    <>
      <View style={rowStyles.pills}>
        {homes.map(
          ({ venueId, venueName }) =>
            venueId &&
            venueName && (
              <Chip
                key={venueId}
                small
                on={false}
                label={`★ ${venueName.toUpperCase()}`}
                onPress={() => choose(venueName, venueId)}
              />
            ),
        )}
        <Chip small on={false} label={tr('VIRTUAL')} onPress={() => choose(tr('Virtual'))} />
      </View>
      <VenueFinder
        autoCorrect
        capitals
        off={!userId}
        placeholder={userId ? tr('Search a store, club or table') : tr('Store, club or table (optional)')}
        maxLength={LONGEST_PLACE}
        returnKeyType="done"
        value={typed}
        onChangeText={onType}
        onSubmitEditing={() => place && choose(place)}
        onPick={({ id, name }) => choose(name, id)}
      />
      {place.length >= SHORTEST_SEARCH && (
        <Text variant="caption" color={Palette.textMuted}>
          {tr('Done keeps the name as typed.')}
        </Text>
      )}
    </>
  )
}

/** The friend or club that organised the game. */
function OrganizerField({ userId, value, onChange }: FieldProps & { userId: string }) {
  const friends = useQuery(userId, () => listFriends(userId)).data?.friends ?? []
  const clubs = useQuery(userId, () => listMyClubs(userId)).data ?? []
  // Clubs in which the membership has another status aren't offered as organisers.
  const mine = clubs.filter(({ status }) => status === 'active')
  // With neither friends nor active clubs the whole field is left out, including the chip for the
  // player. This is also the case while both queries have no data yet.
  if (!friends.length && !mine.length) return null
  // Builds one radio chip, which is on only if both kind and id match. The first chip passes
  // neither, so it is on while no organiser is set, and pressing it clears kind, id and name
  // together.
  const chip = (
    label: string,
    organizerKind?: PlayedAt['organizerKind'],
    organizerId?: string,
    organizerName?: string,
  ) => (
    <Chip
      key={organizerId ?? ''}
      small
      role="radio"
      label={label.toUpperCase()}
      on={value.organizerKind === organizerKind && value.organizerId === organizerId}
      onPress={() => onChange({ ...value, organizerKind, organizerId, organizerName })}
    />
  )
  return (
    <Labelled tone="muted" label={tr('ORGANIZER')}>
      <View accessibilityRole="radiogroup" style={rowStyles.pills}>
        {chip(tr('NOBODY IN PARTICULAR'))}
        {chip(tr('YOU'), 'me', userId)}
        {friends.map((friend) => {
          // The same text is shown on the chip, before it is put in capitals, and stored as
          // `organizerName`.
          const name = playerLabel(friend, tr('A friend'))
          return chip(name, 'friend', friend.userId, name)
        })}
        {mine.map(({ club: { id, name } }) => chip(name, 'club', id, name))}
      </View>
    </Labelled>
  )
}
