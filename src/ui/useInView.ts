import { startTransition, useEffect, useState } from 'react'

/**
 * False until what asks has come into view, then true in a draw that no tap waits for. A long sheet begins with what
 * fills it, else it would not be ready as the finger leaves its button.
 */
export function useInView(): boolean {
  const [isInView, setInView] = useState(false)
  useEffect(() => startTransition(() => setInView(true)), [])
  return isInView
}
