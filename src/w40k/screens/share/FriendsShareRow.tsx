/*
 * Shows a checkbox that shares one list with the player's friends or stops sharing it. The outer
 * component decides whether the row appears at all, and the inner one looks up the player's shared
 * lists to find the starting state. A tap flips the checkbox before the request is answered, and a
 * failed request flips it back and explains why.
 */
import { useCallback, useState } from 'react'
import { View } from 'react-native'
import { useAuth } from '@/account/AuthProvider'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Notice } from '@/ui/Notice'
import { usePageEffect } from '@/ui/pageOpening'
import { Text } from '@/ui/Text'
import { Tick } from '@/ui/Tick'
import { canShareWithFriends, shareListWithFriends } from '@/w40k/lists/friendShares'
import type { Roster } from '@/w40k/lists/records'
import { listMySharedLists, stopSharingList } from '@/w40k/sharing/friendLists'
import { useFriendListsOn } from './useFriendListsOn'

/** Lets friends use a list. Hidden if that isn't possible. */
export function FriendsShareRow({ roster }: { roster: Roster }) {
  const userId = useAuth().user?.id
  // Undefined when nobody is signed in or the list can't be shared. The next hook still runs then,
  // because hooks must be called in the same order on every render.
  const asked = canShareWithFriends(roster) ? userId : undefined
  const isOn = useFriendListsOn(asked)
  if (!asked || !isOn) return null
  // A change of user or list changes the key and mounts a new switch, so no state or error carries
  // over.
  return <SharedSwitch key={`${asked} ${roster.id}`} userId={asked} roster={roster} />
}

type SharedState = 'pending' | 'unknown' | 'shared' | 'private'

function SharedSwitch({ userId, roster }: { userId: string; roster: Roster }) {
  const { id } = roster
  const [state, setState] = useState<SharedState>('pending')
  const [busy, setBusy] = useState(false)
  const [problem, setProblem] = useState<string>()
  const check = useCallback(async () => {
    setState('pending')
    const { data } = await listMySharedLists(userId)
    // An empty answer counts as 'private', since [] is truthy. Only missing data gives 'unknown',
    // which replaces the checkbox with a retry button.
    setState(data ? (data.some(({ rosterId }) => rosterId === id) ? 'shared' : 'private') : 'unknown')
  }, [userId, id])
  usePageEffect(() => void check(), [check])

  const toggle = async () => {
    // Kept for the rollback. It is 'shared' or 'private' here, as the checkbox is disabled while
    // pending and not rendered when unknown.
    const before = state
    setState(before === 'shared' ? 'private' : 'shared')
    setBusy(true)
    setProblem(undefined)
    const result = await (before === 'shared' ? stopSharingList(id) : shareListWithFriends(userId, roster))
    setBusy(false)
    if (result.data) return
    setState(before)
    setProblem(
      'deletedElsewhere' in result
        ? tr('This list was deleted on another device, so it can’t be shared.')
        : tr('Couldn’t change sharing. Check your connection and try again.'),
    )
  }

  if (state === 'unknown') {
    return (
      <View style={styles.block}>
        <Notice tone="secondary" text={tr('Couldn’t check whether this list is shared.')} />
        <AccentButton size="sm" variant="outline" title={tr('TRY AGAIN')} onPress={() => void check()} />
      </View>
    )
  }
  // Blocks further taps during a request, so two changes can't overlap.
  const off = busy || state === 'pending'
  const title = tr('Friends Can Use This List')
  return (
    <View style={styles.block}>
      <Pressable
        accessibilityRole="checkbox"
        accessibilityLabel={title}
        accessibilityState={{ checked: state === 'shared', disabled: off }}
        disabled={off}
        onPress={() => void toggle()}
        style={[styles.row, off && styles.off]}
      >
        <Tick on={state === 'shared'} />
        <View style={styles.texts}>
          <Text variant="subheading">{title}</Text>
          <Text variant="caption" tone="secondary">
            {tr(
              'Your friends can pick it as your army in Battle Setup and see it in Community. Their battles against it stay out of the Battle Archive.',
            )}
          </Text>
        </View>
      </Pressable>
      <Notice tone="danger" text={problem} />
    </View>
  )
}

const styles = themedSheet(() => ({
  block: { gap: Spacing.two },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  off: { opacity: 0.5 },
  texts: { flex: 1 },
}))
