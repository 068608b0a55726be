import { StyleSheet } from 'react-native'
import { tr } from '@/i18n/tr'
import { Text } from '@/ui/Text'
import type { ActingSide } from './activations'

/**
 * Makes screen readers announce the current step whenever the battle moves on. Put it among the page's `overlays`: the
 * page itself is silent while a sheet is open, such as one that opens with the next phase.
 */
export const BattleStepAnnouncer = ({
  parts,
  testID = 'place',
}: {
  parts: readonly string[]
  testID?: string
}) => (
  <Text
    numberOfLines={1}
    color="transparent"
    accessibilityLiveRegion="polite"
    style={styles.unseen}
    testID={testID}
  >
    {parts.join(', ')}
  </Text>
)

interface Activations {
  /** Name of our model that is activating. */
  active?: string
  turn: ActingSide
  /** Number of models on each side that can still activate. */
  ours: number
  theirs: number
}

/** Says whose turn it is, in games with alternating activations. */
export function activationAnnouncement({ active, turn, ours, theirs }: Activations): string[] {
  const left = tr('{a} yours · {t} theirs left', { a: ours, t: theirs })
  if (active !== undefined) return [tr('{name} Activating', { name: active }), left]
  if (ours + theirs === 0) return [left]
  return [turn === 'us' ? tr('Your Turn to Activate') : tr('Their Turn to Activate'), left]
}

// Invisible, but with a size and without `opacity: 0`: screen readers on phones would otherwise skip it.
const styles = StyleSheet.create({
  unseen: { position: 'absolute', width: 1, height: 1, overflow: 'hidden' },
})
