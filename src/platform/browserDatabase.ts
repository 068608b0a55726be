import { reread } from './reread'

/** A store of the browser, for the modules that keep the app's data there. */
export interface BrowserStore {
  /**
   * Runs one transaction. What it reads before it writes, no other window changes meanwhile. One that only reads asks for
   * all of it at once.
   */
  within<T>(mode: IDBTransactionMode, work: (store: IDBObjectStore) => Promise<T> | T): Promise<T>
}

const LAST_WRITE = 'written'
let lastWrite: string | null = null

/** Notes for all windows that something is stored. */
function noteWrite(): void {
  lastWrite = Math.random().toString(36)
  try {
    localStorage.setItem(LAST_WRITE, lastWrite)
  } catch {
    // Some browsers keep nothing.
  }
}

/** What is begun while a page is left, Safari stores only once the player is back there. */
const isSafari = /apple/i.test(navigator.vendor)
/** All that is read and written waits for it. */
let ready: Promise<void> = Promise.resolve()
let comeBack = () => {}

// Browsers keep a page that is left, and show it again to who goes back. It has heard nothing meanwhile, and would write
// over what others have stored, so it starts anew then, and what it still had to write is dropped.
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
    /** The player has left the page before this was written, and comes back to it. */
    let back = undefined as Promise<unknown> | undefined
    // At once, not when the page hears of the last request: a page that is closed meanwhile would take its write along.
    // One that Safari keeps for the way back would keep even a read open, and each later page would wait for that.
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
      return mode === 'readonly' ? reread(() => once(mode, work)) : once(mode, work)
    },
  }
}
