/*
 * Tells the player that a setup linked to a room has lost its connection, and offers ways on.
 * Several conditions from the setup, the room and the battle proposal must all hold before
 * anything is drawn. Reconnecting and unlinking are both carried out by the linked setup, not
 * here.
 */
import { View } from 'react-native'
import { useStore } from 'zustand'
import { tr } from '@/i18n/tr'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Text } from '@/ui/Text'
import { useSetup } from '../SetupProvider'
import { isOwnListMissing, useBattleProposalState, useLinkedSetup, useRoom } from './RoomProvider'

/** Shown while the setup is linked to a room but not connected, with buttons to reconnect or to play unlinked. */
export function LinkNote() {
  const { rejoin, rejoining, unlink } = useLinkedSetup()
  // Undefined once the setup has a battle, which hides the note even if a linked code is still
  // stored.
  const code = useSetup(({ choices, battle }) => (battle ? undefined : choices.linkedCode))
  const isForMe = useSetup(isOwnListMissing)
  const isTracked = useBattleProposalState(({ trackedIn }) => trackedIn !== undefined)
  const phase = useRoom((room) => room.phase)
  // In doubles, one connected opponent is enough to play on.
  const hasOpponent = useRoom(({ seats, myTeam }) => seats.some(({ team, army }) => army && team !== myTeam))
  // Read from a separate store, because a rejoin can be pending while the room's phase still says
  // "idle".
  const isPending = useStore(rejoining, (pending) => pending.code !== undefined)
  // This return has to stay below the hooks, as React needs them to run in the same order on every
  // render.
  if (!code || isTracked || phase === 'connected' || hasOpponent) return null
  // Only an idle room without a pending rejoin offers the reconnect button. With phase "idle" and
  // a pending code, the text says that it is reconnecting and only "PLAY UNLINKED" remains. A
  // missing own list takes precedence over both texts but doesn't affect the buttons.
  const isIdle = phase === 'idle' && !isPending
  return (
    <View style={styles.note}>
      <Text variant="caption" tone="warning">
        {isForMe
          ? tr('Pick your army first to swap both ways.')
          : isIdle
            ? tr('Not connected to room {code} right now.', { code })
            : tr('Reconnecting to room {code}. Lists swap again once the other side has Battle Setup open.', {
                code,
              })}
      </Text>
      <Text variant="caption" tone="muted">
        {tr('Play Unlinked drops the link. You then enter both sides’ scores on this phone.')}
      </Text>
      <View style={styles.buttons}>
        {isIdle && <AccentButton size="sm" variant="outline" title={tr('RECONNECT')} onPress={rejoin} />}
        <AccentButton
          size="sm"
          variant="outline"
          accentColor={Palette.warning}
          title={tr('PLAY UNLINKED')}
          onPress={unlink}
        />
      </View>
    </View>
  )
}

const styles = themedSheet(() => ({
  note: { gap: Spacing.one },
  buttons: { flexDirection: 'row', gap: Spacing.two, paddingVertical: Spacing.one },
}))
