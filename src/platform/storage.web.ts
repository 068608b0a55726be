import type { TextStore } from './textStore'

const STORE = 'texts'
let opening: Promise<IDBDatabase> | null = null

function settled<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

function database(): Promise<IDBDatabase> {
  opening ??= new Promise((resolve, reject) => {
    const request = indexedDB.open('quorvel', 1)
    request.onupgradeneeded = () => request.result.createObjectStore(STORE)
    request.onerror = () => reject(request.error)
    request.onsuccess = () => {
      const db = request.result
      // Another tab may want to upgrade; the next call opens the database anew.
      db.onclose = () => {
        opening = null
      }
      db.onversionchange = () => {
        db.close()
        opening = null
      }
      resolve(db)
    }
  })
  opening.catch(() => {
    opening = null
  })
  return opening
}

async function within<T>(
  mode: IDBTransactionMode,
  work: (texts: IDBObjectStore) => Promise<T> | T,
): Promise<T> {
  const transaction = (await database()).transaction(STORE, mode, { durability: 'strict' })
  const done = new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => reject(transaction.error)
    transaction.onerror = () => reject(transaction.error)
  })
  const result = work(transaction.objectStore(STORE))
  // At once, not when the page hears of the last write: a page that is closed meanwhile would take it along.
  if (mode === 'readwrite') transaction.commit()
  return (await Promise.all([result, done]))[0]
}

export const storage: TextStore = {
  get: (key) =>
    within('readonly', async (texts) => (await settled<string | undefined>(texts.get(key))) ?? null),
  set: (key, value) => within('readwrite', (texts) => void texts.put(value, key)),
  remove: (key) => within('readwrite', (texts) => void texts.delete(key)),
  getMany: (keys) =>
    within('readonly', (texts) =>
      Promise.all(keys.map(async (key) => (await settled<string | undefined>(texts.get(key))) ?? null)),
    ),
  setMany: (entries) =>
    within('readwrite', (texts) => {
      for (const [key, value] of entries) {
        if (value === null) texts.delete(key)
        else texts.put(value, key)
      }
    }),
  keys: (prefix) =>
    within('readonly', async (texts) => {
      const all = await settled(texts.getAllKeys())
      return all.filter((key): key is string => typeof key === 'string' && key.startsWith(prefix))
    }),
}
