/*
 * Lists the armies that the player's friends share and opens one in a read-only sheet. One query
 * brings the shared lists, which are then grouped by friend. Tapping a row fetches that list in
 * full, and the result either fills the sheet or is reported to the parent through onProblem. The
 * open army lives in the panel's state, so it outlasts the sheet's trips to a unit's datasheet.
 */
import { useRouter } from 'expo-router'
import { useState } from 'react'
import { View } from 'react-native'
import type { FriendEntry } from '@/community/records'
import type { FriendListsProps } from '@/community/screens/game'
import { SharedListSummary } from '@/community/screens/SharedListSummary'
import { useBusy } from '@/community/screens/useBusy'
import { useQuery } from '@/community/useQuery'
import { tg } from '@/i18n/content'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Factions } from '@/theme/factionThemes'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { Panel } from '@/ui/Panel'
import { Text } from '@/ui/Text'
import type { PressHandlers } from '@/ui/wayTo'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import {
  type FriendSharedList,
  fetchFriendList,
  friendNameFor,
  listFriendLists,
  pickableLists,
} from '@/w40k/sharing/friendLists'
import { ArmySheet } from '../army/ArmySheet'
import { useFriendListsOn } from '../share/useFriendListsOn'
import { holdViewedArmy } from '../shared/viewedArmies'

/**
 * An army that has been fetched, with what the sheet needs beside it: the name to show and the id
 * under which the army is held for datasheets.
 */
interface OpenList {
  army: SharedArmy
  playerName: string
  rosterId: string
}

/**
 * The rows share this one busy key, so while one list is being fetched the others can't be tapped
 * either.
 */
const ONE = 'list'
const nameOf = (friend: FriendEntry) => friendNameFor(friend) ?? tr('A player')

/** A friend's lists, the latest first. */
const listsOf = (lists: readonly FriendSharedList[], { userId }: FriendEntry) =>
  lists
    .filter(({ ownerId }) => ownerId === userId)
    .sort((a, b) => Date.parse(b.updatedAt) - Date.parse(a.updatedAt))

/** The lists that friends share, for reading only. */
export function FriendListsPanel(props: FriendListsProps) {
  const { userId, friends, onProblem, title = tr('Lists From Friends'), emptyText } = props
  const isOn = useFriendListsOn(userId)
  // Serves as the query's key: friends u1 and u2 give 'u1,u2', so adding or removing a friend
  // changes the key. With no friends, or with the feature off, the query gets no key.
  const who = friends.map((friend) => friend.userId).join()
  // Rows are built from latest, which falls back to an empty array, while data tells whether there
  // is an answer for the present key. Both are needed to tell "no lists" from "not known yet".
  const { latest = [], data, reload } = useQuery(isOn && who ? who : undefined, () => listFriendLists())
  const [open, setOpen] = useState<OpenList>()
  const { isBusy, run } = useBusy()
  const [opening, setOpening] = useState<string>()

  const lists = pickableLists(latest)
  // Keeps the order of the friends, with each friend's newest list first, and leaves out lists
  // whose owner isn't among them. Sorting happens on the array that filter returns, so the query's
  // own array isn't reordered.
  const rows = friends.flatMap((friend) => listsOf(lists, friend).map((list) => ({ list, friend })))
  // An empty panel appears only if the parent gave a text for it and the query has answered. This
  // return must stay below the hooks, which have to run on every render.
  if (!isOn || (!rows.length && !(emptyText && data))) return null

  const read = ({ rosterId }: FriendSharedList, playerName: string) =>
    void run(ONE, async () => {
      // Marks the tapped row so that it alone is faded. The id isn't cleared afterwards, because
      // the style also requires the panel to be busy.
      setOpening(rosterId)
      const found = await fetchFriendList(rosterId, playerName)
      // A success clears any earlier problem before the sheet opens.
      if (found.kind === 'army') {
        onProblem(undefined)
        setOpen({ army: found.army, playerName, rosterId })
      } else if (found.kind === 'gone') {
        // The row on screen is out of date here, so the lists are loaded again after the message
        // is set.
        onProblem(tr('That list is no longer shared with you.'))
        reload()
      } else onProblem(found.message)
    })
  return (
    <Panel title={title}>
      <View style={styles.rows}>
        {!rows.length && (
          <Text variant="bodySm" tone="muted">
            {emptyText}
          </Text>
        )}
        {rows.map(({ list, friend }) => {
          const { rosterId, name, factionId, points } = list
          // A faction missing from the table is shown by its id.
          const faction = tg(Factions[factionId]?.name ?? factionId)
          const busy = isBusy(ONE)
          return (
            <Pressable
              key={rosterId}
              accessibilityRole="button"
              accessibilityLabel={name}
              accessibilityState={{ disabled: busy }}
              disabled={busy}
              onPress={() => read(list, nameOf(friend))}
              style={({ pressed }) => [
                styles.row,
                pressed && styles.pressed,
                busy && opening === rosterId && styles.opening,
              ]}
            >
              <SharedListSummary
                factionId={factionId}
                name={name}
                caption={tr('{name} · {faction} · {points} pts', { name: nameOf(friend), faction, points })}
              />
            </Pressable>
          )
        })}
        <FriendArmySheet open={open} setOpen={setOpen} />
      </View>
    </Panel>
  )
}

/**
 * The parent owns the open list; the sheet closes by setting it to undefined.
 */
interface FriendArmySheetProps {
  open: OpenList | undefined
  setOpen: (list: OpenList | undefined) => void
}

/** Closes while a datasheet is open, and opens again afterwards. */
function FriendArmySheet({ open, setOpen }: FriendArmySheetProps) {
  // The hooks stand before the early return so that their order is the same with and without an
  // open list.
  useThemeRepaint()
  const router = useRouter()
  if (!open) return null
  const { army, playerName, rosterId } = open
  const colours = Factions[army.faction]
  // Makes the press handlers for a unit's datasheet. The army is handed over when the player
  // presses, not while the sheet renders, and the route carries just the key that holdViewedArmy
  // returns. The entries in more come last: the unit's uid for a unit in the list, or the spawned
  // mark for one reached by reference.
  const wayToSheet = (id: string, faction: string, more: Record<string, string>): PressHandlers => ({
    onPress() {
      const params = { id, faction, edition: army.edition, view: holdViewedArmy(rosterId, army), ...more }
      router.push({ pathname: '/unit/[id]', params })
    },
  })
  return (
    <ArmySheet
      visible
      onClose={() => setOpen(undefined)}
      sharedArmy={army}
      factionId={army.faction}
      tint={colours?.accent ?? Palette.textMuted}
      tintBright={colours?.accentBright ?? Palette.textMuted}
      playerName={playerName}
      wayToUnit={({ ru, factionId }) => wayToSheet(ru.unitId, factionId, { uid: ru.uid })}
      wayToReference={({ unitId, factionId }) => wayToSheet(unitId, factionId, { spawned: '1' })}
    />
  )
}

const styles = themedSheet(() => ({
  rows: { gap: Spacing.three },
  row: { flexDirection: 'row' },
  pressed: { opacity: 0.7 },
  opening: { opacity: 0.5 },
}))
