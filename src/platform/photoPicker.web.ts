import type { PickOptions } from './photoPicker'
import { type PickedPhoto, pickPhotoFile } from './pickedPhoto'

/** A browser's file dialog is the way to the photos there. */
export const hasPhotoLibrary = true

/** A file that the browser can't draw throws. */
export async function pickPhoto(_options: PickOptions): Promise<PickedPhoto | null> {
  const photo = await pickPhotoFile()
  if (photo && !photo.width) throw new Error('the browser cannot draw this file')
  return photo
}
