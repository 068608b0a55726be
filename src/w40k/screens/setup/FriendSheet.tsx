/*
 * Lets the player fill a place in the battle setup from their friends, with a list that the friend
 * shares or with the name alone. Two queries load the friends and the shared lists, and the lists
 * are cut down to the edition of the setup. One state value, the chosen friend, switches the sheet
 * between the page of friends and the page of that friend's lists. Tapping a list fetches the full
 * army and hands it to the caller, after which the sheet closes. The check that hides the button
 * is exported, so that other parts of the setup follow the same condition.
 */
import { useRouter } from 'expo-router'
import { useRef, useState } from 'react'
import { ActivityIndicator } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import type { FriendEntry } from '@/community/records'
import { listFriends } from '@/community/service/friends'
import { useQuery } from '@/community/useQuery'
import { tg } from '@/i18n/content'
import { tr, trn } from '@/i18n/tr'
import { Factions } from '@/theme/factionThemes'
import { AccentButton } from '@/ui/AccentButton'
import { BottomSheet } from '@/ui/BottomSheet'
import { choiceListStyle } from '@/ui/ChoiceRow'
import { sharedListDate } from '@/ui/dates'
import { Icon } from '@/ui/Icon'
import { Overlay } from '@/ui/Overlay'
import { PickerRow, type SheetProps } from '@/ui/PickerSheet'
import { usePageEffect } from '@/ui/pageOpening'
import { SheetHeader } from '@/ui/SheetHeader'
import { SheetScrollView } from '@/ui/SwipeSheet'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import { playRulesOfSetup } from '@/w40k/battle/setup/setup'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import {
  type FriendListSource,
  type FriendSharedList,
  fetchFriendList,
  friendNameFor,
  listFriendLists,
  pickableLists,
} from '@/w40k/sharing/friendLists'
import { useFriendListsOn } from '../share/useFriendListsOn'
import { useSetup } from './SetupProvider'

/** Whether the player can choose a friend. In a linked battle the other phones say who plays. */
export function useCanChooseFriends(): boolean {
  const linked = useSetup(({ choices }) => choices.linkedCode !== undefined)
  // The hooks stand before `&&` so that they run on each render. With `!linked` first, linking a
  // battle would change the number of hooks called, which React doesn't allow.
  return useFriendListsOn(useAuth().user?.id) && !linked
}

interface FriendButtonProps extends PressHandlers {
  accent: string
}

/** Button that opens `FriendSheet`. Hidden if the player can't choose a friend. */
export function FriendButton({ accent, ...way }: FriendButtonProps) {
  if (!useCanChooseFriends()) return null
  return (
    <AccentButton
      fullWidth
      variant="outline"
      accentColor={accent}
      left={<Icon name="community" size={16} color={accent} />}
      title={tr('Choose a Friend')}
      {...way}
    />
  )
}

interface FriendSheetProps extends SheetProps {
  /** Called if only the friend's name is used, without a list. */
  onName: (name: string) => void
  /**
   * Called with the fetched army and the record of where it came from. A caller may ignore the
   * record, as PartnerBlock does by passing a function with one parameter.
   */
  onList: (army: SharedArmy, source: FriendListSource) => void
}

/** Picks a friend for the battle, with one of the lists that they share. */
export const FriendSheet = ({ visible, ...sheet }: FriendSheetProps) => (
  <Overlay visible={visible} onRequestClose={sheet.onClose}>
    <Sheet {...sheet} />
  </Overlay>
)

/**
 * For display only. Code that passes a name on calls friendNameFor itself, so the "A player"
 * fallback doesn't end up as somebody's name in the setup.
 */
const nameOf = (friend: FriendEntry) => friendNameFor(friend) ?? tr('A player')

function Sheet({ onName, onList, onClose }: Omit<FriendSheetProps, 'visible'>) {
  const userId = useAuth().user?.id
  const edition = useSetup((setup) => playRulesOfSetup(setup).edition)
  // The `!` relies on the fetcher not being run while userId is undefined.
  const known = useQuery(userId, () => listFriends(userId!))
  // Called without an owner id, unlike in FriendArmyListNotes. `listsOf` below splits the result
  // by owner.
  const shared = useQuery(userId, () => listFriendLists())
  const [friend, setFriend] = useState<FriendEntry>()
  // Serves both the retry button and a list that turns out to be gone, so the friends and their
  // lists are refreshed together.
  const reload = () => {
    known.reload()
    shared.reload()
  }
  // Data that hasn't arrived counts as no lists. Filtering here affects both pages: a friend with
  // three pickable lists, two of them in the edition being played, gets "2 lists shared" in the
  // caption and two rows on their own page.
  const lists = pickableLists(shared.data ?? []).filter((list) => list.edition === edition)
  const listsOf = ({ userId: owner }: FriendEntry) => lists.filter(({ ownerId }) => ownerId === owner)

  // Only the friend entry is kept in state. The lists are worked out on each render, so a list
  // that was withdrawn can drop out after a reload while this page stays open.
  if (friend)
    return (
      <BottomSheet onClose={onClose} testID="friend-sheet">
        <SheetHeader
          eyebrow={tr('BATTLE SETUP · OPPONENT')}
          title={tr('{name}’s Lists', { name: nameOf(friend) })}
        />
        <FriendLists
          friend={friend}
          lists={listsOf(friend)}
          onGone={reload}
          onList={(army, source) => {
            onList(army, source)
            onClose()
          }}
        />
        <AccentButton
          fullWidth
          variant="outline"
          title={tr('Use Just Their Name')}
          onPress={() => {
            // A friend without a usable name closes the sheet without a call to onName.
            const name = friendNameFor(friend)
            if (name) onName(name)
            onClose()
          }}
        />
        <AccentButton fullWidth variant="ghost" title={tr('Back')} onPress={() => setFriend(undefined)} />
      </BottomSheet>
    )
  // Both results are needed, because the captions count shared lists: with the friends alone, each
  // would seem to share nothing. An empty array is truthy, so a player without friends gets
  // NoFriends and not the spinner.
  const friends = shared.data && known.data?.friends
  return (
    <BottomSheet onClose={onClose} testID="friend-sheet">
      <SheetHeader eyebrow={tr('BATTLE SETUP · OPPONENT')} title={tr('Choose a Friend')} />
      {friends ? (
        <SheetScrollView contentContainerStyle={choiceListStyle}>
          {friends.map((each) => (
            <PickerRow
              key={each.userId}
              label={nameOf(each)}
              sub={captionOf(each, listsOf(each).length)}
              onPress={() => setFriend(each)}
            />
          ))}
          {!friends.length && <NoFriends onClose={onClose} />}
        </SheetScrollView>
      ) : (
        <Waiting failed={(known.error ?? shared.error) !== undefined} onRetry={reload} />
      )}
    </BottomSheet>
  )
}

