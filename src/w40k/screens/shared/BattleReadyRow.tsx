import { View } from 'react-native'
import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { useThemeRepaint } from '@/theme/ThemeProvider'
import { Spacing, themedSheet } from '@/theme/tokens'
import { Text } from '@/ui/Text'
import { Tick } from '@/ui/Tick'
import { BATTLE_READY_VP } from '@/w40k/data/missions'

interface BattleReadyRowProps {
  on: boolean
  onToggle: () => void
  accent?: string
}

/** Says whether an army is painted, which scores points. */
export function BattleReadyRow({ on, onToggle, accent }: BattleReadyRowProps) {
  useThemeRepaint()
  return (
    <Pressable
      accessibilityRole="checkbox"
      accessibilityState={{ checked: on }}
      accessibilityLabel={tr('Battle Ready')}
      onPress={onToggle}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <Tick on={on} colour={accent} />
      <View style={styles.texts}>
        <Text>{tr('Battle Ready')}</Text>
        <Text variant="caption" tone="muted">
          {tr('Fully painted · +{vp} VP', { vp: BATTLE_READY_VP })}
        </Text>
      </View>
    </Pressable>
  )
}

const styles = themedSheet(() => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.two, minHeight: 44 },
  pressed: { opacity: 0.7 },
  texts: { flex: 1, minWidth: 0 },
}))
