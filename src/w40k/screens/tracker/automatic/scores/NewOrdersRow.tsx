import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Spacing, themedSheet } from '@/theme/tokens'
import { AccentButton } from '@/ui/AccentButton'
import { Tag } from '@/ui/Tag'
import { Text } from '@/ui/Text'
import { useSession } from '../../useSession'
import { useFlowActions } from '../flow/TrackerFlow'
import { newOrdersState } from './newOrders'

/** The stratagem New Orders among what a side can use in its Command phase. */
export function NewOrdersRow() {
  const { open } = useFlowActions()
  const state = useSession(newOrdersState)
  if (!state) return null
  const used = state === 'used'
  return (
    <View style={[styles.row, used && styles.used]}>
      <View style={styles.texts}>
        <Text variant="subheading">{tr('New Orders')}</Text>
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
      </View>
      {!used && (
        <AccentButton
          size="sm"
          title={tr('USE')}
          accessibilityLabel={tr('Use {name}', { name: tr('New Orders') })}
          onPress={() => open({ kind: 'newOrders' })}
        />
      )}
    </View>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two },
  used: { opacity: 0.6 },
  texts: { flex: 1, gap: Spacing.one },
  tags: { flexDirection: 'row', gap: Spacing.one },
}))
