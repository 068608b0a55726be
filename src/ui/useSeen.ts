import { useState } from 'react'
import { usePageEffect } from './pageOpening'

/** So long it takes to see what has come up. */
const SEEN_AFTER_MS = 600

/** Whether a player has seen a question that came by itself: an earlier tap was for what lay there before. */
export function useSeen(): boolean {
  const [seen, setSeen] = useState(false)
  usePageEffect(() => {
    const timer = setTimeout(() => setSeen(true), SEEN_AFTER_MS)
    return () => clearTimeout(timer)
  }, [])
  return seen
}
