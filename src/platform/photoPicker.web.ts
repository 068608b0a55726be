import type { PickOptions } from './photoPicker'
import { NoPictureError, type PickedPhoto, pickPhotoFile } from './pickedPhoto'

/** Always true: a browser's file dialog gives access to the photos. */
export const hasPhotoLibrary = true

/** Throws `NoPictureError` if the browser can't draw the file. */
export async function pickPhoto(_options: PickOptions): Promise<PickedPhoto | null> {
  const photo = await pickPhotoFile()
  if (photo && !photo.width) throw new NoPictureError()
  return photo
}
