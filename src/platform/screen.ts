import { NavigationBar } from 'expo-navigation-bar'
import * as ScreenOrientation from 'expo-screen-orientation'
import { Dimensions } from 'react-native'

const PORTRAIT_BELOW = 600

/** Phones stay in portrait; a screen whose shorter side is at least 600 points rotates freely. */
export async function lockPhonesToPortrait(): Promise<void> {
  const { width, height } = Dimensions.get('screen')
  if (Math.min(width, height) >= PORTRAIT_BELOW) return
  await ScreenOrientation.lockAsync(ScreenOrientation.OrientationLock.PORTRAIT_UP).catch(() => {})
}

export function setLightNavigationBar(): void {
  try {
    NavigationBar.setStyle('light')
  } catch {}
}
