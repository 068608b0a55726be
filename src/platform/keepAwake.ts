import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake'
import { useEffect } from 'react'

/** Keeps the screen on for as long as the caller is mounted; a device that refuses is left alone. */
export function useAppKeepAwake(): void {
  useEffect(() => {
    const tag = 'quorvel'
    activateKeepAwakeAsync(tag).catch(() => {})
    return () => {
      deactivateKeepAwake(tag)?.catch?.(() => {})
    }
  }, [])
}
