import { afterNextPaint } from './afterNextPaint'

const channel = typeof BroadcastChannel === 'undefined' ? undefined : new BroadcastChannel('quorvel')

/**
 * Sends a message to the app's other tabs and windows in this browser. Since copying it takes time, this waits for the
 * next paint, unless the other windows have to know at once (`isUrgent`).
 */
export function tellOtherWindows(message: unknown, isUrgent = false): void {
  if (!channel) return
  if (isUrgent) channel.postMessage(message)
  else afterNextPaint(() => channel.postMessage(message))
}

export function onOtherWindow(listener: (message: unknown) => void): () => void {
  const hear = (event: MessageEvent) => listener(event.data)
  channel?.addEventListener('message', hear)
  return () => channel?.removeEventListener('message', hear)
}

/** Distinguishes this window's files from those of other windows. */
export const windowName = Math.random().toString(36).slice(2)
