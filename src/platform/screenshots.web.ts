import { getDocumentAsync } from 'expo-document-picker'
import { blobAsBase64 } from './files.web'
import type { ChosenPicture, PastedPicture } from './screenshots'

export async function pickScreenshots(_most: number): Promise<ChosenPicture[]> {
  const { assets } = await getDocumentAsync({ type: 'image/*', multiple: true })
  return (assets ?? []).map(({ uri, name, mimeType, size }) => ({
    uri,
    name,
    type: mimeType || 'image/png',
    size,
  }))
}

const LONGEST_SIDE = 1600
const QUALITY = 0.85

const shown = (type: string, base64: string) => ({ type, base64, uri: `data:${type};base64,${base64}` })

/**
 * Converts a pasted picture for a report. A screenshot has the full size of the screen, and a smaller JPEG shows as
 * much. A GIF may be animated, so it is kept.
 */
export async function toReportImage(file: File): Promise<PastedPicture> {
  if (file.type === 'image/gif') return shown(file.type, await blobAsBase64(file))
  const picture = await createImageBitmap(file)
  const scale = Math.min(1, LONGEST_SIDE / Math.max(picture.width, picture.height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(picture.width * scale))
  canvas.height = Math.max(1, Math.round(picture.height * scale))
  canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const [, base64 = ''] = canvas.toDataURL('image/jpeg', QUALITY).split(',')
  return shown('image/jpeg', base64)
}

const picturesIn = (paste: DataTransfer | null): File[] =>
  [...(paste?.files ?? [])].filter(({ type }) => type.startsWith('image/'))

/**
 * Whether text was pasted. Text copied from a document comes with a picture of itself, but the text is what's meant.
 */
const isTextIn = (paste: DataTransfer | null) => Boolean(paste?.getData('text/plain'))

export const pasteKeys = (): string | undefined => {
  if (!window.matchMedia?.('(pointer: fine)').matches) return undefined
  return /mac|iphone|ipad/i.test(`${navigator.platform} ${navigator.userAgent}`) ? '⌘V' : 'Ctrl+V'
}

export function onPastedPictures(take: (pictures: (() => Promise<PastedPicture>)[]) => void): () => void {
  const onPaste = (event: ClipboardEvent) => {
    const files = picturesIn(event.clipboardData)
    if (!files.length || isTextIn(event.clipboardData)) return
    event.preventDefault()
    take(files.map((file) => () => toReportImage(file)))
  }
  document.addEventListener('paste', onPaste)
  return () => document.removeEventListener('paste', onPaste)
}
