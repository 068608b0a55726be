import { useId, useInsertionEffect, useLayoutEffect, useRef } from 'react'
import { markWithin } from './layers'

const MOTIONS = {
  fade: [{ opacity: 0 }, { opacity: 1 }],
  slide: [{ transform: 'translateY(100%)' }, { transform: 'none' }],
}

export type Motion = keyof typeof MOTIONS

interface Moving {
  visible: boolean
  motion?: Motion
  duration: number
  /** Runs once it has come into view, or has gone. */
  onStill?: () => void
}

/**
 * What an element needs that comes into view and goes again. One that goes while it still comes turns back from there.
 * React takes what is built ahead out of the page until it opens: here it stays, unseen, and has its layout by then.
 */
export function useMotion({ visible, motion, duration, onStill }: Moving) {
  const id = useId()
  const moving = useRef<Animation>(undefined)
  const still = useRef(onStill)

  // Of all effects, these alone run ahead.
  useInsertionEffect(() => {
    queueMicrotask(() => {
      const element = document.getElementById(id)
      if (element?.style.display !== 'none') return
      element.style.display = 'flex'
      element.style.visibility = 'hidden'
      markWithin(element)
    })
  }, [id])

  useLayoutEffect(() => {
    const element = document.getElementById(id)!
    element.style.visibility = ''
    if (!motion) return
    moving.current ??= element.animate(MOTIONS[motion], { duration, easing: 'ease-out', fill: 'both' })
    const moves = moving.current
    // What has never come into view is gone at once.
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
