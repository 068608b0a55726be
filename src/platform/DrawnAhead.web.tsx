import { Activity, type ReactElement, startTransition, useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { whenIdle } from './idle'

/** A page may be built while the finger that opens it still rests: that tap comes first. */
const OPENED_MS = 500
const KEPT_MS = 3000

/** Kinds of elements whose code has run. */
const known = new WeakSet<object>()

/**
 * Draws something once, in a pause, without its effects and where nobody finds it: a browser is slow with code that runs
 * for the first time, and then the player need not wait for that.
 */
export function DrawnAhead({ children }: { children: ReactElement }) {
  const [place, setPlace] = useState<Element>()
  const kind = children.type as object
  useEffect(() => {
    if (known.has(kind)) return
    let callOff = () => {}
    let timer = setTimeout(() => {
      callOff = whenIdle(() => {
        startTransition(() => setPlace(document.createElement('div')))
        timer = setTimeout(() => {
          known.add(kind)
          setPlace(undefined)
        }, KEPT_MS)
      })
    }, OPENED_MS)
    return () => {
      callOff()
      clearTimeout(timer)
    }
  }, [kind])
  return place && <Activity mode="hidden">{createPortal(children, place)}</Activity>
}
