import { tr } from '@/i18n/tr'
import { LinkButton } from '@/ui/LinkButton'
import { clockInUse } from './clock'
import { showClock, useBattleClock } from './clockStore'
import type { Side } from './sides'

/** Button that shows the clock, on a screen that hides the clock until the player wants it. */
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
