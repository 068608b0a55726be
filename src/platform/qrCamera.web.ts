import { Asset } from 'expo-asset'
import program from 'zxing-wasm/reader/zxing_reader.wasm'
import { mayUseCamera as mayUse } from './qrCameraView'

export { QrCamera } from './qrCameraView'

/** Where the browser has no reader of its own, one comes along, whose program the app itself gives out. */
async function prepareReader(): Promise<void> {
  if ('BarcodeDetector' in globalThis) return
  const { prepareZXingModule } = await import('barcode-detector')
  const { uri } = Asset.fromModule(program)
  prepareZXingModule({ overrides: { locateFile: () => uri } })
}

/** Browsers hide the camera from pages that came over http from another computer. */
export const hasCamera = (): boolean => 'mediaDevices' in navigator

export async function mayUseCamera(): Promise<boolean> {
  if (!hasCamera()) return false
  await prepareReader()
  return mayUse()
}
