/*
 * Draws one row that stands for a part of a screen: holding it goes to the `HoldSection` around
 * it, while the switch inside reports a change through `onToggle`. The row keeps no state of its
 * own. Its opacity, the colours of icon and title, the switch's position and the spoken label all
 * follow `shown`, so nothing changes until the caller passes a new value.
 */
import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Palette, Radius, Spacing, themedSheet } from '@/theme/tokens'
import { Icon, type IconName } from '../Icon'
import type { HoldHandlers } from '../Panel'
import { Switch } from '../Switch'
import { Text } from '../Text'
import { HoldSection } from './ArrangeList'

interface HeldRowProps {
  hold: HoldHandlers
  title: string
  /** Under the title. */
  note?: string
  icon?: IconName
  shown: boolean
  accent: string
  /**
   * Takes no value by its type, so the caller works out the new state from its own, as `toggleKey`
   * does.
   */
  onToggle: () => void
}

/** A row for one part of a screen, such as a panel. Holding the row moves that part; the switch shows or hides it. */
export function HeldRow({ hold, title, note, icon, shown, accent, onToggle }: HeldRowProps) {
  // A part that is switched off keeps its row, only dimmed, so that it can still be moved and
  // switched on again.
  return (
    <HoldSection hold={hold} style={[styles.row, !shown && styles.hidden]}>
      {icon && <Icon name={icon} size={17} color={shown ? accent : Palette.textMuted} />}
      <View style={styles.texts}>
        <Text tone={shown ? 'primary' : 'muted'} numberOfLines={2}>
          {title}
        </Text>
        {note !== undefined && (
          <Text variant="caption" tone="muted">
            {note}
          </Text>
        )}
      </View>
      <Switch
        accent={accent}
        accessibilityLabel={shown ? tr('Hide {name}', { name: title }) : tr('Show {name}', { name: title })}
        value={shown}
        onValueChange={onToggle}
      />
    </HoldSection>
  )
}

const styles = themedSheet(() => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.two + 2,
    minHeight: 44,
    paddingVertical: Spacing.one + 2,
    paddingHorizontal: Spacing.twoAndHalf,
    borderWidth: 1,
    borderRadius: Radius.sm,
    borderColor: Palette.lineStrong,
    backgroundColor: Palette.surface,
  },
  hidden: { opacity: 0.7 },
  texts: { flex: 1, minWidth: 0 },
}))
