import { Image } from 'react-native'
import { pickFile } from './pickedFile'

export interface PickedPhoto {
  uri: string
  /** In pixels; 0 if unknown. */
  width: number
  height: number
}

/** Thrown if the picked file can't be drawn. */
export class NoPictureError extends Error {
  override name = 'NoPictureError'
}

/** Lets the player choose a picture from the device's files. It is neither cropped nor scaled down. */
export async function pickPhotoFile(): Promise<PickedPhoto | null> {
  try {
    const file = await pickFile(['image/*'], [])
    return file ? { uri: file.uri, ...(await sizeOf(file.uri)) } : null
  } catch (error) {
    console.warn('document picker failed; the pick reads as cancelled', error)
    return null
  }
}

const sizeOf = (uri: string): Promise<{ width: number; height: number }> =>
  new Promise((resolve) =>
    Image.getSize(
      uri,
      (width, height) => resolve({ width, height }),
      () => resolve({ width: 0, height: 0 }),
    ),
  )
