import { readWithRetries } from './readWithRetries'

/** An object store in the browser's database, for the modules that keep the app's data there. */
export interface BrowserStore {
  /**
   * Runs `work` in one transaction: no other window can change what it reads before it writes. In "readonly" mode, it
   * has to make all its requests at once.
   */
  within<T>(mode: IDBTransactionMode, work: (store: IDBObjectStore) => Promise<T> | T): Promise<T>
}

const LAST_WRITE = 'written'
let lastWrite: string | null = null

/** Lets all windows know that something has been written. */
function noteWrite(): void {
  lastWrite = Math.random().toString(36)
  try {
    localStorage.setItem(LAST_WRITE, lastWrite)
  } catch {
    // Some browsers don't allow `localStorage`.
  }
}

/** If a transaction begins while the player is leaving the page, Safari finishes it only when they return. */
const isSafari = /apple/i.test(navigator.vendor)
/** All reads and writes wait for this. */
let ready: Promise<void> = Promise.resolve()
let comeBack = () => {}

// Browsers keep a page in memory when the player leaves it, and show it again when they go back. By then it has missed
// what other windows have stored, and would overwrite it. So it reloads in that case, and drops its own unsaved
// changes.
addEventListener('pagehide', () => {
  lastWrite = localStorage.getItem(LAST_WRITE)
  if (isSafari)
    ready = new Promise((resolve) => {
      comeBack = resolve
    })
})
addEventListener('pageshow', ({ persisted }) => {
  if (!persisted || localStorage.getItem(LAST_WRITE) === lastWrite) return comeBack()
  ready = new Promise(() => {})
  location.reload()
})

export function settled<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

export function browserStore(database: string, name: string): BrowserStore {
  let opening: Promise<IDBDatabase> | null = null

  function open(): Promise<IDBDatabase> {
    opening ??= new Promise((resolve, reject) => {
      const request = indexedDB.open(database, 1)
      request.onupgradeneeded = () => request.result.createObjectStore(name)
      request.onerror = () => reject(request.error)
      request.onsuccess = () => {
        const db = request.result
        // The browser may close the database, or another tab may want to upgrade it; the next call opens it again.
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

  async function once<T>(
    mode: IDBTransactionMode,
    work: (store: IDBObjectStore) => Promise<T> | T,
  ): Promise<T> {
    const transaction = (await open()).transaction(name, mode, { durability: 'strict' })
    const done = new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve()
      transaction.onabort = () => reject(transaction.error)
      transaction.onerror = () => reject(transaction.error)
    })
    if (mode === 'readwrite') noteWrite()
    const result = work(transaction.objectStore(name))
    /**
     * Set if the player leaves the page during a write, which is then cancelled. Resolves when the player comes back,
     * and the write is repeated.
     */
    let back = undefined as Promise<unknown> | undefined
    // Commit explicitly. Otherwise, closing the page could lose a write, and in Safari, a read could block pages that
    // are opened later.
    if (mode === 'readwrite' && result instanceof Promise) {
      const leave = () => {
        back = new Promise((resolve) => addEventListener('pageshow', resolve, { once: true }))
        transaction.abort()
      }
      addEventListener('pagehide', leave)
      result
        .then(() => transaction.commit())
        .catch(() => {})
        .finally(() => removeEventListener('pagehide', leave))
    } else transaction.commit()
    try {
      return (await Promise.all([result, done]))[0]
    } catch (error) {
      if (!back) throw error
      await back
      return once(mode, work)
    }
  }

  return {
    async within(mode, work) {
      await ready
      return mode === 'readonly' ? readWithRetries(() => once(mode, work)) : once(mode, work)
    },
  }
}
