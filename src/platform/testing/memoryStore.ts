/*
 * Implements the text store on a map, for tests that inspect texts, count writes or make calls
 * fail. Reads share one helper and changes end in `setMany`, so the check for failure sits in few
 * places.
 */
import type { TextStore } from '../textStore'

/** A store for tests: its `texts` can be read and set, and `fail` makes every call throw while it is true. */
export interface MemoryStore extends TextStore {
  texts: Map<string, string>
  fail: boolean
  writes: number
}

export function createMemoryStore(initial: Record<string, string> = {}): MemoryStore {
  const texts = new Map(Object.entries(initial))
  const store: MemoryStore = {
    texts,
    fail: false,
    writes: 0,
    get: async (key) => read(key),
    getMany: async (keys) => keys.map(read),
    set: (key, value) => store.setMany([[key, value]]),
    remove: (key) => store.setMany([[key, null]]),
    async setMany(entries) {
      check()
      // Counts batches, not texts: three entries add 1, and so does an empty list. A call that
      // fails adds nothing.
      store.writes += 1
      for (const [key, value] of entries) {
        if (value === null) texts.delete(key)
        else texts.set(key, value)
      }
    },
    // Nothing is awaited between reading and writing, so no other call can change the texts in
    // between.
    edit: async (keys, next) => store.setMany(next(keys.map(read))),
    async keys(prefix) {
      check()
      return [...texts.keys()].filter((key) => key.startsWith(prefix)).sort()
    },
  }
  const check = () => {
    if (store.fail) throw new Error('the store fails')
  }
  const read = (key: string) => {
    check()
    return texts.get(key) ?? null
  }
  return store
}
