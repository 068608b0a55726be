/*
 * Holds together the three tabs of the community and what they share: the chosen tab, the place
 * search, the club invitations and the latest problem. Tabs report failures through `tell`, and
 * the header shows them in one panel with a single button that repeats the failed requests. The
 * same header stands above whichever tab is open. The friends and clubs tabs can also open the QR
 * scanner, which lies over their screen.
 */
import { useLocalSearchParams } from 'expo-router'
import { useCallback, useState } from 'react'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { listFriends } from '@/community/service/friends'
import { usePlaceSearch } from '@/community/usePlaceSearch'
import { useQuery } from '@/community/useQuery'
import { tr } from '@/i18n/tr'
import { useFactionTheme } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { Panel } from '@/ui/Panel'
import { Screen } from '@/ui/Screen'
import { ScreenHeader } from '@/ui/ScreenHeader'
import { Text } from '@/ui/Text'
import { useOnReturn } from '@/ui/useOnReturn'
import { useWayToPage } from '@/ui/wayTo'
import { CommunityQrScanner } from './CommunityQrScanner'
import { ClubsTab } from './clubs/ClubsTab'
import { communityErrorText, type TellProblem } from './communityTexts'
import { FeedTab } from './FeedTab'
import { FriendsTab } from './FriendsTab'
import { useClubInvites } from './useClubInvites'

type Tab = 'feed' | 'friends' | 'clubs'
const TABS: readonly Tab[] = ['feed', 'friends', 'clubs']

interface Problem {
  text: string
  /** Functions that repeat the failed requests. */
  retries: ReadonlySet<() => void>
}

/** The community's start page, remounted for each account so that it never shows another account's data. */
export function CommunityScreen() {
  return <Hub key={useAuth().identity} />
}

function Hub() {
  const userId = useAuth().user?.id
  const { tab: first } = useLocalSearchParams<{ tab?: string }>()
  // The address can name the tab to start with. An unknown or missing name gives the feed, and
  // later changes of the parameter don't switch the tab, since this is only the initial state.
  const [tab, setTab] = useState<Tab>(TABS.find((name) => name === first) ?? 'feed')
  const [problem, setProblem] = useState<Problem>()
  const [scanning, setScanning] = useState(false)
  const search = usePlaceSearch()
  const invites = useClubInvites(userId)
  const friends = useQuery(userId, () => listFriends(userId!))
  useOnReturn(friends.reload)

  // Needs no dependencies, because the updater gets the previous problem as its argument. The
  // function thus stays the same for as long as the page is mounted.
  const tell = useCallback<TellProblem>((error, retry) => {
    // An empty error is ignored, so a report of success doesn't remove a problem that is still
    // shown.
    if (!error) return
    // The newest text replaces the older one, but the retries add up. If requests A, B and A again
    // fail, the panel shows the last text and its button repeats A and B once each, because a set
    // drops the same function.
    setProblem((before) => ({
      text: communityErrorText(error),
      retries: new Set([...(before?.retries ?? []), ...(retry ? [retry] : [])]),
    }))
  }, [])
  const scan = () => setScanning(true)
  const head = (
    <View style={styles.head}>
      <ScreenHeader title={tr('Community')} />
      <Text variant="bodySm" tone="secondary">
        {tr(
          'The games your friends play, the clubs and stores near you, and the people behind the lists. Share a finished game from its summary, add a friend by handle, join a club with its code.',
        )}
      </Text>
      <Tabs
        tab={tab}
        requests={friends.data?.incoming.length ?? 0}
        invites={invites.invites.length}
        onChoose={setTab}
      />
      {problem && (
        <Panel>
          <View style={styles.problem}>
            <Text tone="warning" accessibilityLiveRegion="polite">
              {problem.text}
            </Text>
            {problem.retries.size > 0 && (
              <AccentButton
                size="sm"
                variant="outline"
                title={tr('Try Again')}
                onPress={() => {
                  // Cleared before the retries start, so that a new failure reported by one of
                  // them isn't wiped out. The loop still has its functions, since `problem` here
                  // is the value from this render.
                  setProblem(undefined)
                  for (const retry of problem.retries) retry()
                }}
              />
            )}
          </View>
        </Panel>
      )}
    </View>
  )
  // The feed scrolls as a list of its own and takes the header as part of it, so it isn't placed
  // inside `Screen`. The return has to come after all hooks, which must run in the same order for
  // every tab.
  if (tab === 'feed') return <FeedTab head={head} search={search} onProblem={tell} />
  return (
    <Screen overlays={<CommunityQrScanner visible={scanning} onClose={() => setScanning(false)} />}>
      {head}
      {tab === 'friends' && <FriendsTab onProblem={tell} onScan={scan} onAnswered={friends.reload} />}
      {tab === 'clubs' && <ClubsTab search={search} invites={invites} onProblem={tell} onScan={scan} />}
    </Screen>
  )
}

interface TabsProps {
  tab: Tab
  /** Number of players whose friend request waits for an answer. */
  requests: number
  /** Number of clubs whose invitation waits for an answer. */
  invites: number
  onChoose: (tab: Tab) => void
}

/**
 * Events have their own page, so their chip is a link and is never on, while the other three act
 * as radio buttons.
 */
function Tabs({ tab, requests, invites, onChoose }: TabsProps) {
  const wayTo = useWayToPage()
  const { accent } = useFactionTheme().faction
  // A count of zero is left out: two requests give "FRIENDS 2", none gives just "FRIENDS".
  const labels: Record<Tab, string> = {
    feed: tr('FEED'),
    friends: requests ? tr('FRIENDS {n}', { n: requests }) : tr('FRIENDS'),
    clubs: invites ? tr('CLUBS & VENUES {n}', { n: invites }) : tr('CLUBS & VENUES'),
  }
  const chipOf = (name: Tab) => (
    <Chip
      small
      role="radio"
      label={labels[name]}
      on={name === tab}
      onPress={() => onChoose(name)}
      style={styles.tab}
    />
  )
  return (
    <View style={styles.tabs}>
      <View style={styles.pair}>
        {chipOf('feed')}
        {chipOf('friends')}
      </View>
      <View style={styles.pair}>
        {chipOf('clubs')}
        <Chip small label={tr('EVENTS ›')} on={false} ink={accent} {...wayTo('/events')} style={styles.tab} />
      </View>
    </View>
  )
}

const styles = themedSheet(() => ({
  head: { gap: Spacing.three },
  tabs: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
  // If the four chips don't fit side by side, they wrap in pairs.
  pair: { flexGrow: 1, flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.one },
  tab: { flexGrow: 1, paddingHorizontal: 5 },
  problem: { gap: Spacing.two, alignItems: 'flex-start' },
}))
