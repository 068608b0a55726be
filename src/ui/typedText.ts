import { createContext, use, useEffect, useRef, useState } from 'react'
import { onAppActivity } from '@/platform/appState'

/** A text that follows what is stored, but never replaces what is being typed. */
export function useTypedText(stored = '') {
  const [typed, setTyped] = useState(stored)
  const [told, setTold] = useState(stored)
  // The stored text. A caller may already set it to a text that it has just saved, before that comes back from the
  // store.
  const held = useRef(stored)
  // Includes what was typed since the last render: a slow phone reports several letters at once.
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
    // Skip a change to the same text: React may apply it late, and would then undo an update from the store.
    setTyped(next: string): void {
      if (next !== latest.current) show(next)
    },
    /** For saving: the last letter may arrive together with the end of the typing. */
    latest,
    held,
  }
}

/**
 * The fields of a sheet that save when they lose focus: on a phone, pressing the sheet's button doesn't take it from
 * them.
 */
export const FieldsToSaveContext = createContext<Set<() => void> | undefined>(undefined)

/**
 * Returns the value of `FieldsToSaveContext` for the fields, and a wrapper for the action of the button beside them.
 */
export function useFieldsToSave() {
  const [fields] = useState(() => new Set<() => void>())
  const [action, setAction] = useState<() => void>()
  useEffect(() => action?.(), [action])
  /** Saves the fields, and runs the button's action once the owner has re-rendered with what they saved. */
  const afterFields = (next: () => void) => () => {
    for (const leave of fields) leave()
    setAction(() => () => next())
  }
  return { fields, afterFields }
}

/** Called when something is entered in a sheet, so that an accidental tap no longer closes it. */
export const TypingContext = createContext<(() => void) | undefined>(undefined)

const PAUSE_MS = 1000

/**
 * Saves when the player leaves the page, or the app, which the system may then end. A long text (`typed`) is also saved
 * whenever the player pauses, since neither a dead battery nor a link followed in Safari leaves the time for it.
 * `pausing`: the player may type on, so the field has to keep what it shows.
 */
export function useSaveOnLeaving(save: (pausing: boolean) => void, typed?: string): void {
  const latest = useRef(save)
  latest.current = save
  const sheet = use(FieldsToSaveContext)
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
