import { whenAnswered } from './whenAnswered'

const channel = typeof BroadcastChannel === 'undefined' ? undefined : new BroadcastChannel('quorvel')

/**
 * Tells the app's other tabs and windows in this browser. The player doesn't wait until the message is copied, unless the
 * others have to know before anybody else does.
 */
export function tellOtherWindows(message: unknown, isUrgent = false): void {
  if (!channel) return
  if (isUrgent) channel.postMessage(message)
  else whenAnswered(() => channel.postMessage(message))
}

export function onOtherWindow(listener: (message: unknown) => void): () => void {
  const hear = (event: MessageEvent) => listener(event.data)
  channel?.addEventListener('message', hear)
  return () => channel?.removeEventListener('message', hear)
}

/** Tells this window's files from those of others. */
export const windowName = Math.random().toString(36).slice(2)
