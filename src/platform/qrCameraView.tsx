import { Camera, CameraView } from 'expo-camera'
import { StyleSheet } from 'react-native'

/** Whether the player lets the app use the camera; asks when they have not said yet. */
export async function mayUseCamera(): Promise<boolean> {
  const { granted } = await Camera.getCameraPermissionsAsync()
  return granted || (await Camera.requestCameraPermissionsAsync()).granted
}

/** The camera's picture, filling its parent. It tells of every QR code that it sees, again and again. */
export function QrCamera({ onCode }: { onCode: (text: string) => void }) {
  return (
    <CameraView
      barcodeScannerSettings={{ barcodeTypes: ['qr'] }}
      onBarcodeScanned={({ data }) => onCode(data)}
      style={StyleSheet.absoluteFill}
    />
  )
}
