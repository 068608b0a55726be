/*
 * Sends club invitations and lists the ones already made. A player can be named by typing a
 * handle, picked from the finder or chosen from the user's friends, and all three ways end in the
 * same request. Friends and search results pass through one filter that weighs them against the
 * members and invitations. The message state is shared by inviting and taking back, so the latest
 * outcome replaces the one before.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { isValidHandle, normalizeHandle } from '@/community/handles'
import { InvitedRow } from '@/community/InvitedRow'
import { playerLabel } from '@/community/labels'
import { PlayerFinder } from '@/community/PlayerFinder'
import { invitablePlayers, inviteHolds } from '@/community/permissions'
import { listFriends } from '@/community/service/friends'
import { type InviteTarget, inviteToClub, takeBackClubInvite } from '@/community/service/members'
import { useQuery } from '@/community/useQuery'
import { tr } from '@/i18n/tr'
import { Chip } from '@/ui/Chip'
import { FormPanel } from '@/ui/FormPanel'
import { Labelled } from '@/ui/Labelled'
import { Notice } from '@/ui/Notice'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { useClub } from './useClub'

/** Invites players to the club, by handle or from the user's friends. */
export function InvitePanel() {
  const { club, userId, members, invites, page } = useClub()
  const [text, setText] = useState('')
  const [message, setMessage] = useState<string>()
  // Until the friends are loaded, or if loading them fails, the list is empty and the parts about
  // friends are left out.
  const friends = useQuery(userId, () => listFriends(userId!)).data?.friends ?? []

  // Generic because it serves two shapes of player. Friends have a userId already, while the
  // finder's players carry an id, which is copied to userId before they are passed in.
  const free = <T extends { userId: string }>(players: T[]) =>
    invitablePlayers(players, userId, members, invites)
  const others = free(friends)
  const invitable = others.filter(({ username }) => username)
  // An invitation from this panel names its target by handle, so friends without a username can't
  // get a chip. They are named in a hint instead.
  const nameless = others.filter(({ username }) => !username)
  const held = invites.filter((invite) => inviteHolds(invite))

  // The typed flag tells whether the finder's text led to this invitation. Only then is the text
  // cleared, and only on success, so a refused handle can be corrected. Inviting a friend by chip
  // leaves a half-typed handle alone.
  const invite = async (target: InviteTarget, typed: boolean) => {
    const result = await page.act(() => inviteToClub(club.id, target))
    // No result means there is no outcome to report, so the earlier message and the text stay.
    if (!result) return
    setMessage(result.error ?? tr('Invite sent to @{handle}.', { handle: target.handle }))
    if (typed && result.error === null) setText('')
  }
  // Normalizes before testing, so the handle that is tested is the one that is sent. Input that
  // still isn't a valid handle sends nothing.
  const inviteTyped = () => {
    const handle = normalizeHandle(text)
    if (isValidHandle(handle)) void invite({ handle }, true)
  }
  const takeBack = async (player: string) => {
    const result = await page.act(() => takeBackClubInvite(club.id, player))
    // On success the error is null, which becomes undefined and so clears an older message. The
    // taken-back invitation needs no words of its own.
    if (result) setMessage(result.error ?? undefined)
  }
  return (
    <FormPanel title={tr('Invite a Player')}>
      <PlayerFinder
        text={text}
        onChangeText={setText}
        send={{ title: tr('Invite'), onPress: inviteTyped }}
        among={(players) => free(players.map((player) => ({ ...player, userId: player.id })))}
        busy={page.busy}
        onPick={({ username }) => void invite({ handle: username }, true)}
      />
      <Notice variant="bodySm" tone="secondary" text={message} />
      {invitable.length > 0 && (
        <Labelled tone="muted" label={tr('FROM YOUR FRIENDS')}>
          <View style={rowStyles.pills}>
            {invitable.map((friend) => (
              <Chip
                key={friend.userId}
                small
                on={false}
                label={playerLabel(friend, tr('A player'))}
                disabled={page.busy}
                onPress={() => void invite({ userId: friend.userId, handle: friend.username }, false)}
              />
            ))}
          </View>
        </Labelled>
      )}
      {nameless.length > 0 && (
        <Text variant="bodySm" tone="muted">
          {tr('Once they have picked a username on their account page, you can invite: {names}', {
            names: nameless.map((friend) => playerLabel(friend, tr('A player'))).join(', '),
          })}
        </Text>
      )}
      {held.length > 0 && (
        <Labelled tone="muted" label={tr('INVITED')}>
          {held.map((player) => {
            // Only an open invitation can be taken back. Another one that still holds is labelled
            // as declined and gets no handler.
            const open = player.status === 'open'
            return (
              <InvitedRow
                key={player.userId}
                player={player}
                state={open ? tr('WAITING') : tr('DECLINED')}
                busy={page.busy}
                onTakeBack={open ? () => void takeBack(player.userId) : undefined}
              />
            )
          })}
        </Labelled>
      )}
    </FormPanel>
  )
}
