import { Linking } from 'react-native'

/** Opens a page outside the app. A failure is swallowed: the user sees that nothing opened. */
export async function openLink(address: string): Promise<void> {
  try {
    await Linking.openURL(address)
  } catch {}
}
