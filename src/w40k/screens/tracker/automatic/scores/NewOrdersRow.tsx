import { View } from 'react-native'
import { STRAT_TURN } from '@/datasheets/turns'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Palette, Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import type { HoldHandlers } from '@/ui/Panel'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useBattleSession } from '../../useSession'
import { useWayToTrackerSheet } from '../flow/TrackerFlow'
import { newOrdersState } from './newOrders'

/** Row for the Stratagem New Orders, listed with what a side can use in its Command phase. */
export function NewOrdersRow({ hold }: { hold?: HoldHandlers }) {
  const wayTo = useWayToTrackerSheet()
  const state = useBattleSession(newOrdersState)
  if (!state) return null
  const used = state === 'used'
  const way = wayTo({ kind: 'newOrders' })
  return (
    <View style={[styles.row, used && styles.used]}>
      <View style={[styles.bar, { backgroundColor: used ? Palette.textMuted : STRAT_TURN.your.tag }]} />
      {/* Hidden from screen readers, which read the button beside it. */}
      <Pressable {...hold} accessible={false} tabIndex={-1} {...(!used && way)} style={styles.texts}>
        <Text variant="subheading" tone={used ? 'muted' : undefined}>
          {tr('New Orders')}
        </Text>
        <View style={styles.tags}>
          <Tag small label={tr('MISSION')} />
          <Tag small accent={!used} label={tr('1 CP')} />
          <Tag small label={tr('ONCE PER BATTLE')} />
        </View>
        <Text variant="caption" tone="secondary">
          {used
            ? tr('Already used this battle.')
            : tr(
                'Once per battle, at the end of your Command phase: discard one active Secondary Mission and draw a new one.',
              )}
        </Text>
      </Pressable>
      {!used && (
        <AccentButton
          size="sm"
          title={tr('USE')}
          accessibilityLabel={tr('Use {name}', { name: tr('New Orders') })}
          {...way}
        />
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  used: { opacity: 0.6 },
  bar: { width: 4, alignSelf: 'stretch', borderRadius: 2 },
  texts: { flex: 1, gap: Spacing.one },
  tags: { flexDirection: 'row', gap: Spacing.one },
}))
