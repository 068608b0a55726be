import type { PickOptions } from './photoPicker'
import { NoPictureError, type PickedPhoto, pickPhotoFile } from './pickedPhoto'

/** A browser's file dialog is the way to the photos there. */
export const hasPhotoLibrary = true

/** A file that the browser can't draw raises `NoPictureError`. */
export async function pickPhoto(_options: PickOptions): Promise<PickedPhoto | null> {
  const photo = await pickPhotoFile()
  if (photo && !photo.width) throw new NoPictureError()
  return photo
}
