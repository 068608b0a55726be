import { useState } from 'react'
import { usePageEffect } from './pageOpening'

/** How long a player needs to notice something that has appeared. */
const SEEN_AFTER_MS = 600

/**
 * Whether the player has had time to see a question that appeared by itself: an earlier tap was meant for what was
 * there before.
 */
export function useHadTimeToSee(): boolean {
  const [seen, setSeen] = useState(false)
  usePageEffect(() => {
    const timer = setTimeout(() => setSeen(true), SEEN_AFTER_MS)
    return () => clearTimeout(timer)
  }, [])
  return seen
}
