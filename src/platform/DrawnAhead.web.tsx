import { Activity, type ReactNode, startTransition, useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { whenIdle } from './idle'

const KEPT_MS = 3000

/**
 * Draws something once, in a pause, without its effects and where nobody finds it: a browser is slow with code that runs
 * for the first time, and then the player need not wait for that.
 */
export function DrawnAhead({ children }: { children: ReactNode }) {
  const [place, setPlace] = useState<Element>()
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    const callOff = whenIdle(() => {
      startTransition(() => setPlace(document.createElement('div')))
      timer = setTimeout(() => setPlace(undefined), KEPT_MS)
    })
    return () => {
      callOff()
      clearTimeout(timer)
    }
  }, [])
  return place && <Activity mode="hidden">{createPortal(children, place)}</Activity>
}
