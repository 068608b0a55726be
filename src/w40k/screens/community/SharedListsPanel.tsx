/*
 * Lets players see which of their lists friends can use, and share or stop sharing them, singly or
 * together. The shared lists come from a query, and comparing them with the local rosters tells
 * how many more could be shared. Actions run under a busy key, report trouble to the parent
 * through onProblem and then load the query again, so the rows show what the service holds and not
 * what the tap hoped for.
 */
import { View } from 'react-native'
import type { SharedListsProps } from '@/community/screens/game'
import { SharedListSummary } from '@/community/screens/SharedListSummary'
import { useBusy } from '@/community/screens/useBusy'
import { errorTextOf } from '@/community/service/answers'
import { useQuery } from '@/community/useQuery'
import { tg } from '@/i18n/content'
import { joinWithColon, tr, trn } from '@/i18n/tr'
import { shareNewLists } from '@/prefs/commonPrefs'
import { usePref } from '@/prefs/usePref'
import { Factions } from '@/theme/factionThemes'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { CheckboxRow } from '@/ui/CheckboxRow'
import { confirm } from '@/ui/confirm'
import { sharedListDate } from '@/ui/dates'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import { useRosters } from '@/w40k/lists/RostersProvider'
import {
  listMySharedLists,
  listsEligibleToShare,
  type MySharedList,
  shareAllListsWithFriends,
  stopSharingAllLists,
  stopSharingList,
} from '@/w40k/sharing/friendLists'
import { useFriendListsOn } from '../share/useFriendListsOn'

/**
 * A function, so that the text is translated when the failure happens and not when the module
 * loads.
 */
const notChanged = () => tr('Couldn’t change sharing. Check your connection and try again.')
/** Used instead of a list's id while all lists are being changed. */
const ALL = 'all'

/** Lets the player choose which of their lists friends may use. */
export function SharedListsPanel({ userId, onProblem }: SharedListsProps) {
  useThemeRepaint()
  const isOn = useFriendListsOn(userId)
  const lists = useRosters((state) => state.rosters)
  // This preference concerns lists made later. Toggling it here neither shares nor withdraws a
  // list that exists already.
  const [sharesNew, setSharesNew] = usePref(shareNewLists)
  // A failed load is passed to the parent with a way to retry, because the panel itself renders
  // nothing without data.
  const { data: shared, reload } = useQuery(
    isOn ? userId : undefined,
    () => listMySharedLists(userId),
    (error, retry) => onProblem(errorTextOf(error), retry),
  )
  const { isBusy, run } = useBusy()
  if (!shared) return null

  // Used twice: to count what is left to share, and to tell the bulk action which lists are shared
  // already.
  const sharedIds = new Set(shared.map(({ rosterId }) => rosterId))
  // Decides whether the Share All button appears, and gives the number in its question. The button
  // needs more than 0, so the question isn't asked about no lists.
  const more = listsEligibleToShare(lists, sharedIds).length
  const shareAll = () =>
    void run(ALL, async () => {
      // Some lists may go through while others fail. The lists are therefore loaded again in both
      // cases, and a full success clears any earlier problem.
      const { failed } = await shareAllListsWithFriends(userId, lists, sharedIds)
      onProblem(failed ? tr('Couldn’t share every list. Check your connection and try again.') : undefined)
      reload()
    })
  // Handles one list and all lists alike. The id is the busy key and, except for ALL, also the
  // argument: stop('r7', stopSharingList) works on 'r7', while stop(ALL, stopSharingAllLists)
  // passes the user's id, since that function works on an owner and not on a list.
  const stop = (id: string, work: typeof stopSharingAllLists) =>
    void run(id, async () => {
      if ((await work(id === ALL ? userId : id)).error !== null) onProblem(notChanged())
      // Also runs after a failure, as the list may have changed elsewhere in the meantime.
      reload()
    })
  // The wording depends on the count: 1 picks the singular message, while 3 picks the plural one
  // with {n} filled in.
  const askToShareAll = () =>
    confirm({
      title: tr('Share All Your Lists?'),
      message: trn(
        more,
        'Your friends can pick your {n} 11th Edition list in Battle Setup and open it here. Lists you make later stay private until you share them.',
        'Your friends can pick any of your {n} 11th Edition lists in Battle Setup and open them here. Lists you make later stay private until you share them.',
      ),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Share All'), onPress: shareAll },
      ],
    })
  // Asks first because this withdraws all the lists at once. The button on a single row stops
  // sharing without a question.
  const askToStopAll = () =>
    confirm({
      title: tr('Stop Sharing All Lists?'),
      message: tr(
        'Your friends will no longer be able to pick any of your lists. A battle that already has one keeps its copy.',
      ),
      buttons: [
        { text: tr('Cancel'), style: 'cancel' },
        { text: tr('Stop Sharing'), style: 'destructive', onPress: () => stop(ALL, stopSharingAllLists) },
      ],
    })

  // The checkbox stands above the rows and shows even if nothing is shared. The empty text and the
  // Stop Sharing All button exclude each other, as both depend on the number of shared lists.
  return (
    <Panel title={tr('Your Shared Lists')}>
      <View style={styles.rows}>
        <CheckboxRow
          label={tr('Share new lists with friends automatically')}
          on={sharesNew}
          onToggle={() => setSharesNew(!sharesNew)}
        />
        {!shared.length && (
          <Text variant="bodySm" tone="muted">
            {tr(
              'None of your lists are shared. Open a list, tap Share, and turn on Friends Can Use This List.',
            )}
          </Text>
        )}
        {shared.map((list) => (
          <SharedListRow
            key={list.rosterId}
            list={list}
            busy={isBusy(list.rosterId)}
            onStop={() => stop(list.rosterId, stopSharingList)}
          />
        ))}
        {more > 0 && (
          <AccentButton
            fullWidth
            variant="outline"
            title={tr('Share All My Lists')}
            disabled={isBusy(ALL)}
            onPress={askToShareAll}
          />
        )}
        {shared.length > 0 && (
          <AccentButton
            fullWidth
            variant="outline"
            accentColor={Palette.danger}
            title={tr('Stop Sharing All')}
            disabled={isBusy(ALL)}
            onPress={askToStopAll}
          />
        )}
      </View>
    </Panel>
  )
}

/**
 * The row holds no state: the panel decides when it is busy and does the work behind onStop.
 */
interface SharedListRowProps {
  list: MySharedList
  busy: boolean
  onStop: () => void
}

function SharedListRow({ list, busy, onStop }: SharedListRowProps) {
  const { name, factionId, updatedAt } = list
  // A faction missing from the table is named by its id, so the caption still has something to
  // show.
  const caption = tr('{faction} · Updated {date}', {
    faction: tg(Factions[factionId]?.name ?? factionId),
    date: sharedListDate(updatedAt),
  })
  // The button's title is the same on each row, so its accessibility label adds the list's name to
  // tell a screen reader's user which list it stops sharing.
  return (
    <View style={styles.row}>
      <SharedListSummary factionId={factionId} name={name} caption={caption} />
      <AccentButton
        size="sm"
        variant="ghost"
        title={tr('Stop Sharing')}
        accessibilityLabel={joinWithColon(tr('Stop Sharing'), name)}
        disabled={busy}
        onPress={onStop}
      />
    </View>
  )
}

const styles = themedSheet(() => ({
  rows: { gap: Spacing.three },
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
}))
