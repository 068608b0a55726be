import { useFocusEffect } from 'expo-router'
import { useCallback, useRef } from 'react'

/**
 * For a page whose sheet gives way to another page: `reopen` closes it, and it is open again once the player is back.
 * The key names the sheet, in the words of the page.
 */
export function useReopenArmySheet<Key>(setOpen: (key: Key | undefined) => void): (key: Key) => void {
  const latest = useRef(setOpen)
  latest.current = setOpen
  const left = useRef<{ key: Key }>(undefined)
  useFocusEffect(
    useCallback(() => {
      if (left.current) latest.current(left.current.key)
      left.current = undefined
    }, []),
  )
  return useCallback((key) => {
    left.current = { key }
    latest.current(undefined)
  }, [])
}
