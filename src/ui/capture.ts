/**
 * Turns a drawn vector view into base64 picture data. The view's own callback supplies the data
 * and settles the promise; a view without `toDataURL` makes the promise reject instead.
 */
interface CaptureSize {
  width?: number
  height?: number
}

interface CapturableView {
  toDataURL(callback: (base64: string) => void, size?: CaptureSize): void
}

/** Whether a drawn vector view can be turned into a picture. */
export const captureAvailable = (view: unknown): view is CapturableView =>
  typeof (view as Partial<CapturableView> | null | undefined)?.toDataURL === 'function'

export async function svgToPngBase64(view: unknown, size?: CaptureSize): Promise<string> {
  if (!captureAvailable(view)) throw new Error('Image capture is unavailable on this build.')
  return new Promise((resolve) => view.toDataURL(resolve, size))
}
