import { createContext, use, useEffect, useRef, useState } from 'react'
import { onAppActivity } from '@/platform/appState'

/** A text that follows what is stored, but never replaces what is being typed. */
export function useTyped(stored = '') {
  const [typed, setTyped] = useState(stored)
  const [told, setTold] = useState(stored)
  // Also knows what was saved here, before it comes back.
  const held = useRef(stored)
  // Also knows what was typed since the field was drawn: a slow phone takes several letters at once.
  const latest = useRef(stored)
  const show = (next: string) => {
    latest.current = next
    setTyped(next)
  }
  if (stored !== told) {
    setTold(stored)
    if (typed === held.current) show(stored)
    held.current = stored
  }
  return {
    typed,
    // React may carry out a change to the same text late, and then it takes back that the field has followed what is stored.
    setTyped(next: string): void {
      if (next !== latest.current) show(next)
    },
    /** For what saves: a letter may come together with the end of its typing. */
    latest,
    held,
  }
}

/** The fields of a sheet that save on being left: on a phone, a press on its button leaves none of them. */
export const LeavingContext = createContext<Set<() => void> | undefined>(undefined)

/** For `LeavingContext`, around fields, and for the button beside them. */
export function useLeftFields() {
  const [fields] = useState(() => new Set<() => void>())
  const [action, setAction] = useState<() => void>()
  useEffect(() => action?.(), [action])
  /** Does what a button says once its caller holds what the fields still had to say. */
  const afterFields = (next: () => void) => () => {
    for (const leave of fields) leave()
    setAction(() => () => next())
  }
  return { fields, afterFields }
}

/** Hears that something is entered in a sheet, which a slip of the finger must not put away then. */
export const TypingContext = createContext<(() => void) | undefined>(undefined)

const PAUSE_MS = 1000

/**
 * Saves when the page is left, and when the app is: the system may end it there. A text that is long to write again is
 * also saved in the pauses of its typing, since neither a dead battery nor Safari at a link leaves the time for it.
 * `pausing` tells that more may be typed: what the field shows then stays as it is.
 */
export function useSaveOnLeaving(save: (pausing: boolean) => void, typed?: string): void {
  const latest = useRef(save)
  latest.current = save
  const sheet = use(LeavingContext)
  useEffect(() => {
    if (typed === undefined) return
    const pause = setTimeout(() => latest.current(true), PAUSE_MS)
    return () => clearTimeout(pause)
  }, [typed])
  useEffect(() => {
    const leave = () => latest.current(false)
    const stop = onAppActivity((activity) => activity !== 'active' && leave())
    sheet?.add(leave)
    return () => {
      stop()
      sheet?.delete(leave)
      leave()
    }
  }, [sheet])
}
