import { useId, useInsertionEffect, useLayoutEffect, useRef } from 'react'
import { markStackingParentsWithin } from './layers'

const MOTIONS = {
  fade: [{ opacity: 0 }, { opacity: 1 }],
  slide: [{ transform: 'translateY(100%)' }, { transform: 'none' }],
}

export type Motion = keyof typeof MOTIONS

interface MotionOptions {
  visible: boolean
  motion?: Motion
  duration: number
  /** Called once the element has fully appeared or disappeared. */
  onStill?: () => void
}

/**
 * Animates an element as it opens and closes. An element that React renders in advance stays in the layout, invisible,
 * so that it opens faster.
 */
export function useEnterExitAnimation({ visible, motion, duration, onStill }: MotionOptions) {
  const id = useId()
  const moving = useRef<Animation>(undefined)
  const still = useRef(onStill)

  // Insertion effects are the only ones that React runs while it renders something in advance.
  useInsertionEffect(() => {
    queueMicrotask(() => {
      const element = document.getElementById(id)
      if (element?.style.display !== 'none') return
      element.style.display = 'flex'
      element.style.visibility = 'hidden'
      markStackingParentsWithin(element)
    })
  }, [id])

  useLayoutEffect(() => {
    const element = document.getElementById(id)!
    element.style.visibility = ''
    if (!motion) return
    moving.current ??= element.animate(MOTIONS[motion], { duration, easing: 'ease-out', fill: 'both' })
    const moves = moving.current
    // An element that was never visible disappears without an animation.
    if (!visible && !moves.currentTime) {
      moves.pause()
      return still.current?.()
    }
    moves.updatePlaybackRate(visible ? 1 : -1)
    moves.play()
    void moves.finished.then(still.current)
  }, [id, motion, duration, visible])

  return id
}
