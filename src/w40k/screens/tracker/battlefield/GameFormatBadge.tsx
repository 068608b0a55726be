/*
 * Marks a battle's format with an icon and, unless `short` is set, a small text tag. Both come
 * from one table keyed by game type, so the component itself has no branches per format.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from '@/ui/Icon'
import { Tag } from '@/ui/Tag'
import type { GameType } from '@/w40k/battle/records'
import { KOTC } from '@/w40k/lists/formats/kotc'
import { PATROL } from '@/w40k/lists/formats/patrolLists'

/**
 * `Record<GameType, …>` makes the type checker demand an entry for a new game type. The labels are
 * functions, so `tr` runs on each render and not once at load.
 */
const MARKS: Record<GameType, { icon: IconName; label: () => string; name: string }> = {
  'combat-patrol': { icon: 'banner', label: () => tr('Patrol'), name: PATROL.name },
  kotc: { icon: 'laurel', label: () => KOTC.short, name: KOTC.name },
}

/** Badge of the game format that the battle is played in, such as Combat Patrol. */
export function GameFormatBadge({ type, color, short }: { type: GameType; color: string; short: boolean }) {
  // The full name goes to the accessibility label, so a screen reader still hears the format when
  // `short` hides the tag.
  const { icon, label, name } = MARKS[type]
  return (
    <View accessible accessibilityLabel={tr(name)} style={styles.mark}>
      <Icon name={icon} size={14} color={color} />
      {!short && <Tag small label={label()} color={color} />}
    </View>
  )
}

const styles = themedSheet(() => ({
  mark: { flexDirection: 'row', alignItems: 'center', gap: Spacing.one },
}))
