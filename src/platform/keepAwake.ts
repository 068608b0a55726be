import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake'
import { useEffect } from 'react'

/** Keeps the screen on until the tag is released; a device that refuses is left alone. */
export function holdAwake(tag: string): void {
  activateKeepAwakeAsync(tag).catch(() => {})
}

export function releaseAwake(tag: string): void {
  deactivateKeepAwake(tag)?.catch?.(() => {})
}

/** Keeps the screen on for as long as the caller is mounted. */
export function useAppKeepAwake(): void {
  useEffect(() => {
    const tag = 'quorvel'
    holdAwake(tag)
    return () => releaseAwake(tag)
  }, [])
}
