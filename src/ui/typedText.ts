import { useEffect, useRef, useState } from 'react'
import { onAppActivity } from '@/platform/appState'

/** A text that follows what is stored, but never replaces what is being typed. */
export function useTyped(stored = '') {
  const [typed, setTyped] = useState(stored)
  const [told, setTold] = useState(stored)
  // Also knows what was saved here, before it comes back.
  const held = useRef(stored)
  if (stored !== told) {
    setTold(stored)
    if (typed === held.current) setTyped(stored)
    held.current = stored
  }
  return { typed, setTyped, held }
}

/** Saves when the page is left, and when the app is: the system may end it there. */
export function useSaveOnLeaving(save: () => void): void {
  const latest = useRef(save)
  latest.current = save
  useEffect(() => {
    const stop = onAppActivity((activity) => activity !== 'active' && latest.current())
    return () => {
      stop()
      latest.current()
    }
  }, [])
}
