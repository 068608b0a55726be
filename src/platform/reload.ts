/*
 * Restarts through expo-updates where that is enabled; if it's disabled or fails, through Expo's
 * own reload.
 */
import { reloadAppAsync } from 'expo'
import * as Updates from 'expo-updates'

/** Restarts the app. */
export async function reloadApp(): Promise<void> {
  if (Updates.isEnabled) {
    try {
      return await Updates.reloadAsync()
    } catch {}
  }
  await reloadAppAsync()
}
