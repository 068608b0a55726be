export { mayUseCamera, QrCamera } from './qrCameraView'

/**
 * Asks for no permission; `mayUseCamera` does that.
 */
export const hasCamera = (): boolean => true
