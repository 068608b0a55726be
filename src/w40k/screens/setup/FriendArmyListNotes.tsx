/*
 * Shows notes beside an army that came from a friend's shared list. The setup holds a source
 * record next to the army, and the notes appear only while both name the same list. A query of the
 * friend's current lists is compared with that record. The result decides between no note, a note
 * that sharing has ended, and a note with a button that fetches the newer copy into the setup.
 */
import { useState } from 'react'
import { useQuery } from '@/community/useQuery'
import { tr } from '@/i18n/tr'
import { LinkButton } from '@/ui/LinkButton'
import { Text } from '@/ui/Text'
import { useOnReturn } from '@/ui/useOnReturn'
import { withArmySharedByFriend } from '@/w40k/battle/setup/choices'
import type { SharedArmy } from '@/w40k/lists/armyRecord'
import {
  type FriendListSource,
  fetchFriendList,
  friendListChange,
  listFriendLists,
} from '@/w40k/sharing/friendLists'
import { leftOutLine } from '@/w40k/sharing/import/opponentList'
import { useCanChooseFriends } from './FriendSheet'
import { useChangeSetup, useSetup } from './SetupProvider'

/** Tells the player what was left out of a friend's list, and whether the friend has changed or unshared it since. */
export function FriendArmyListNotes({ army }: { army: SharedArmy }) {
  const source = useSetup(({ choices }) => choices.opponentListFrom)
  // An army without a list id, or with another id than the source record, gets no notes, so the
  // record isn't applied to an army that came another way.
  if (!source || !army.listId || source.armyListId !== army.listId) return null
  return (
    <>
      {source.leftOut ? (
        <Text variant="caption" tone="warning">
          {leftOutLine(source.leftOut)}
        </Text>
      ) : null}
      <Changes source={source} listId={army.listId} />
    </>
  )
}

function Changes({ source, listId }: { source: FriendListSource; listId: string }) {
  const change = useChangeSetup()
  const { typed, running } = useSetup(({ choices, battle }) => ({
    typed: choices.opponentName.trim(),
    running: battle !== null,
  }))
  // Once a battle exists, or if friends can't be chosen, the query below gets undefined as its key
  // instead of the owner's id.
  const watched = useCanChooseFriends() && !running
  const { ownerId, ownerName } = source
  const { data: lists, reload } = useQuery(watched ? ownerId : undefined, () => listFriendLists(ownerId))
  useOnReturn(reload)
  const [taking, setTaking] = useState(false)
  const [problem, setProblem] = useState<string>()

  const status = friendListChange(source, lists, listId)
  // `||` skips empty strings as well as missing names: an empty ownerName with "Sam" typed gives
  // "Sam".
  const name = ownerName || typed || tr('Your opponent')
  const takeLatest = async () => {
    setTaking(true)
    setProblem(undefined)
    // The typed name wins over ownerName here, the reverse of the name in the notes. It is already
    // trimmed, so spaces alone fall back to ownerName.
    const found = await fetchFriendList(source.rosterId, typed || ownerName)
    setTaking(false)
    if (found.kind === 'army') {
      const { army } = found
      // The comparison is by identity with the record from the render in which the button was
      // pressed. A record replaced during the fetch leaves the choices untouched, even if its
      // fields are equal. Spreading first and then setting ownerName keeps the name that the notes
      // already use.
      change(({ choices }) =>
        // The player may have chosen another opponent in the meantime.
        choices.opponentListFrom === source
          ? withArmySharedByFriend(choices, army, { ...found.source, ownerName })
          : choices,
      )
    } else if (found.kind !== 'gone') setProblem(found.message)
    // A "gone" result sets no message of its own. Reloading lets friendListChange work out the
    // status again from the current lists.
    reload()
  }
  if (status === 'gone')
    return (
      <Text variant="caption" tone="muted">
        {tr('{name} no longer shares this list. The copy here stays for this battle.', { name })}
      </Text>
    )
  if (status !== 'changed') return null
  return (
    <>
      <Text variant="caption" tone="muted">
        {tr('{name} has changed this list since you picked it.', { name })}
      </Text>
      <LinkButton
        small
        align="flex-start"
        label={tr('USE THEIR LATEST')}
        disabled={taking}
        onPress={() => void takeLatest()}
      />
      {problem && (
        <Text variant="caption" tone="danger" accessibilityLiveRegion="polite">
          {problem}
        </Text>
      )}
    </>
  )
}
