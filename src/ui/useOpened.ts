import { useIsFocused } from 'expo-router'
import { useState } from 'react'

/** Whether the page around the caller has been in front: one that is built under the finger doesn't act before. */
export function useOpened(): boolean {
  const inFront = useIsFocused()
  const [opened, setOpened] = useState(inFront)
  if (inFront && !opened) setOpened(true)
  return opened || inFront
}
