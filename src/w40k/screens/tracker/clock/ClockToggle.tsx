import { tr } from '@/i18n/tr'
import { LinkButton } from '@/ui/LinkButton'
import type { Side } from '@/w40k/battle/records'
import { clockInUse } from '@/w40k/battle/store/clock'
import { showClock, useBattleClock } from '@/w40k/battle/store/clockStore'

/** Brings out the clock on a screen that hides it until it is used. */
export function ClockToggle({ battle, activeTurn }: { battle: string; activeTurn: Side }) {
  const clock = useBattleClock(battle, activeTurn)
  if (clockInUse(clock)) return null
  return (
    <LinkButton
      small
      quiet
      roomy
      label={tr('CLOCK')}
      accessibilityLabel={tr('Show the game clock')}
      onPress={() => showClock(battle)}
    />
  )
}
