import { startTransition, useEffect, useState } from 'react'

/**
 * False in the first render, then true in a low-priority one. A long sheet first renders only what fills the screen, to
 * be ready when the finger leaves its button.
 */
export function useHasBeenShown(): boolean {
  const [isInView, setInView] = useState(false)
  useEffect(() => startTransition(() => setInView(true)), [])
  return isInView
}
