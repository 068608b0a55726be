import { whenAnswered } from '@/platform/whenAnswered'

/** A finger that has left by then only scrolled, and what was built for it goes again. */
export const KEPT_MS = 1500

/**
 * For a finger that comes down on what opens something: builds that while it rests, and drops it if nobody opens it. The
 * returned function calls both off.
 */
export function buildAhead(build: () => void, drop: () => void): () => void {
  // What is pressed shows it first. A browser has no pause while a finger rests on it.
  let callOff = whenAnswered(() => {
    build()
    const timer = setTimeout(drop, KEPT_MS)
    callOff = () => clearTimeout(timer)
  })
  return () => callOff()
}
