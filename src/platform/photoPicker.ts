import { requireOptionalNativeModule } from 'expo'
import { type PickedPhoto, pickPhotoFile } from './pickedPhoto'

export interface PickOptions {
  /** The ratio of width to height to which the player crops the picture. */
  aspect: readonly [number, number]
  quality: number
}

/** False in an older build of the app, which has no access to the photo library. */
export const hasPhotoLibrary = requireOptionalNativeModule('ExponentImagePicker') !== null

/** Lets the player choose a picture; null if they cancel. */
export async function pickPhoto({ aspect, quality }: PickOptions): Promise<PickedPhoto | null> {
  if (!hasPhotoLibrary) return pickPhotoFile()
  try {
    const { launchImageLibraryAsync } = require('expo-image-picker') as typeof import('expo-image-picker')
    const { canceled, assets } = await launchImageLibraryAsync({
      mediaTypes: 'images',
      allowsEditing: true,
      aspect: [...aspect],
      quality,
    })
    if (canceled) return null
    const [photo] = assets
    if (photo?.uri) return { uri: photo.uri, width: photo.width || 0, height: photo.height || 0 }
  } catch (error) {
    console.warn('photo library picker failed; asking the document picker instead', error)
  }
  return pickPhotoFile()
}
