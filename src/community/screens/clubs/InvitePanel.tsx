import { useState } from 'react'
import { View } from 'react-native'
import { HandleField } from '@/community/HandleField'
import { isValidHandle, normalizeHandle } from '@/community/handles'
import { playerLabel } from '@/community/labels'
import { invitablePlayers, inviteHolds } from '@/community/permissions'
import { listFriends, searchPlayers } from '@/community/service/friends'
import { type InviteTarget, inviteToClub, takeBackClubInvite } from '@/community/service/members'
import { useAnswer } from '@/community/useAnswer'
import { useRested } from '@/community/useRested'
import { tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { Chip } from '@/ui/Chip'
import { FormPanel } from '@/ui/FormPanel'
import { Labelled } from '@/ui/Labelled'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { useClub } from './useClub'

const SHORTEST_SEARCH = 2
const SEARCHED = 12
const MOST_SUGGESTED = 6
const REST_MS = 250

/** Invites players by handle, or from the reader's friends. */
export function InvitePanel() {
  const { club, userId, members, invites, page } = useClub()
  const [text, setText] = useState('')
  const [message, setMessage] = useState<string>()
  const friends = useAnswer(userId, () => listFriends(userId!)).data?.friends ?? []
  const handle = normalizeHandle(text)
  const asked = useRested(handle, REST_MS)
  const search = useAnswer(asked.length >= SHORTEST_SEARCH ? asked : undefined, () =>
    searchPlayers(asked, SEARCHED),
  )
  const found = asked === handle ? (search.data ?? []) : []

  const free = <T extends { userId: string }>(players: T[]) =>
    invitablePlayers(players, userId, members, invites)
  const suggested = free(found.map((player) => ({ ...player, userId: player.id }))).slice(0, MOST_SUGGESTED)
  const invitable = free(friends).filter(({ username }) => username)
  const held = invites.filter((invite) => inviteHolds(invite))

  const invite = async (target: InviteTarget, typed: boolean) => {
    const result = await page.act(() => inviteToClub(club.id, target))
    if (!result) return
    setMessage(result.error ?? tr('Invite sent to @{handle}.', { handle: target.handle }))
    if (typed && result.error === null) setText('')
  }
  const inviteTyped = () => {
    if (isValidHandle(handle)) void invite({ handle }, true)
  }
  const takeBack = async (player: string) => {
    const result = await page.act(() => takeBackClubInvite(club.id, player))
    if (result) setMessage(result.error ?? undefined)
  }
  return (
    <FormPanel title={tr('Invite a Player')}>
      <View style={rowStyles.row}>
        <View style={rowStyles.name}>
          <HandleField value={text} onChange={setText} onSend={inviteTyped} />
        </View>
        <AccentButton
          variant="outline"
          title={tr('Invite')}
          disabled={page.busy || !isValidHandle(handle)}
          onPress={inviteTyped}
        />
      </View>
      {suggested.length > 0 && (
        <View style={rowStyles.pills}>
          {suggested.map(({ id, username, displayName }) => (
            <Chip
              key={id}
              small
              on={false}
              label={displayName ? `@${username} · ${displayName}` : `@${username}`}
              disabled={page.busy}
              onPress={() => void invite({ handle: username }, true)}
            />
          ))}
        </View>
      )}
      {message && (
        <Text variant="bodySm" tone="secondary" accessibilityLiveRegion="polite">
          {message}
        </Text>
      )}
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
      {held.length > 0 && (
        <Labelled tone="muted" label={tr('INVITED')}>
          {held.map((player) => {
            const name = playerLabel(player, tr('A player'))
            const open = player.status === 'open'
            return (
              <View key={player.userId} style={rowStyles.row}>
                <Text numberOfLines={1} style={rowStyles.name}>
                  {name}
                </Text>
                <Text variant="label" tone="muted">
                  {open ? tr('WAITING') : tr('DECLINED')}
                </Text>
                {open && (
                  <AccentButton
                    size="sm"
                    variant="ghost"
                    title={tr('Take Back')}
                    accessibilityLabel={`${tr('Take Back')}: ${name}`}
                    disabled={page.busy}
                    onPress={() => void takeBack(player.userId)}
                  />
                )}
              </View>
            )
          })}
        </Labelled>
      )}
    </FormPanel>
  )
}
