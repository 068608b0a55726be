import type { TextStore } from '@/platform/textStore'

const SOON_MS = 300

/** Keeps the user's choices: writes them in order, and reads without undoing one that was made meanwhile. */
export function createPrefStore(texts: Pick<TextStore, 'getMany' | 'set'>) {
  let changes = 0
  const changedAt = new Map<string, number>()
  let writes: Promise<void> = Promise.resolve()
  let due: { key: string; timer: ReturnType<typeof setTimeout>; run: () => void } | undefined

  function queue(key: string, value: string): Promise<void> {
    // A failed write is ignored: the screen already shows the choice.
    writes = writes.then(() => texts.set(key, value)).catch(() => {})
    return writes
  }

  /** Settles when every choice made so far is stored. */
  function flush(): Promise<void> {
    due?.run()
    return writes
  }

  return {
    flush,

    write(key: string, value: string): Promise<void> {
      changedAt.set(key, ++changes)
      return queue(key, value)
    },

    /** For a choice that may change many times a second, as on a colour wheel: only the last is written. */
    writeSoon(key: string, value: string, written: () => void): void {
      changedAt.set(key, ++changes)
      if (due?.key === key) clearTimeout(due.timer)
      else due?.run()
      const run = () => {
        clearTimeout(due?.timer)
        due = undefined
        void queue(key, value).then(written)
      }
      due = { key, timer: setTimeout(run, SOON_MS), run }
    },

    /** The stored values, without the keys that were changed here since the call. */
    async read(keys: readonly string[]): Promise<Map<string, string | null>> {
      const began = changes
      await flush()
      const values = await texts.getMany(keys)
      const found = keys.map((key, index) => [key, values[index] ?? null] as const)
      return new Map(found.filter(([key]) => (changedAt.get(key) ?? 0) <= began))
    },
  }
}
