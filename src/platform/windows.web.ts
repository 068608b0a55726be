import { whenAnswered } from './whenAnswered'

const channel = typeof BroadcastChannel === 'undefined' ? undefined : new BroadcastChannel('quorvel')

/** Tells the app's other tabs and windows in this browser. The player doesn't wait until the message is copied. */
export function tellOtherWindows(message: unknown): void {
  if (channel) whenAnswered(() => channel.postMessage(message))
}

export function onOtherWindow(listener: (message: unknown) => void): () => void {
  const hear = (event: MessageEvent) => listener(event.data)
  channel?.addEventListener('message', hear)
  return () => channel?.removeEventListener('message', hear)
}

/** Tells this window's files from those of others. */
export const windowName = Math.random().toString(36).slice(2)
