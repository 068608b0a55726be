import type { Locator, Page } from 'playwright-core'

// Test pictures in place of a player's own photos. The browser draws them.

export interface Drawing {
  width: number
  height: number
  /** Colours of the left and right half. */
  colours?: readonly [string, string]
  /** Adds noise, which makes the file large. */
  noisy?: boolean
}

export async function drawnPicture(page: Page, drawing: Drawing) {
  const base64 = await page.evaluate(async ({ width, height, colours, noisy }: Drawing) => {
    const [left, right] = colours ?? ['#8a4b2a', '#3a7d44']
    const canvas = Object.assign(document.createElement('canvas'), { width, height })
    const context = canvas.getContext('2d')!
    context.fillStyle = left
    context.fillRect(0, 0, width / 2, height)
    context.fillStyle = right
    context.fillRect(width / 2, 0, width / 2, height)
    context.fillStyle = '#f2e6c9'
    context.beginPath()
    context.arc(width / 2, height / 2, Math.min(width, height) / 3, 0, 7)
    context.fill()
    if (noisy) {
      const pixels = context.getImageData(0, 0, width, height)
      for (let at = 0; at < pixels.data.length; at++)
        if (at % 4 !== 3) pixels.data[at]! += Math.random() * 200 - 100
      context.putImageData(pixels, 0, 0)
    }
    return canvas.toDataURL('image/jpeg', 0.9).split(',')[1]!
  }, drawing)
  return { name: 'picture.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(base64, 'base64') }
}

/** Presses a button that asks for a picture, and picks one. */
export async function pickPicture(press: Locator, drawing: Drawing): Promise<void> {
  const page = press.page()
  const file = await drawnPicture(page, drawing)
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press.click()])
  await chooser.setFiles(file)
}

/** Sources of the player's own pictures in a part of the page. */
export const ownPictureSources = (part: Locator): Promise<string[]> =>
  part
    .locator('img[src^="blob:"]')
    .evaluateAll((images) => images.map((image) => (image as HTMLImageElement).src))

/** Runs in the page: leaves the stored pictures as files that no browser can draw. */
export async function corruptStoredPictures(): Promise<void> {
  const database = await new Promise<IDBDatabase>((resolve) => {
    const request = indexedDB.open('quorvel-photos')
    request.onsuccess = () => resolve(request.result)
  })
  const transaction = database.transaction('files', 'readwrite')
  const files = transaction.objectStore('files')
  files.getAllKeys().onsuccess = ({ target }) => {
    for (const name of (target as IDBRequest<IDBValidKey[]>).result)
      files.put({ original: new Blob(['spoilt']), at: 0 }, name)
  }
  await new Promise<void>((resolve) => {
    transaction.oncomplete = () => resolve()
  })
  database.close()
}
