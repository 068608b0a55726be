import { getDocumentAsync } from 'expo-document-picker'
import { readUriAsBase64 } from './files'
import { hasPhotoLibrary } from './photoPicker'

/** A picture that the player sends along. */
export interface Screenshot {
  uri: string
  name: string
  /** Its MIME type. */
  type: string
  base64: string
}

/** Pasted, a picture has no name. */
export type PastedPicture = Omit<Screenshot, 'name'>

/** A chosen picture that is still to be read. */
export interface ChosenPicture extends Omit<Screenshot, 'base64' | 'name'> {
  name?: string
  size?: number
}

/** Lets the player choose up to `most` pictures; none when they choose none. */
export async function pickScreenshots(most: number): Promise<ChosenPicture[]> {
  if (!hasPhotoLibrary) return pickFiles()
  const { launchImageLibraryAsync } = require('expo-image-picker') as typeof import('expo-image-picker')
  const { assets } = await launchImageLibraryAsync({
    mediaTypes: 'images',
    allowsMultipleSelection: true,
    selectionLimit: most,
    quality: 0.8,
  })
  return (assets ?? []).map(({ uri, fileName, mimeType, fileSize }) => ({
    uri,
    name: fileName ?? undefined,
    type: mimeType ?? 'image/jpeg',
    size: fileSize,
  }))
}

async function pickFiles(): Promise<ChosenPicture[]> {
  const { assets } = await getDocumentAsync({ type: 'image/*', multiple: true, copyToCacheDirectory: true })
  return (assets ?? []).map(({ uri, name, mimeType, size }) => ({
    uri,
    name,
    type: mimeType ?? 'image/png',
    size,
  }))
}

export const readScreenshot = (uri: string): Promise<string> => readUriAsBase64(uri)

/** The keys that paste a picture; none where there is no keyboard to speak of. */
export const pasteKeys = (): string | undefined => undefined

/** Hands over the pictures that are pasted; returns the function that ends it. */
export const onPastedPictures =
  (_take: (pictures: (() => Promise<PastedPicture>)[]) => void): (() => void) =>
  () => {}
