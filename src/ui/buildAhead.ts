import { useState } from 'react'
import { whileFingerRests } from '@/platform/whileFingerRests'

/** What was built under a finger, and that nobody has opened by then, goes again. */
export const KEPT_MS = 1500

/**
 * For a finger that comes down on what opens something: builds that while it rests, and drops it if nobody opens it. The
 * returned function calls both off.
 */
export function buildAhead(build: () => void, drop: () => void): () => void {
  let callOff = whileFingerRests(() => {
    build()
    const timer = setTimeout(drop, KEPT_MS)
    callOff = () => clearTimeout(timer)
  })
  return () => callOff()
}

/** For what opens in its place: whether it is to be drawn, out of sight, and what its button does as a finger comes down. */
export function useBuiltAhead(): { isAhead: boolean; onPressIn: () => void } {
  const [isAhead, setAhead] = useState(false)
  const onPressIn = () =>
    void buildAhead(
      () => setAhead(true),
      () => setAhead(false),
    )
  return { isAhead, onPressIn }
}
