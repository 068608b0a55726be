import { afterNextPaint } from './afterNextPaint'
import { onAppActivity } from './appState'
import { createSerialQueue } from './serialQueue'
import type { TextStore } from './textStore'
import { noteSaveResult } from './unsaved'

/** A text, or a function that creates it only when it is written; null removes the key. */
export type QueuedText = string | null | (() => string)

/** Texts waiting to be written to the store. */
export interface TextQueue {
  /** Writes the text soon; everything put during one event is stored together or not at all. */
  put(key: string, text: QueuedText): void
  /** Replaces the text if it is still waiting to be written; does nothing once it has been stored. */
  renew(key: string, text: QueuedText): void
  /** What the store holds, including texts that are still waiting. Throws if the store can't be read. */
  read(keys: readonly string[]): Promise<(string | null)[]>
  /** Writes all waiting texts immediately. */
  flush(): Promise<void>
}

const RETRY_MS = 5000

/**
 * Combines the writes of one tick and runs one write at a time, so that an older text never overwrites a newer one. A
 * failed write is retried; `onWritten` is told how each attempt ended.
 */
export function createTextQueue(
  storage: Pick<TextStore, 'getMany' | 'setMany'>,
  onWritten: (stored: boolean) => void = () => {},
): TextQueue {
  const waiting = new Map<string, QueuedText>()
  const inTurn = createSerialQueue()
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
        noteSaveResult(waiting, true)
        onWritten(true)
      } catch (error) {
        console.warn(`Failed to save ${batch.map(([key]) => key).join(', ')}`, error)
        for (const [key, text] of batch) if (!waiting.has(key)) waiting.set(key, text)
        timer ??= setTimeout(flush, RETRY_MS)
        noteSaveResult(waiting, false)
        onWritten(false)
      }
    })
  }

  // Write at once when the player leaves the app: a page that is being closed runs no more timers.
  onAppActivity((activity) => {
    if (activity !== 'active') void flush()
  })

  return {
    flush,
    put(key, text) {
      waiting.set(key, text)
      afterNextPaint(flush)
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
