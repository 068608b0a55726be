import { startTransition, useEffect, useState } from 'react'

/** False in the first render, then true. Lets a long sheet open quickly, with only the rows that fill the screen. */
export function useHasBeenShown(): boolean {
  const [isInView, setInView] = useState(false)
  useEffect(() => startTransition(() => setInView(true)), [])
  return isInView
}
