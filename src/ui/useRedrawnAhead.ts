import { startTransition, useEffect, useState } from 'react'
import { whenIdle } from '@/platform/idle'

/**
 * Draws the caller a second time in a pause after it stands. The first time that something is drawn anew takes twice as
 * long as later ones, and so no tap has to wait for that.
 */
export function useRedrawnAhead(): void {
  const [, redraw] = useState(false)
  useEffect(() => whenIdle(() => startTransition(() => redraw(true))), [])
}
