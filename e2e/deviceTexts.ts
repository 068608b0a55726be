import { PATCH_NOTES } from '../src/app-services/news/patchNotes'
import { ANNOUNCEMENT_SEEN_KEY, noteKey } from '../src/app-services/news/whatsNew'

/** Stored texts of a device whose user has answered the questions of the first start. */
export const FIRST_START_DONE = {
  'quorvel.gameSystem.v1': 'w40k-11e',
  'quorvel.prefs.lookChosen': '1',
  [ANNOUNCEMENT_SEEN_KEY]: noteKey(PATCH_NOTES[0]!),
}

// Access to the app's text store from outside the app. Both functions run in a page of the app's origin.

export function writeStoredTexts(texts: Record<string, string>): Promise<void> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('quorvel', 1)
    opening.onupgradeneeded = () => opening.result.createObjectStore('texts')
    opening.onerror = () => reject(opening.error)
    opening.onsuccess = () => {
      const writing = opening.result.transaction('texts', 'readwrite')
      for (const [key, value] of Object.entries(texts)) writing.objectStore('texts').put(value, key)
      writing.oncomplete = () => {
        opening.result.close()
        resolve()
      }
      writing.onabort = () => reject(writing.error)
    }
  })
}

export async function readStoredTexts(): Promise<Record<string, string>> {
  // The app writes changes only after the frame that follows the tap, so wait for that.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open('quorvel', 1)
    opening.onerror = () => reject(opening.error)
    opening.onsuccess = () => {
      const reading = opening.result.transaction('texts')
      const keys = reading.objectStore('texts').getAllKeys()
      const values = reading.objectStore('texts').getAll()
      reading.oncomplete = () => {
        opening.result.close()
        resolve(Object.fromEntries(keys.result.map((key, at) => [String(key), values.result[at]])))
      }
      reading.onabort = () => reject(reading.error)
    }
  })
}
