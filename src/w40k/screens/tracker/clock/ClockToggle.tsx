import { tr } from '@/i18n/tr'
import { Pressable } from '@/platform/Pressable'
import { Text } from '@/ui/Text'
import type { Side } from '@/w40k/battle/records'
import { clockInUse } from '@/w40k/battle/store/clock'
import { showClock, useBattleClock } from '@/w40k/battle/store/clockStore'

/** Brings out the clock on a screen that hides it until it is used. */
export function ClockToggle({ battle, activeTurn }: { battle: string; activeTurn: Side }) {
  const clock = useBattleClock(battle, activeTurn)
  if (clockInUse(clock)) return null
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={tr('Show the game clock')}
      hitSlop={8}
      onPress={() => showClock(battle)}
    >
      <Text variant="label" tone="muted">
        {tr('CLOCK')}
      </Text>
    </Pressable>
  )
}
