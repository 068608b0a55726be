import { Camera, CameraView } from 'expo-camera'
import { StyleSheet } from 'react-native'

/** Whether the player lets the app use the camera; asks if they haven't decided yet. */
export async function mayUseCamera(): Promise<boolean> {
  const { granted } = await Camera.getCameraPermissionsAsync()
  return granted || (await Camera.requestCameraPermissionsAsync()).granted
}

/** The camera's picture, filling its parent. Calls `onCode` again and again while it sees a QR code. */
export function QrCamera({ onCode }: { onCode: (text: string) => void }) {
  return (
    <CameraView
      barcodeScannerSettings={{ barcodeTypes: ['qr'] }}
      onBarcodeScanned={({ data }) => onCode(data)}
      style={StyleSheet.absoluteFill}
    />
  )
}
