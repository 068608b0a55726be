import { useState } from 'react'
import { whileFingerRests } from '@/platform/whileFingerRests'

/** How long something that was rendered in advance is kept if nobody opens it. */
export const PRERENDER_KEPT_MS = 1500

/**
 * Call when a finger touches a button. `build` renders in advance what the button opens, and `drop` removes it if the
 * button wasn't pressed after all. Both must do nothing if it is already open.
 */
export function prerenderOnTouch(build: () => void, drop: () => void): void {
  whileFingerRests(() => {
    build()
    setTimeout(drop, PRERENDER_KEPT_MS)
  })
}

/** For content that opens in place: whether to render it out of sight in advance, and the `onPressIn` of its button. */
export function usePrerenderOnTouch(): { isAhead: boolean; onPressIn: () => void } {
  const [isAhead, setAhead] = useState(false)
  const onPressIn = () =>
    prerenderOnTouch(
      () => setAhead(true),
      () => setAhead(false),
    )
  return { isAhead, onPressIn }
}
