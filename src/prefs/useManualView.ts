import { useRef } from 'react'
import { isManualTracking, type TrackedBattle } from './trackingMode'

/**
 * Whether the screen shows the manual tracker. Once the battle is cleared, it keeps showing the tracker that it had.
 */
export function useManualView(battle: TrackedBattle | null | undefined): boolean {
  const shown = useRef(isManualTracking(battle))
  if (battle) shown.current = isManualTracking(battle)
  return shown.current
}
