/** The app's own store of texts, for who looks into it from outside. Both run in a page of the app's origin. */

export function writeTexts(texts: Record<string, string>): Promise<void> {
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

export function readTexts(): Promise<Record<string, string>> {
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
