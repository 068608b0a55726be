/*
 * Loads the shared games and shows them as a list that can be narrowed to friends, the user's
 * clubs or the surroundings. The feed query depends on the account and the place searched; its
 * answer is arranged once and then filtered on the device. Friends and clubs are loaded
 * separately, because their filters compare the items with them. Failures of all three queries go
 * to the parent, together with one way to repeat them.
 */
import { type ReactElement, useCallback, useDeferredValue, useMemo, useState } from 'react'
import { View } from 'react-native'
import { useAuth, useSignedIn } from '@/account/AuthProvider'
import { LocateButton } from '@/community/PlaceControls'
import type { FeedItem } from '@/community/records'
import { listMyClubs } from '@/community/service/clubs'
import { fetchFeed, sharedGamesChanged } from '@/community/service/feed'
import { listFriends } from '@/community/service/friends'
import { arrangeFeed, wasPlayedNear } from '@/community/sharedGames'
import type { PlaceSearch } from '@/community/usePlaceSearch'
import { useQuery } from '@/community/useQuery'
import { tr, trc } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Chip } from '@/ui/Chip'
import { ListScreen } from '@/ui/ListScreen'
import { Notice } from '@/ui/Notice'
import { Panel } from '@/ui/Panel'
import { usePageEffect } from '@/ui/pageOpening'
import { Text } from '@/ui/Text'
import { notLocatedText } from './communityTexts'
import { useCommunityGameAdapter } from './game'

const FILTERS = ['all', 'friends', 'clubs', 'near'] as const
type Filter = (typeof FILTERS)[number]

const filterLabel = (filter: Filter): string => {
  if (filter === 'all') return trc('feed', 'ALL')
  if (filter === 'friends') return tr('FRIENDS')
  return filter === 'clubs' ? tr('MY CLUBS') : tr('NEAR ME')
}

const NONE: FeedItem[] = []
const keyOf = ({ id }: FeedItem) => id
/**
 * Defined outside the component, like `keyOf`, so that the list gets the same functions at each
 * render.
 */
const typeOf = ({ kind }: FeedItem) => (kind === 'game' ? 'game' : 'notice')

interface FeedTabProps {
  /** Shown above the content of every tab. */
  head: ReactElement
  search: PlaceSearch
  onProblem: (error: string, retry: () => void) => void
}

/** The feed of games that players have shared, as far as the user may see them. */
export function FeedTab({ head, search, onProblem }: FeedTabProps) {
  const { FeedCard } = useCommunityGameAdapter()
  const { user, loading } = useAuth()
  const userId = user?.id
  const signedIn = useSignedIn()
  // Starts at "all" whenever the tab is opened anew, while the place search belongs to the parent
  // and outlasts a change of tab.
  const [filter, setFilter] = useState<Filter>('all')
  const { center, radiusKm } = search

  // The retry reloads all three queries, whichever of them failed. It may name `feed`, `clubs` and
  // `friends` before they are declared, because it only reads them when it is called, after this
  // render.
  const tell = (error: string) =>
    onProblem(error, () => {
      for (const answer of [feed, clubs, friends]) answer.reload()
    })
  // Without a centre the radius has no meaning, so a change of radius then leaves the query's key
  // as it is.
  const around = center && [center.lat, center.lng, radiusKm]
  // The key holds everything the request depends on. User "u1" within 50 km of 48.4, 10 gives
  // `["u1",[48.4,10,50]]`, and a signed-out user without a place gives `[null,null]`, which is
  // still a key, so public games can load. There is no key while the account is loading, as the
  // reader isn't known yet.
  const feed = useQuery(
    loading ? undefined : JSON.stringify([userId, around]),
    () => fetchFeed(center ? { center, radiusKm } : {}),
    tell,
  )
  usePageEffect(() => sharedGamesChanged.on(feed.reload), [feed.reload])
  const clubs = useQuery(userId, () => listMyClubs(userId!), tell)
  const friends = useQuery(userId, () => listFriends(userId!), tell)
  // Only the filters for friends and clubs need a second query. Until it has data, the hint about
  // an empty feed is held back, since an empty list proves nothing yet. Signed-out users have
  // nothing to wait for and do see the hint.
  const needed = { all: undefined, near: undefined, friends, clubs }[filter]
  // The friends or clubs to filter by are still loading, or could not be loaded.
  const isUnknown = userId && needed && !needed.data

  // Depends on the feed alone, so switching filters doesn't arrange it again.
  const items = useMemo(() => arrangeFeed(feed.latest ?? NONE), [feed.latest])
  const shown = useMemo(() => {
    if (filter === 'all') return items
    // Until a centre is known, nearness can't be judged, so every item with a venue is kept.
    if (filter === 'near')
      return items.filter((item) => (center ? wasPlayedNear(item, center, radiusKm) : item.venueId))
    // Without loaded friends the set is empty, and the filter lets nothing through.
    const authors = new Set(friends.data?.friends.map((friend) => friend.userId))
    if (filter === 'friends') return items.filter(({ authorId }) => authors.has(authorId))
    // A pending membership doesn't count as one of the user's clubs. Items without a club are
    // dropped below.
    const mine = new Set(clubs.data?.filter(({ status }) => status === 'active').map(({ club }) => club.id))
    return items.filter(({ clubId }) => clubId && mine.has(clubId))
  }, [items, filter, center, radiusKm, friends.data, clubs.data])

  // Stays the same function until `FeedCard` changes, so choosing a filter gives the list no new
  // way to render its rows.
  const renderRow = useCallback(
    (item: FeedItem) => (
      <View style={styles.row}>
        <FeedCard item={item} />
      </View>
    ),
    [FeedCard],
  )
  return (
    <ListScreen
      // Deferred, so that the chip reacts to the tap at once and the cards follow.
      rows={useDeferredValue(shown)}
      renderRow={renderRow}
      keyOf={keyOf}
      typeOf={typeOf}
      head={
        <View style={styles.head}>
          {head}
          <Panel title={tr('Feed')}>
            <View style={styles.body}>
              <View style={styles.chips}>
                {FILTERS.map((name) => (
                  <Chip
                    key={name}
                    small
                    role="radio"
                    label={filterLabel(name)}
                    on={name === filter}
                    onPress={() => setFilter(name)}
                  />
                ))}
              </View>
              {filter === 'near' && !center && (
                <>
                  <LocateButton place={search} title={tr('Find Games Near Me')} />
                  <Notice
                    variant="bodySm"
                    tone="warning"
                    text={search.notFound ? notLocatedText() : undefined}
                  />
                </>
              )}
              {!signedIn && (
                <Text variant="bodySm" tone="muted">
                  {tr(
                    'Sign in to see your friends’ games and your clubs’ news. Public games shared near you show without an account.',
                  )}
                </Text>
              )}
              {feed.data && !isUnknown && !shown.length && (
                <Text variant="bodySm" tone="muted">
                  {tr(
                    'Nothing here yet. Share a finished game from its summary, add a friend, or join a club, and their games gather here.',
                  )}
                </Text>
              )}
            </View>
          </Panel>
        </View>
      }
    />
  )
}

/**
 * The rows are separate children of the list, so each brings the space below it as padding.
 */
const styles = themedSheet(() => ({
  head: { gap: Spacing.three },
  body: { gap: Spacing.three },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.two },
  row: { paddingBottom: Spacing.two },
}))
