import { Asset } from 'expo-asset'
import program from 'zxing-wasm/reader/zxing_reader.wasm'
import { mayUseCamera as mayUse } from './qrCameraView'

export { QrCamera } from './qrCameraView'

/** Loads a QR reader if the browser has none. Its WebAssembly file is served by the app itself. */
async function prepareReader(): Promise<void> {
  if ('BarcodeDetector' in globalThis) return
  const { prepareZXingModule } = await import('barcode-detector')
  const { uri } = Asset.fromModule(program)
  prepareZXingModule({ overrides: { locateFile: () => uri } })
}

/** Browsers hide the camera from pages loaded over http from another computer. */
export const hasCamera = (): boolean => 'mediaDevices' in navigator

export async function mayUseCamera(): Promise<boolean> {
  if (!hasCamera()) return false
  await prepareReader()
  return mayUse()
}
