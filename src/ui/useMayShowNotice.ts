import { useIsFocused } from 'expo-router'
import { useState } from 'react'

/**
 * Whether a notice may be shown. If it is only needed after the page has come into view, it waits until the player
 * returns to the page, so that nothing moves under their finger.
 */
export function useMayShowNotice(wanted: boolean): boolean {
  const inFront = useIsFocused()
  const [hasRoom, setRoom] = useState(wanted)
  if (!inFront && hasRoom !== wanted) setRoom(wanted)
  return wanted && hasRoom
}
