import { useEffect, useState } from 'react'
import { Keyboard } from 'react-native'

/** Whether the on-screen keyboard is up; listens only while it is enabled. */
export function useKeyboardUp(enabled: boolean): boolean {
  const [up, setUp] = useState(false)
  useEffect(() => {
    if (!enabled) return
    const shown = Keyboard.addListener('keyboardDidShow', () => setUp(true))
    const hidden = Keyboard.addListener('keyboardDidHide', () => setUp(false))
    return () => {
      shown.remove()
      hidden.remove()
      setUp(false)
    }
  }, [enabled])
  return enabled && up
}
