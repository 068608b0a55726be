import { useCallback, useRef } from 'react'
import { useFocusEffect } from './useFocusEffect'

/** Runs whenever the player comes back to the page: what it shows may have changed on another one. */
export function useOnReturn(onReturn: () => void): void {
  const latest = useRef(onReturn)
  latest.current = onReturn
  const opened = useRef(false)
  useFocusEffect(
    useCallback(() => {
      if (opened.current) latest.current()
      opened.current = true
    }, []),
  )
}
