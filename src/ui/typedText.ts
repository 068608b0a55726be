import { createContext, use, useEffect, useRef, useState } from 'react'
import { onAppActivity } from '@/platform/appState'

/** A text that follows what is stored, but never replaces what is being typed. */
export function useTypedText(stored = '') {
  const [typed, setTyped] = useState(stored)
  const [told, setTold] = useState(stored)
  // The text that counts as stored. A field can set it when it saves, before the new text comes back as `stored`.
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
    // Ignore calls that change nothing. React may apply them late, and would then undo an update from the store.
    setTyped(next: string): void {
      if (next !== latest.current) show(next)
    },
    /** The text to save: it includes a last letter that a slow phone reports only when the field loses focus. */
    latest,
    held,
  }
}

/**
 * Functions that save the fields of a sheet. The sheet's button runs them, since on a phone, pressing it doesn't take
 * the focus from a field.
 */
export const FieldsToSaveContext = createContext<Set<() => void> | undefined>(undefined)

/**
 * Lets a sheet's button save the sheet's text fields before its own action runs. Provide `fields` through
 * `FieldsToSaveContext`, and wrap the action in `afterFields`.
 */
export function useFieldsToSave() {
  const [fields] = useState(() => new Set<() => void>())
  const [action, setAction] = useState<() => void>()
  useEffect(() => action?.(), [action])
  /**
   * Wraps a button's action so that the fields are saved first. The action runs after the next render, when the
   * component has the saved values.
   */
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
 * Saves when the player leaves the page or the app. A long text (`typed`) is also saved at each pause in typing.
 * `pausing` is true then: the player may go on, so leave the field as it is.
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
