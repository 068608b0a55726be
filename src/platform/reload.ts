import { reloadAppAsync } from 'expo'
import * as Updates from 'expo-updates'

/** Starts the app afresh. */
export async function reloadApp(): Promise<void> {
  if (Updates.isEnabled) {
    try {
      return await Updates.reloadAsync()
    } catch {}
  }
  await reloadAppAsync()
}
