import { useState } from 'react'
import { usePageEffect } from '@/ui/pageOpening'

/** The fields of a row, for `LeavingContext`. On a phone, a press on one of its buttons leaves none of them. */
export function useRowFields() {
  const [fields] = useState(() => new Set<() => void>())
  const [action, setAction] = useState<() => void>()
  usePageEffect(() => {
    action?.()
  }, [action])
  /** Does what a button says once the fields hold nothing that isn't saved. */
  const afterFields = (next: () => void) => () => {
    for (const leave of fields) leave()
    setAction(() => next)
  }
  return { fields, afterFields }
}
