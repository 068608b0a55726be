import { openURL } from 'expo-linking'

/** Opens a page outside the app. A failure is swallowed: the user sees that nothing opened. */
export async function openLink(address: string): Promise<void> {
  try {
    await openURL(address)
  } catch {}
}
