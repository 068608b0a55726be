import { type SharedFile, type StagedFile, stageBase64File } from './share'

export interface CaptureSize {
  width?: number
  height?: number
  /** Set if the drawing has no transparent parts: browsers then make a smaller file, and faster. */
  opaque?: boolean
}

interface CapturableView {
  toDataURL(callback: (base64: string) => void, size?: CaptureSize): void
}

/** How long to wait for a capture, which never finishes if the view is removed meanwhile. */
const CAPTURE_TIMEOUT_MS = 20_000

/** Whether a drawn vector view can be turned into a picture. */
export const captureAvailable = (view: unknown): view is CapturableView =>
  typeof (view as Partial<CapturableView> | null | undefined)?.toDataURL === 'function'

/** Loads the fonts of a drawing before its capture; only browsers need this. */
export const preloadPictureFonts = (_families: readonly string[]): void => {}

export async function svgToPngBase64(view: unknown, size?: CaptureSize): Promise<string> {
  if (!captureAvailable(view)) throw new Error('Image capture is unavailable on this build.')
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new Error('The picture could not be drawn.')), CAPTURE_TIMEOUT_MS)
    view.toDataURL((base64) => {
      clearTimeout(timer)
      resolve(base64)
    }, size)
  })
}

/** Captures a drawn vector view as a PNG file, to be shared later. */
export const svgToPngFile = async (view: unknown, size: CaptureSize, file: SharedFile): Promise<StagedFile> =>
  stageBase64File(await svgToPngBase64(view, size), file)
