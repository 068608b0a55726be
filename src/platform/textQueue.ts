import { onAppActivity } from './appState'
import type { TextStore } from './textStore'
import { createTurns } from './turns'
import { noteSaving } from './unsaved'
import { whenAnswered } from './whenAnswered'

/** A text, or the making of one that is only worth it when it is written; null removes the key. */
export type QueuedText = string | null | (() => string)

/** Texts on their way into the store. */
export interface TextQueue {
  /** Written soon; all that one event puts is stored together or not at all. */
  put(key: string, text: QueuedText): void
  /** Takes the place of what still waits; what is stored already stays as it is. */
  renew(key: string, text: QueuedText): void
  /** What the store holds, with what is still waiting. Throws where the store cannot be read. */
  read(keys: readonly string[]): Promise<(string | null)[]>
  /** Writes what waits without delay. */
  flush(): Promise<void>
}

const RETRY_MS = 5000

/**
 * Joins the writes of one tick and runs one write at a time, so that an older text never lands after a newer one.
 * What could not be written waits, and is tried again; `onWritten` hears how each attempt ended.
 */
export function createTextQueue(
  storage: Pick<TextStore, 'getMany' | 'setMany'>,
  onWritten: (stored: boolean) => void = () => {},
): TextQueue {
  const waiting = new Map<string, QueuedText>()
  const inTurn = createTurns()
  let timer: ReturnType<typeof setTimeout> | undefined

  const textOf = (text: QueuedText) => (typeof text === 'function' ? text() : text)

  function flush(): Promise<void> {
    clearTimeout(timer)
    timer = undefined
    return inTurn(async () => {
      const batch = [...waiting]
      waiting.clear()
      if (!batch.length) return
      try {
        await storage.setMany(batch.map(([key, text]) => [key, textOf(text)]))
        noteSaving(waiting, true)
        onWritten(true)
      } catch (error) {
        console.warn(`Failed to save ${batch.map(([key]) => key).join(', ')}`, error)
        for (const [key, text] of batch) if (!waiting.has(key)) waiting.set(key, text)
        timer ??= setTimeout(flush, RETRY_MS)
        noteSaving(waiting, false)
        onWritten(false)
      }
    })
  }

  // A page that is closed runs no timer any more. What others save at this moment is in the same write.
  onAppActivity((activity) => {
    if (activity !== 'active') void flush()
  })

  return {
    flush,
    put(key, text) {
      waiting.set(key, text)
      whenAnswered(flush)
    },
    renew(key, text) {
      if (waiting.has(key)) waiting.set(key, text)
    },
    read: (keys) =>
      inTurn(async () => {
        const stored = await storage.getMany(keys)
        return keys.map((key, index) =>
          waiting.has(key) ? textOf(waiting.get(key) as QueuedText) : (stored[index] ?? null),
        )
      }),
  }
}
