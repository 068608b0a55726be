/*
 * Shows a player's label as a pressable link to the page at `u/[handle]`. Without a username there
 * is no handle to open, so the press is disabled and only the label is shown. The "@" line appears
 * only if the player has both a display name and a username.
 */
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { useWayToPage } from '@/ui/wayTo'
import { playerLabel } from './labels'
import type { PlayerNames } from './records'

/** A player's names in a row. Pressing them opens the player's page. */
export function PersonNames({ player }: { player: PlayerNames }) {
  const wayTo = useWayToPage()
  const { username, displayName } = player
  return (
    <Pressable
      accessibilityRole="button"
      disabled={!username}
      {...wayTo('u/[handle]', { handle: username })}
      style={({ pressed }) => [styles.names, pressed && styles.pressed]}
    >
      <Text variant="subheading" numberOfLines={1}>
        {playerLabel(player, tr('A player'))}
      </Text>
      {displayName && username && (
        <Text variant="caption" tone="muted" numberOfLines={1}>
          {`@${username}`}
        </Text>
      )}
    </Pressable>
  )
}

/**
 * `flex: 1` takes the space that the row's other items leave, and `minWidth: 0` lets the names
 * shrink below their text width, so that long ones are cut to one line instead of pushing those
 * items out.
 */
const styles = themedSheet(() => ({ names: { flex: 1, minWidth: 0 }, pressed: { opacity: 0.7 } }))
