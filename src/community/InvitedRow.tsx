/*
 * Lays out one invited player in a row: the names, which link to the player's page, then an
 * optional state and an optional button to take the invitation back. The row keeps no state of its
 * own, so the caller has to set `busy` while a request runs and update the list afterwards.
 */
import { View } from 'react-native'
import { joinWithColon, tr } from '@/i18n/tr'
import { AccentButton } from '@/ui/AccentButton'
import { rowStyles } from '@/ui/rowStyles'
import { Text } from '@/ui/Text'
import { playerLabel } from './labels'
import { PersonNames } from './PersonNames'
import type { PlayerNames } from './records'

interface InvitedRowProps {
  player: PlayerNames
  state?: string
  /**
   * Disables only the button; the link to the player's page still works.
   */
  busy: boolean
  /** Missing if the invitation can't be taken back. */
  onTakeBack?: () => void
}

/** A player who has been invited to a club or an event. */
export function InvitedRow({ player, state, busy, onTakeBack }: InvitedRowProps) {
  // Goes into the button's accessibility label, so that a screen reader can tell the equal "Take
  // Back" buttons of several rows apart.
  const name = playerLabel(player, tr('A player'))
  return (
    <View style={rowStyles.row}>
      <PersonNames player={player} />
      {state && (
        <Text variant="label" tone="muted">
          {state}
        </Text>
      )}
      {onTakeBack && (
        <AccentButton
          size="sm"
          variant="ghost"
          title={tr('Take Back')}
          accessibilityLabel={joinWithColon(tr('Take Back'), name)}
          disabled={busy}
          onPress={onTakeBack}
        />
      )}
    </View>
  )
}
