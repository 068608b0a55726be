import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake'
import { useEffect } from 'react'
import { onAppActivity } from './appState'

const held = new Set<string>()

const activate = (tag: string) => void activateKeepAwakeAsync(tag).catch(() => {})

// Keep the screen on again when the player returns: browsers let it turn off once the page has been hidden.
onAppActivity((activity) => {
  if (activity === 'active') held.forEach(activate)
})

/** Keeps the screen on until the tag is released; does nothing if the device refuses. */
export function holdAwake(tag: string): void {
  held.add(tag)
  activate(tag)
}

export function releaseAwake(tag: string): void {
  held.delete(tag)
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
