/*
 * Loads a player by handle and shows their shared games, with a header above and PlayerPanels
 * below as the last row of one list. Player resolves the profile, and Page then combines it with
 * the feed and with the tie from useRelationship. That tie decides which button the header offers,
 * whether the friends' panels appear and which games are tagged. A change of tie runs back up:
 * Friendship tells useRelationship, and an effect in Page reloads the feed and the profile.
 */
import { useLocalSearchParams } from 'expo-router'
import { useCallback, useMemo, useRef, useState } from 'react'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { normalizeHandle } from '@/community/handles'
import { playerLabel } from '@/community/labels'
import type { FeedItem, PublicProfile } from '@/community/records'
import { fetchFeed, sharedGamesChanged } from '@/community/service/feed'
import { getPublicProfile, listFriends, requestFriend } from '@/community/service/friends'
import { arrangeFeed } from '@/community/sharedGames'
import { useQuery } from '@/community/useQuery'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { getFactionBanner } from '@/theme/banners'
import { Factions } from '@/theme/factionThemes'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { accentOnPage, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { ListScreen } from '@/ui/ListScreen'
import { Notice } from '@/ui/Notice'
import { usePageEffect } from '@/ui/pageOpening'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { SectionLabel } from '@/ui/SectionLabel'
import { Text } from '@/ui/Text'
import { useOnReturn } from '@/ui/useOnReturn'
import { useWayToPage } from '@/ui/wayTo'
import { FactionArtCard } from './FactionArtCard'
import { useCommunityGameAdapter } from './game'
import { PagePlaceholder } from './PagePlaceholder'
import { PlayerPanels } from './PlayerPanels'
import { gamesAgainstMe, type Relationship, relationshipTo } from './player'
import { useBusy } from './useBusy'

/**
 * The public page of a player, remounted for each player and reader, so that nothing of a friend shows on a stranger's
 * page.
 */
export function PlayerScreen() {
  const { handle } = useLocalSearchParams<{ handle: string }>()
  const { user, loading } = useAuth()
  // For example, signing out on the page of "ann" changes the key from "u1|ann" to
  // "undefined|ann", which discards all state below.
  return <Player key={`${user?.id}|${handle}`} handle={handle} userId={user?.id} waits={loading} />
}

interface PlayerProps {
  handle: string
  userId: string | undefined
  /** True until the app knows whether a user is signed in, and who it is. */
  waits: boolean
}

function Player({ handle, userId, waits }: PlayerProps) {
  const ownHandle = useAuth().profile?.username
  const isOwn = useRef(false)
  // The first load goes by the handle of the route. Once the profile is known to be the user's
  // own, later loads use their current username: after a rename from "ann" to "bea" the route
  // still says "ann", but the reload asks for "bea". A ref serves here because the query function
  // reads it when it is called.
  const {
    data: profile,
    error,
    reload,
  } = useQuery(waits ? undefined : handle, () => getPublicProfile((isOwn.current && ownHandle) || handle))
  isOwn.current = profile != null && profile.id === userId
  // Reload the user's own profile on return: they may have changed it on the account page.
  useOnReturn(() => {
    if (isOwn.current) reload()
  })
  // A null profile means that nobody was found, and undefined that there is no answer yet. The
  // placeholder gets its text about a missing player just for null.
  if (profile) return <Page profile={profile} userId={userId} onNewTie={reload} />
  return (
    <PagePlaceholder
      title={tr('Player')}
      none={
        profile === null &&
        tr('No player goes by @{handle}, or they keep their profile private.', {
          handle: normalizeHandle(handle),
        })
      }
      problem={error}
      onRetry={reload}
    />
  )
}

/**
 * Whether the signed-in user and the player are friends, or one has sent a friend request. Undefined until this is
 * known.
 */
function useRelationship(playerId: string, userId: string | undefined) {
  // Without a user, or on the user's own page, nothing is asked and the tie stays undefined.
  const asks = userId !== undefined && userId !== playerId
  const { data, error, reload } = useQuery(asks ? userId : undefined, () => listFriends(userId!))
  // A request is answered after an await, when the closure that started it may hold outdated data.
  // The ref gives tell the data of the latest render.
  const latest = useRef(data)
  latest.current = data
  /** What the player has just done here. It counts until the friends have been loaded again. */
  const [told, setTold] = useState<{ tie: Relationship; since: typeof data }>()
  // Reload on return, since a friend request may have been answered on another page.
  useOnReturn(reload)
  // A failed load counts as 'none' instead of unknown, so that the button for adding a friend
  // still appears.
  const known = data ? relationshipTo(playerId, data) : error === undefined ? undefined : 'none'
  const tell = (tie: Relationship) => {
    setTold({ tie, since: latest.current })
    // An answer that is still on its way may not include it yet.
    reload()
  }
  // The two are compared by identity. If tell('asked') runs while data is list A, the tie reads
  // 'asked' as long as data is still A. As soon as list B replaces it, the tie is worked out from
  // B again.
  return { tie: told && told.since === data ? told.tie : known, tell }
}

interface PageProps {
  profile: PublicProfile
  userId: string | undefined
  onNewTie(): void
}

const NO_ITEMS: FeedItem[] = []
/**
 * Shared by all renders, so that the row renderer below does not change for strangers when the
 * battle log does.
 */
const NO_TAGS: ReadonlySet<string> = new Set()
/**
 * The panels below the games travel through the list as a row of their own, marked by the string
 * 'foot'.
 */
type Row = FeedItem | 'foot'
const keyOf = (row: Row) => (row === 'foot' ? row : row.id)
const typeOf = (row: Row) => {
  if (row === 'foot') return row
  return row.kind === 'game' ? 'game' : 'notice'
}

function Page({ profile, userId, onNewTie }: PageProps) {
  const { id } = profile
  const own = userId === id
  const name = playerLabel(profile, tr('A player'))
  const { tie, tell } = useRelationship(id, userId)
  const isFriend = userId !== undefined && tie === 'friend'
  const [problem, setProblem] = useState<string>()

  const feed = useQuery(id, () => fetchFeed({ authorId: id, limit: 40 }))
  // On the user's own page the feed follows changes to their shared games. What on returns serves
  // as the cleanup of the effect.
  usePageEffect(() => (own ? sharedGamesChanged.on(feed.reload) : undefined), [own, feed.reload])
  // Reload when the friendship changes: friends see more games than strangers do, and are counted on the player's page.
  const formerTie = useRef(tie)
  // The step from undefined to the first known tie is not a change, because the feed and profile
  // have just been requested. Going from 'none' to 'asked' or from 'asked' to 'friend' reloads
  // both. The former tie is stored last, after the comparison has used it.
  usePageEffect(() => {
    if (formerTie.current && formerTie.current !== tie) {
      feed.reload()
      onNewTie()
    }
    formerTie.current = tie
  }, [tie, feed.reload, onNewTie])
  const items = useMemo(() => arrangeFeed(feed.data ?? NO_ITEMS), [feed.data])
  // useLog is a hook that comes from the adapter, so it has to be called on each render, for
  // strangers too, although its result is used for friends alone.
  const { useLog, FeedCard } = useCommunityGameAdapter()
  const battles = useLog()
  const against = useMemo(
    () => (isFriend ? gamesAgainstMe(items, battles) : NO_TAGS),
    [isFriend, items, battles],
  )
  // The foot is added even to an empty feed, so the panels show for a player without games.
  const rows = useMemo<Row[]>(() => [...items, 'foot'], [items])
  // Whatever a row shows must be listed in the dependencies, or rows keep old values. setProblem
  // can be left out because React keeps state setters stable.
  const renderRow = useCallback(
    (row: Row) =>
      row === 'foot' ? (
        <PlayerPanels
          profile={profile}
          name={name}
          friendOf={isFriend ? userId : undefined}
          onProblem={setProblem}
        />
      ) : (
        <View style={styles.card}>
          <FeedCard item={row} tag={against.has(row.id) ? tr('VS YOU') : undefined} />
        </View>
      ),
    [profile, name, isFriend, userId, against, FeedCard],
  )
  return (
    <ListScreen
      rows={rows}
      renderRow={renderRow}
      keyOf={keyOf}
      typeOf={typeOf}
      head={
        <View style={styles.head}>
          <ScreenHeader title={name} overline={profile.username && `@${profile.username}`} />
          <Hero profile={profile}>
            {own ? (
              <ToAccount title={tr('Edit Your Profile')} />
            ) : userId ? (
              <Friendship profile={profile} name={name} tie={tie} onTie={tell} onProblem={setProblem} />
            ) : (
              <ToAccount title={tr('Sign In to Add a Friend')} />
            )}
            <Notice variant="bodySm" tone="secondary" text={problem} />
          </Hero>
          <SectionLabel>{tr('Games')}</SectionLabel>
          {feed.data && !items.length && (
            <Text variant="bodySm" tone="muted">
              {own
                ? tr('You have shared no games yet. Open a finished battle and share it from its summary.')
                : tr('{name} has shared no games you can see.', { name })}
            </Text>
          )}
        </View>
      }
    />
  )
}

/** Who the player is, in the colours of their faction. */
function Hero({ profile, children }: { profile: PublicProfile; children: React.ReactNode }) {
  const { faction: current } = useFactionTheme()
  const { factionId = '', homeCity, friends, bio } = profile
  // Undefined for a player without a known faction. The colours then come from the reader's
  // current theme, and the faction's name drops out of the line: with no home city either, three
  // friends leave just "3 FRIENDS".
  const faction = Factions[factionId]
  const art = getFactionBanner(faction?.id)
  const line = [faction && tg(faction.name), homeCity, trn(friends, '{n} friend', '{n} friends')]
  return (
    <FactionArtCard accent={faction?.accent ?? current.accent} art={art} testID="player-hero">
      <Text variant="label" color={accentOnPage((faction ?? current).accentBright)}>
        {line.filter(Boolean).join(' · ').toUpperCase()}
      </Text>
      {bio && <Text tone="secondary">{bio}</Text>}
      {children}
    </FactionArtCard>
  )
}

function ToAccount({ title }: { title: string }) {
  const wayTo = useWayToPage()
  return <AccentButton variant="outline" title={title} {...wayTo('/account')} />
}

interface FriendshipProps {
  profile: PublicProfile
  name: string
  tie: Relationship | undefined
  onTie: (tie: Relationship) => void
  onProblem: (problem: string | undefined) => void
}

/**
 * 'asked' means that the user sent the request, and 'asking' that the player did. The second leads
 * to the friends tab, where the request can be answered.
 */
function Friendship({ profile: { username }, name, tie, onTie, onProblem }: FriendshipProps) {
  const wayTo = useWayToPage()
  const { isBusy, run } = useBusy()
  const add = (handle: string) =>
    void run(handle, async () => {
      // Clears the message of an earlier attempt before the new one starts.
      onProblem(undefined)
      const { data, error } = await requestFriend(handle)
      if (error !== null) onProblem(error)
      else onTie(data.status === 'accepted' ? 'friend' : 'asked')
    })
  if (tie === 'friend')
    return (
      <Text variant="label" tone="success">
        {tr('FRIENDS')}
      </Text>
    )
  if (tie === 'asked')
    return (
      <Text variant="label" tone="warning">
        {tr('REQUEST SENT')}
      </Text>
    )
  if (tie === 'asking')
    return (
      <AccentButton
        title={tr('{name} Wants to Be Friends. Answer', { name })}
        {...wayTo({ pathname: '/community', params: { tab: 'friends' } })}
      />
    )
  // Offering the button before the tie is known could invite a request to someone who is already a
  // friend. A player without a username cannot be asked, since requests go by handle.
  if (tie === undefined || !username) return null
  return <AccentButton title={tr('Add Friend')} disabled={isBusy(username)} onPress={() => add(username)} />
}

const styles = themedSheet(() => ({
  head: { gap: Spacing.three },
  card: { paddingBottom: Spacing.two },
}))