function captionOf({ displayName, username }: FriendEntry, lists: number): string {
  const handle = displayName?.trim() && username && `@${username}`
  return [handle, lists && trn(lists, '{n} list shared', '{n} lists shared')].filter(Boolean).join(' · ')
}

/**
 * Stands in while either result is missing. An error in one query is enough to offer the retry,
 * which reloads both. If a reload fails but the earlier data is still there, the friends stay on
 * screen and this isn't shown.
 */
function Waiting({ failed, onRetry }: { failed: boolean; onRetry: () => void }) {
  if (failed)
    return (
      <>
        <Text tone="muted">{tr('Couldn’t load your friends. Check your connection and try again.')}</Text>
        <AccentButton fullWidth variant="outline" title={tr('TRY AGAIN')} onPress={onRetry} />
      </>
    )
  return (
    <>
      <ActivityIndicator />
      <Text tone="muted" style={{ textAlign: 'center' }}>
        {tr('Loading…')}
      </Text>
    </>
  )
}

function NoFriends({ onClose }: { onClose: () => void }) {
  const router = useRouter()
  return (
    <>
      <Text tone="muted">{tr('No friends yet. Add one by handle, or have them scan your QR.')}</Text>
      <AccentButton
        fullWidth
        variant="outline"
        title={tr('Go to Community')}
        onPress={() => {
          // Closing comes before the navigation, so the sheet isn't still open over the setup when
          // the player comes back.
          onClose()
          router.push({ pathname: '/community', params: { tab: 'friends' } })
        }}
      />
    </>
  )
}

interface FriendListsProps {
  friend: FriendEntry
  lists: readonly FriendSharedList[]
  onGone: () => void
  onList: FriendSheetProps['onList']
}

/**
 * Fetches one list at a time. `fetching` holds the rosterId being loaded: while it is set, all
 * rows are locked, the tapped one shows the spinner, and `take` ignores further presses.
 */
function FriendLists({ friend, lists, onGone, onList }: FriendListsProps) {
  const [fetching, setFetching] = useState<string>()
  const [problem, setProblem] = useState<string>()
  // A ref and not state, because `take` reads it after an await and needs the value of that
  // moment, not the one from the render it was created in.
  const isShown = useRef(false)
  usePageEffect(() => {
    // Set in the effect and not as the initial value, so that it becomes true again if the effect
    // is cleaned up and then run once more.
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  const take = async ({ rosterId }: FriendSharedList) => {
    if (fetching) return
    setFetching(rosterId)
    setProblem(undefined)
    const found = await fetchFriendList(rosterId, friendNameFor(friend))
    // The player may have gone back in the meantime.
    if (!isShown.current) return
    setFetching(undefined)
    if (found.kind === 'army') return onList(found.army, found.source)
    if (found.kind !== 'gone') return setProblem(found.message)
    // The message survives the reload that follows, because Sheet checks `friend` before it looks
    // at the data and so keeps this component on screen. The player sees why the row disappears.
    setProblem(tr('That list is no longer shared with you.'))
    onGone()
  }
  return (
    <>
      <SheetScrollView contentContainerStyle={choiceListStyle}>
        {!lists.length && (
          <Text tone="muted">
            {tr('{name} hasn’t shared any lists with you. Paste their list, or fill in their army by hand.', {
              name: nameOf(friend),
            })}
          </Text>
        )}
        {lists.map((list) => (
          <PickerRow
            key={list.rosterId}
            label={list.name}
            sub={tr('{faction} · {points} pts · Updated {date}', {
              faction: tg(Factions[list.factionId]?.name ?? list.factionId),
              points: list.points,
              date: sharedListDate(list.updatedAt),
            })}
            colour={Factions[list.factionId]?.accent}
            locked={fetching !== undefined}
            right={fetching === list.rosterId ? <ActivityIndicator size="small" /> : undefined}
            onPress={() => void take(list)}
          />
        ))}
      </SheetScrollView>
      {problem && (
        <Text variant="bodySm" tone="danger" accessibilityLiveRegion="polite">
          {problem}
        </Text>
      )}
    </>
  )
}
