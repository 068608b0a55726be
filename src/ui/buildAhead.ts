import { useState } from 'react'
import { whileFingerRests } from '@/platform/whileFingerRests'

/** What was built under a finger, and that nobody has opened by then, goes again. */
export const KEPT_MS = 1500

/**
 * For a finger that comes down on what opens something: builds that while it rests, and drops it later. Both may run when
 * it is open already, and then leave it as it is.
 */
export function buildAhead(build: () => void, drop: () => void): void {
  whileFingerRests(() => {
    build()
    setTimeout(drop, KEPT_MS)
  })
}

/** For what opens in its place: whether it is to be drawn, out of sight, and what its button does as a finger comes down. */
export function useBuiltAhead(): { isAhead: boolean; onPressIn: () => void } {
  const [isAhead, setAhead] = useState(false)
  const onPressIn = () =>
    buildAhead(
      () => setAhead(true),
      () => setAhead(false),
    )
  return { isAhead, onPressIn }
}
