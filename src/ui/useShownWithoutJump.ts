import { useIsFocused } from 'expo-router'
import { useState } from 'react'

/**
 * Whether a notice may be shown. One that is only wanted once the page is in view waits until the player comes back to
 * it, so that nothing moves under their finger.
 */
export function useShownWithoutJump(wanted: boolean): boolean {
  const inFront = useIsFocused()
  const [hasRoom, setRoom] = useState(wanted)
  if (!inFront && hasRoom !== wanted) setRoom(wanted)
  return wanted && hasRoom
}
