import { canReadCanvas } from './browser/canReadCanvas'
import { browserStore, settled } from './browserDatabase'
import type { PhotoFiles } from './photoFiles'

/** However small a photo is shown, browsers decode it in full size, so each has a small copy for drawing. */
interface StoredPhoto {
  original: Blob
  small?: Blob
  at: number
}

const SMALL_QUALITY = 0.82

const { within } = browserStore('quorvel-photos', 'files')
/** Photos that have been read from the database. */
const opened = new Map<string, StoredPhoto>()
/**
 * Object URLs of the photos that have been drawn. They stay valid while the page is open, and creating one takes almost
 * a millisecond.
 */
const addresses = new Map<Blob, string>()

function addressOf(file: Blob | undefined): string | undefined {
  if (file && !addresses.has(file)) addresses.set(file, URL.createObjectURL(file))
  return file && addresses.get(file)
}

async function isJpeg(photo: Blob): Promise<boolean> {
  const [first, second] = new Uint8Array(await photo.slice(0, 2).arrayBuffer())
  return first === 0xff && second === 0xd8
}

async function smallCopy(photo: Blob, edge: number): Promise<Blob | undefined> {
  if (!canReadCanvas()) return undefined
  const canvas = document.createElement('canvas')
  try {
    const picture = await createImageBitmap(photo)
    const { width, height } = picture
    // The scale depends on the visible part: a very long picture, such as a panorama, is never shown completely.
    const scale = edge / Math.min(Math.max(width, height), 2 * Math.min(width, height))
    if (scale < 1) {
      canvas.width = Math.round(width * scale)
      canvas.height = Math.round(height * scale)
      const context = canvas.getContext('2d')
      if (context) context.imageSmoothingQuality = 'high'
      context?.drawImage(picture, 0, 0, canvas.width, canvas.height)
    }
    picture.close()
    if (scale >= 1) return undefined
  } catch {
    // A file that isn't a picture gets no small copy; the fault is noticed when it is drawn.
    return undefined
  }
  const drawnAs = (type: string) =>
    new Promise<Blob | null>((done) => canvas.toBlob(done, type, SMALL_QUALITY))
  let small = await drawnAs('image/webp')
  // Safari can't make WebP files and returns a PNG. For a photo, that would be larger than the original, so make a
  // JPEG.
  if (small?.type === 'image/png' && (await isJpeg(photo))) small = await drawnAs('image/jpeg')
  return small ?? undefined
}

async function store(name: string, original: Blob, edge: number): Promise<void> {
  // Ask the browser to keep the pictures; otherwise it may delete them when the disk fills up.
  if (!opened.size) void navigator.storage?.persist?.().catch(() => {})
  const photo: StoredPhoto = { original, small: await smallCopy(original, edge), at: Date.now() }
  await within('readwrite', (files) => void files.put(photo, name))
}

const stored = (files: IDBObjectStore, name: string) => settled<StoredPhoto | undefined>(files.get(name))

function close(name: string): void {
  const photo = opened.get(name)
  opened.delete(name)
  for (const file of [photo?.small, photo?.original]) {
    const address = file && addresses.get(file)
    if (!address) continue
    URL.revokeObjectURL(address)
    addresses.delete(file)
  }
}

export const photoFiles: PhotoFiles = {
  address: (name) => addressOf(opened.get(name)?.small ?? opened.get(name)?.original),
  original: (name) => addressOf(opened.get(name)?.original),
  async open(names) {
    const missing = names.filter((name) => !opened.has(name))
    if (!missing.length) return
    const photos = await within('readonly', (files) =>
      Promise.all(missing.map((name) => stored(files, name))),
    )
    missing.forEach((name, at) => {
      const photo = photos[at]
      if (photo && !opened.has(name)) opened.set(name, photo)
    })
  },
  async copy(from, name, edge) {
    const photo = await (await fetch(from)).blob()
    await store(name, photo, edge)
    return photo.size
  },
  write: (name, bytes, edge) => store(name, new Blob([bytes as Uint8Array<ArrayBuffer>]), edge),
  async read(name) {
    try {
      const photo = await within('readonly', (files) => stored(files, name))
      return photo ? new Uint8Array(await photo.original.arrayBuffer()) : null
    } catch {
      return null
    }
  },
  async remove(name) {
    await within('readwrite', (files) => void files.delete(name))
    close(name)
  },
  async removeAll() {
    await within('readwrite', (files) => void files.clear())
    for (const name of [...opened.keys()]) close(name)
  },
  async list() {
    const names = (await within('readonly', (files) => settled(files.getAllKeys()))).map(String)
    const photos = await within('readonly', (files) =>
      Promise.all(names.map((name) => opened.get(name) ?? stored(files, name))),
    )
    return names.map((name, index) => ({ name, at: photos[index]?.at ?? Date.now() }))
  },
}
