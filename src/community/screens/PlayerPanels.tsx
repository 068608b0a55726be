/*
 * Builds the panels at the foot of a player's page from the loaded profile and, for a friend, from
 * further queries. The reader's own clubs and homes are fetched to mark what both have in common,
 * and EventPanels adds the events and campaigns of the player. Everything ends up in Rows, which
 * shows a text when it is empty, and Row, which links to a page where there is one.
 */
import type { Href } from 'expo-router'
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { CLUB_ROLE_LABEL } from '@/community/labels'
import type { FriendEvent, PublicProfile } from '@/community/records'
import { listMyClubs } from '@/community/service/clubs'
import { friendEvents } from '@/community/service/hostedEvents'
import { communitySettingsAvailable } from '@/community/service/lookups'
import { listHomes } from '@/community/service/profiles'
import { useQuery } from '@/community/useQuery'
import { eventKindDetails } from '@/events/kinds'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { sharedListDate } from '@/ui/dates'
import { Icon } from '@/ui/Icon'
import { Panel } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { useCommunityGameAdapter } from './game'
import { clubsInCommon, homeKey, homesInCommon, splitEventsByKind } from './player'

interface PlayerPanelsProps {
  profile: PublicProfile
  name: string
  /** The reader's id, if the player is their friend. */
  friendOf: string | undefined
  onProblem: (problem: string | undefined) => void
}

/** The player's clubs and home bases. Friends also see the lists and events that the player shares. */
export function PlayerPanels({ profile, name, friendOf, onProblem }: PlayerPanelsProps) {
  const { id: userId, username, displayName, clubs, homes } = profile
  const { FriendListsPanel } = useCommunityGameAdapter()
  // The assertions here and below rely on useQuery not calling its function while the key is
  // undefined. For a reader who is not a friend both lists are then empty, so no club or home is
  // marked as shared.
  const myClubs = useQuery(friendOf, () => listMyClubs(friendOf!)).data ?? []
  const myHomes = useQuery(friendOf, () => listHomes(friendOf!)).data ?? []
  const sharedClubs = clubsInCommon(clubs, myClubs)
  const sharedHomes = homesInCommon(homes, myHomes)
  // FriendListsPanel works on a list of friends, so the profile is put into that shape and passed
  // as the only entry.
  const friend = { friendshipId: '', userId, username, displayName, since: '' }
  return (
    <View style={styles.panels}>
      {friendOf && (
        <>
          <FriendListsPanel
            userId={friendOf}
            friends={[friend]}
            onProblem={onProblem}
            title={tr('Lists')}
            emptyText={tr('{name} shares no lists with friends.', { name })}
          />
          <EventPanels playerId={userId} name={name} />
        </>
      )}
      <Panel title={tr('Clubs')}>
        <Rows none={tr('No clubs.')}>
          {clubs.map((club) => (
            <Row
              key={club.id}
              title={club.name}
              caption={tr(CLUB_ROLE_LABEL[club.role] ?? club.role)}
              shared={sharedClubs.has(club.id)}
              href={{ pathname: '/community/club/[handle]', params: { handle: club.handle } }}
            />
          ))}
        </Rows>
      </Panel>
      <Panel title={tr('Home Bases')}>
        <Rows none={tr('None named.')}>
          {homes.map((home, at) => {
            // A venue takes precedence over a club, both for the title and for the link. A home
            // without a venue gets no link.
            const { venueId, venueName, clubName } = home
            // Some homes have no key. Those use their position in the list as the React key and
            // are never marked as shared.
            const key = homeKey(home)
            return (
              <Row
                key={key ?? at}
                title={venueId ? (venueName ?? tr('A venue')) : (clubName ?? tr('A club'))}
                shared={key !== undefined && sharedHomes.has(key)}
                href={venueId ? { pathname: '/community/venue/[id]', params: { id: venueId } } : undefined}
              />
            )
          })}
        </Rows>
      </Panel>
    </View>
  )
}

function EventPanels({ playerId, name }: { playerId: string; name: string }) {
  // If the community settings are not available, the query succeeds with null instead of an error,
  // so the panels stay away without a message.
  const { data } = useQuery<FriendEvent[] | null>(playerId, async () =>
    (await communitySettingsAvailable()) ? friendEvents(playerId) : { data: null, error: null },
  )
  // Covers both null, when the feature is unavailable, and undefined, when there is no answer yet.
  // An empty array passes, and each panel then shows its own empty text.
  if (!data) return null
  const { events, campaigns } = splitEventsByKind(data)
  const rows = (all: readonly FriendEvent[]) =>
    all.map((event) => (
      <Row
        key={event.eventId}
        title={event.name}
        caption={eventCaption(event)}
        shared={event.iPlay}
        href={{ pathname: '/events/[code]', params: { code: event.code } }}
      />
    ))
  return (
    <>
      <Panel title={tr('Events')}>
        <Rows none={tr('{name} is in no events you can see.', { name })}>{rows(events)}</Rows>
      </Panel>
      <Panel title={tr('Campaigns')}>
        <Rows none={tr('{name} is in no campaigns you can see.', { name })}>{rows(campaigns)}</Rows>
      </Panel>
    </>
  )
}

/**
 * Joins whatever is known about the event. With a known kind, no club, a start date and dropped
 * set, the caption has three parts with two dots between them. A kind without details is shown by
 * its raw name.
 */
function eventCaption({ kind, clubName, startsOn, dropped }: FriendEvent): string {
  const label = eventKindDetails(kind)?.label
  const parts = [
    label ? tr(label) : kind,
    clubName,
    startsOn && sharedListDate(startsOn),
    dropped && tr('Dropped'),
  ]
  return parts.filter(Boolean).join(' · ')
}

/**
 * Takes an array, not just any node, because the choice of the empty text depends on its length.
 * Pass the mapped rows directly: wrapped in a fragment they would no longer be an array.
 */
const Rows = ({ none, children }: { none: string; children: ReactNode[] }) =>
  children.length ? (
    <View style={styles.rows}>{children}</View>
  ) : (
    <Text variant="bodySm" tone="muted">
      {none}
    </Text>
  )

interface RowProps {
  title: string
  caption?: string
  /** Whether the user also belongs to this club, has this home base or plays in this event. */
  shared: boolean
  href?: Href
}

/**
 * Without an href the row is plain text: it has no button role, is disabled and shows no arrow.
 * Spreading the undefined that href && gives then adds no props.
 */
function Row({ title, caption, shared, href }: RowProps) {
  const wayTo = useWayToPage()
  return (
    <Pressable
      accessibilityRole={href ? 'button' : undefined}
      disabled={!href}
      {...(href && wayTo(href))}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <View style={styles.texts}>
        <Text variant="subheading" numberOfLines={2}>
          {title}
        </Text>
        {caption && (
          <Text variant="caption" tone="muted" numberOfLines={2}>
            {caption}
          </Text>
        )}
      </View>
      {shared && <Tag small label={tr('YOU TOO')} color={Palette.success} />}
      {href && <Icon name="chevron-right" size={16} color={Palette.textMuted} />}
    </Pressable>
  )
}

/**
 * The texts may shrink below their natural width because of minWidth 0, so that a long title wraps
 * instead of pushing the tag and the arrow out of the row.
 */
const styles = themedSheet(() => ({
  panels: { gap: Spacing.three, paddingTop: Spacing.two },
  rows: { gap: Spacing.three },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  pressed: { opacity: 0.7 },
  texts: { flex: 1, minWidth: 0 },
}))
