export { mayUseCamera, QrCamera } from './qrCameraView'
