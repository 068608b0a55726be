import { getDocumentAsync } from 'expo-document-picker'
import { hasPhotoLibrary } from './photoPicker'

/** A picture that the player attaches to a bug report. */
export interface Screenshot {
  uri: string
  name: string
  /** MIME type of the picture, such as "image/png". */
  type: string
  base64: string
}

/** A pasted picture, which has no name. */
export type PastedPicture = Omit<Screenshot, 'name'>

/** A chosen picture whose content hasn't been read yet. */
export interface ChosenPicture extends Omit<Screenshot, 'base64' | 'name'> {
  name?: string
  size?: number
}

/** Lets the player choose up to `most` pictures; empty if they cancel. */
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

/** The keyboard shortcut for pasting a picture; undefined on devices without a real keyboard. */
export const pasteKeys = (): string | undefined => undefined

/** Calls back with the pictures that are pasted; returns the function that unsubscribes. */
export const onPastedPictures =
  (_take: (pictures: (() => Promise<PastedPicture>)[]) => void): (() => void) =>
  () => {}
