import { useIsFocused } from 'expo-router'
import { useState } from 'react'

/**
 * Whether a notice may take its room on the page: what is wanted only once that is in view waits until the player comes
 * back to it, and moves nothing under the finger.
 */
export function useRoomOnPage(wanted: boolean): boolean {
  const inFront = useIsFocused()
  const [hasRoom, setRoom] = useState(wanted)
  if (!inFront && hasRoom !== wanted) setRoom(wanted)
  return wanted && hasRoom
}
