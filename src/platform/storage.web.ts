/*
 * Keeps texts by key in an IndexedDB object store, with one call of `within` for each operation.
 * Reads ask for readonly access and changes for readwrite; an absent key reads as null, and a null
 * in a list of changes deletes its key.
 */
import { browserStore, settled } from './browserDatabase'
import type { TextChanges, TextStore } from './textStore'

const { within } = browserStore('quorvel', 'texts')

const read = async (texts: IDBObjectStore, key: string): Promise<string | null> =>
  (await settled<string | undefined>(texts.get(key))) ?? null

const readAll = (texts: IDBObjectStore, keys: readonly string[]) =>
  Promise.all(keys.map((key) => read(texts, key)))

function write(texts: IDBObjectStore, changes: TextChanges): void {
  for (const [key, value] of changes) {
    if (value === null) texts.delete(key)
    else texts.put(value, key)
  }
}

export const storage: TextStore = {
  get: (key) => within('readonly', (texts) => read(texts, key)),
  set: (key, value) => within('readwrite', (texts) => void texts.put(value, key)),
  remove: (key) => within('readwrite', (texts) => void texts.delete(key)),
  getMany: (keys) => within('readonly', (texts) => readAll(texts, keys)),
  setMany: (changes) => within('readwrite', (texts) => write(texts, changes)),
  // Reading and writing use the same object store, so both belong to one transaction. `next` has
  // to answer synchronously, since IndexedDB commits a transaction that has no requests left.
  edit: (keys, next) => within('readwrite', async (texts) => write(texts, next(await readAll(texts, keys)))),
  keys: (prefix) =>
    within('readonly', async (texts) => {
      const all = await settled(texts.getAllKeys())
      // IndexedDB also allows numbers, dates and other types as keys.
      return all.filter((key): key is string => typeof key === 'string' && key.startsWith(prefix))
    }),
}
